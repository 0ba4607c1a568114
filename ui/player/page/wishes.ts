/** Counts the records that listeners wish for. */
import type { MusicRecord1500 } from "../../../shared/music";
import { workspaceTexts } from "../../../texts/music/workspace";
import { keyedText } from "../../../texts/read";
import { formatCount } from "../../shell/base/format-count";
import { requestMusic1500 } from "../request";
import type { MusicPage } from "./state";

export interface WishesState {
  /** What the library answered to this page's clicks, by recording. */
  wishCounts: ReadonlyMap<string, number>;
  wishStatus: string;
  wishFailed: boolean;
  /** Rises with every counted wish, so that an open list is read anew. */
  countedWishes: number;
}

export interface Wishes {
  wishMusicRecord120(record: MusicRecord1500): Promise<void>;
}

export const initialWishes: WishesState = {
  wishCounts: new Map(),
  wishStatus: "",
  wishFailed: false,
  countedWishes: 0,
};

export function createWishes(page: MusicPage): Wishes {
  const { state } = page;
  // A second click on a recording whose wish is still on its way is dropped, not queued. Wishes
  // for different recordings may run side by side.
  const sending = new Set<string>();
  const label = (key: string) => keyedText(workspaceTexts, page.language(), key);

  return {
    async wishMusicRecord120({ id, title }) {
      if (sending.has(id)) return;
      sending.add(id);
      state.set({ wishFailed: false, wishStatus: label("savingWish") });
      try {
        const click = crypto.randomUUID();
        const answer = await requestMusic1500("wishes120", { operation: "add", id, click });
        // An answer without a count shows as 0 and still counts as a success.
        const count = "count" in answer ? answer.count : 0;
        const counted = formatCount(count, page.language());
        // The state is read only now, after the wait, so that counts that came for other
        // recordings meanwhile survive. The map is copied, never changed in place.
        state.set({
          wishCounts: new Map(state.get().wishCounts).set(id, count),
          wishStatus: `${title || page.text("untitled")} · ${label("wishes")} ${counted}`,
          countedWishes: state.get().countedWishes + 1,
        });
      } catch {
        // The failure ends here: the caller's promise still resolves, and only the flag and the
        // text tell of it.
        state.set({ wishFailed: true, wishStatus: page.text("requestError") });
      }
      // Reached after success and failure alike; an id left behind would block this recording's
      // later wishes.
      sending.delete(id);
    },
  };
}
