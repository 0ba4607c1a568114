/** Ratings that show at once and reach the library one after another. */
import type { FavouriteStage, MusicRecord1500 } from "../../../shared/music";
import { updateMusicRecord1500 } from "../request";
import type { MusicPage } from "./state";

interface PendingRating {
  /** As the buttons show it. */
  optimistic: MusicRecord1500;
  /** As the library last confirmed it. */
  confirmed: MusicRecord1500;
  /**
   * Each press chains its request here, so the presses for one recording reach the library in
   * their order.
   */
  tail: Promise<void>;
}

export interface Ratings {
  /** The record as its rating buttons show it. */
  rated(record: MusicRecord1500): MusicRecord1500;
  rateMusicRecord1500(record: MusicRecord1500, kind: "favourite" | "dislike"): void;
  restoreExcludedRecord1900(id: string): Promise<void>;
}

/**
 * The top mark counts only together with the heart: a record that has topFavourite110 without
 * favourite is at stage 0.
 */
export function favouriteStage({ favourite, topFavourite110 }: MusicRecord1500): FavouriteStage {
  if (!favourite) return 0;
  return topFavourite110 ? 2 : 1;
}

export function createRatings(page: MusicPage): Ratings {
  const { player, state } = page;
  const pending = new Map<string, PendingRating>();
  const redraw = () => state.set({ known: state.get().known + 1 });

  function apply(record: MusicRecord1500): void {
    page.replaceRecord(record);
    // A queue that isn't concerned, or isn't back from the last time yet, must not be saved as changed.
    const isQueued = player.getState().queue.includes(record.id);
    if (record.disliked && isQueued) page.changeQueue1500(() => player.excludeRecord1900(record.id));
    const { view } = state.get();
    if (view === "favourites" || view === "top110") page.refreshMusicList1500();
  }

  return {
    rated: (record) => pending.get(record.id)?.optimistic ?? record,

    rateMusicRecord1500(record, kind) {
      const { id } = record;
      // The first press starts from the record passed in. While an entry is pending, the next one
      // builds on what the buttons show and ignores that argument, which may lag behind.
      const before = pending.get(id) ?? { optimistic: record, confirmed: record, tail: Promise.resolve() };
      const { optimistic } = before;
      // Stages go round: 0 becomes 1, 1 becomes 2, and 2 becomes 0, as 3 % 3 is 0.
      const stage = ((favouriteStage(optimistic) + 1) % 3) as FavouriteStage;
      const isFavourite = kind === "favourite";
      const disliked = !optimistic.disliked;
      const change = isFavourite ? { favouriteStage110: stage } : { disliked };
      const rating: PendingRating = {
        confirmed: before.confirmed,
        optimistic: {
          ...optimistic,
          favourite: isFavourite && stage > 0,
          topFavourite110: isFavourite && stage === 2,
          disliked: isFavourite ? stage === 0 && optimistic.disliked : disliked,
        },
        tail: before.tail.then(async () => {
          try {
            const answer = await updateMusicRecord1500(id, change);
            // A later press has its own entry with a copy of the older confirmed record. The
            // answer therefore goes to the newest entry: if that press then fails, the buttons
            // fall back to this answer and not to something older.
            (pending.get(id) ?? rating).confirmed = answer.record;
          } catch (error) {
            page.showFailure(error);
          }
          // Only the last press cleans up. Earlier ones would otherwise switch the buttons back
          // while more is on its way.
          if (pending.get(id) !== rating) return;
          pending.delete(id);
          apply(rating.confirmed);
        }),
      };
      pending.set(id, rating);
      redraw();
    },

    async restoreExcludedRecord1900(id) {
      // Presses that are still on their way end first, so that none of them excludes the title
      // again afterwards.
      await pending.get(id)?.tail;
      const { record } = await updateMusicRecord1500(id, { disliked: false });
      page.replaceRecord(record);
      page.refreshMusicList1500();
    },
  };
}
