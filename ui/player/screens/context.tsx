import { createContext, useContext, useMemo } from "react";
import type { KeyedTexts } from "../../../texts/define";
import { playerHelpTexts, playerLabels1602 } from "../../../texts/music/controls";
import { fileDetailsTexts3100 } from "../../../texts/music/file-details";
import { fadeAndExclusionTexts, listDisplayTexts1604 } from "../../../texts/music/lists";
import { quickSearchTexts1970, sourceKindTexts } from "../../../texts/music/quick-search";
import { workspaceTexts } from "../../../texts/music/workspace";
import { keyedText } from "../../../texts/read";
import { useStore } from "../../shell/base/store";
import type { MusicPlayerState1500 } from "../engine/player";
import type { MusicPage, MusicPageState } from "../page/state";

export const MusicPageContext = createContext<MusicPage | undefined>(undefined);

export function useMusicPage(): MusicPage {
  const page = useContext(MusicPageContext);
  if (!page) throw new Error("This screen stands outside the music page");
  return page;
}

/** A part of the page's state; the screen is drawn again only when that part changes. */
export function usePageState<Selected>(select: (state: MusicPageState) => Selected): Selected {
  return useStore(useMusicPage().state, select);
}

/** A part of the player's state. Positions change often: select them only where they are shown. */
export function usePlayerState<Selected>(select: (state: MusicPlayerState1500) => Selected): Selected {
  const { player } = useMusicPage();
  const store = useMemo(() => ({ get: player.getState, subscribe: player.subscribe }), [player]);
  return useStore(store, select);
}

/** Whether the list shows what plays instead of the search. */
export function useFollowing(): boolean {
  return usePageState((state) => state.following && state.mode === "player");
}

/** Whether the library can take no task now: it isn't ready, or one runs. */
export function useIsBlocked(): boolean {
  return usePageState(({ busy, status }) => busy || !status?.ready);
}

/** The recording that plays or would play, as far as the page knows it. */
export function useCurrentRecord() {
  const page = useMusicPage();
  const recordId = usePlayerState((state) => state.recordId);
  return usePageState(() => page.recordOf(recordId));
}

/** Its title, or why there is none. */
export function useCurrentTitle(): string {
  const { text } = useMusicPage();
  const record = useCurrentRecord();
  const hasTitle = usePlayerState((state) => state.recordId !== null);
  return record ? record.title || text("untitled") : text(hasTitle ? "loading" : "noPlayback");
}

/** How much the list found; the queue counts for itself. */
export function useResultCount(): string {
  const { text } = useMusicPage();
  const isFollowing = useFollowing();
  const isLoading = usePageState(
    ({ listLoading, records, status }) => records.length === 0 && (listLoading || !status?.ready),
  );
  // A question without answer found nothing, not even none.
  const total = usePageState((state) => (state.listFailed && state.total === 0 ? undefined : state.total));
  if (isLoading) return text("loading");
  return isFollowing || total === undefined ? "" : text("results", { count: total });
}

/** The texts of the music screens that stand in tables of their own. */
export function useLabels() {
  const page = useMusicPage();
  return useMemo(() => {
    const from = (texts: KeyedTexts) => (key: string) => keyedText(texts, page.language(), key);
    return {
      text: page.text,
      list: from(listDisplayTexts1604),
      player: from(playerLabels1602),
      help: from(playerHelpTexts),
      fade: from(fadeAndExclusionTexts),
      window: from(workspaceTexts),
      search: from(quickSearchTexts1970),
      sourceKind: from(sourceKindTexts),
      file: from(fileDetailsTexts3100),
    };
  }, [page]);
}
