/** The music: catalogue, queue and player. It stays in place under every other page, so that the music goes on. */
import { type ReactNode, useEffect, useLayoutEffect, useState } from "react";
import { createPortal } from "react-dom";
import type { PopUpTargets } from "../../extras/windows/pop-ups";
import type { PlayerWorkspace110 } from "../../extras/windows/workspace";
import { useStore } from "../shell/base/store";
import { applySourceDisplay1973 } from "../shell/preferences/source-display";
import { useRoot, useRootState } from "../shell/root/context";
import { MusicDialogs } from "./dialogs";
import { PlayerDock } from "./dock/dock";
import { PlayerSourceDisplay } from "./dock/source-display";
import { Catalogue } from "./list/catalogue";
import { CatalogueStatus, MusicSetup } from "./list/catalogue-status";
import { CacheStatus1970 } from "./management/cache-status";
import { MusicManagement } from "./management/management";
import { LibraryReview } from "./management/review-notice";
import { followMediaKeys } from "./media-keys";
import { managementViews } from "./page/browsing";
import { coverOf } from "./page/covers";
import { createMusicPage } from "./page/create-page";
import { followCurrentTitle } from "./page/current-title";
import { followNowPlaying } from "./page/now-playing";
import { applyPlayerSettings } from "./page/player-settings";
import type { MusicPage } from "./page/state";
import { LibraryWindow, QueueWindow } from "./player-windows";
import { musicBridgeAvailable1500, requestPlayback1500 } from "./request";
import { MusicPageContext, useLabels, useMusicPage, usePageState } from "./screens/context";
import { HelpTooltips1602 } from "./screens/help-tooltips";
import { MusicHeading } from "./screens/music-heading";
import { PageNotices } from "./screens/page-notices";
import { SourceDiscoveryDialog1980 } from "./sources/discovery-dialog";
import { useMusicPlayer1500 } from "./use-music-player";
// In this order: what parts share comes before what one of them changes.
import "./screens/music.css";
import "./list/list-head.css";
import "./list/catalogue.css";
import "./rows/record-marks.css";
import "./rows/record-rows.css";
import "./dock/dock.css";
import "./dock/dock-sizes.css";
import "./dock/dock-windows.css";
import "./dock/quick-search.css";
import "./dialogs.css";
import "./screens/help-tooltips.css";

interface MusicPageProps {
  visible: boolean;
  mode: "player" | "management";
  /** The place in the window's head where the player tells its source. */
  sourceHost: HTMLElement | null;
  /** Lets the little guest in; it stands at the player's foot. */
  petSwitch?: ReactNode;
  /** The player's own windows. */
  workspace: PlayerWorkspace110;
}

export function MusicLibraryPage1500({ mode, petSwitch, sourceHost, visible, workspace }: MusicPageProps) {
  const root = useRoot();
  const player = useMusicPlayer1500(requestPlayback1500);
  const [page] = useState(() =>
    createMusicPage({
      player,
      language: root.language,
      collection: () => root.state.get().items,
      workspace,
    }),
  );
  useMusicPageLife(page);
  useRestoredQueue(page);
  usePlace(page, mode, visible);
  const targets = usePlayerWindows(page, workspace, visible && mode === "player");
  useMusicRequest(page, visible);
  return (
    <MusicPageContext value={page}>
      <section
        className="music-page"
        hidden={!visible}
        aria-label={page.text(mode === "player" ? "music" : "musicManagement")}
      >
        {visible && <MusicScreens targets={targets} petSwitch={petSwitch} />}
      </section>
      {musicBridgeAvailable1500() && (
        <>
          {visible && mode === "player" && sourceHost && createPortal(<PlayerSourceDisplay />, sourceHost)}
          <LibraryReview />
        </>
      )}
    </MusicPageContext>
  );
}

/** Starts what the page does by itself, for as long as it is there. */
function useMusicPageLife(page: MusicPage): void {
  const { state, texts } = useRoot();
  useEffect(() => {
    applySourceDisplay1973();
    applyPlayerSettings(page.player);
    const ends = [
      page.followLibrary(),
      page.followBrowsing(),
      followCollection(page, state),
      page.followExit(),
      followMediaKeys(page.player),
      followCurrentTitle(page, (record) => {
        const cover = coverOf(record, page.collection());
        return texts.showsCover(cover) ? texts.coverAddress(cover) : "";
      }),
      followNowPlaying(page),
    ];
    return () => {
      for (const end of ends) end();
    };
  }, [page, state, texts]);
}

/** A list of what somebody has on media changes with the collection, which is read after the page has come. */
function followCollection(
  page: MusicPage,
  { get, subscribe }: ReturnType<typeof useRoot>["state"],
): () => void {
  let { items } = get();
  return subscribe(() => {
    if (get().items === items) return;
    items = get().items;
    if (page.state.get().filters.media) page.refreshMusicList1500();
  });
}

/**
 * What the user began on one face of the page ends with it. Dialogs that only show something wait for its return, and a
 * review of found music stays open over all.
 */
function usePlace(page: MusicPage, mode: MusicPageProps["mode"], visible: boolean): void {
  useEffect(() => {
    page.stopFetchingResults();
    const { dialogs, view } = page.state.get();
    const { album, excluded, files, scanReview, wishes } = dialogs;
    page.state.set({
      mode,
      visible,
      dialogs: { excluded, files, scanReview, wishes, ...(visible && { album }) },
      pendingSearch: "",
      selection: new Set(),
      contextMedium: undefined,
      errorNotice: "",
      successNotice: "",
      ...(mode === "player" && { albumFilter: undefined }),
      ...(mode === "management" && !managementViews.includes(view) && { view: "tracks" }),
    });
  }, [mode, page, visible]);
}

/** Where else the page draws; its screens follow what is open. */
function usePlayerWindows(page: MusicPage, workspace: PlayerWorkspace110, isPlayer: boolean): PopUpTargets {
  const separate = useStore(workspace.state, ({ mode }) => mode === "dj") && isPlayer;
  const library = useStore(workspace.state, ({ targets }) => targets.library);
  const queue = useStore(workspace.state, ({ targets }) => targets.queue);
  const targets = isPlayer ? { library, queue } : {};
  const libraryWindow = targets.library !== undefined;
  const queueWindow = targets.queue !== undefined;
  useLayoutEffect(
    () => page.state.set({ separate, libraryWindow, queueWindow }),
    [libraryWindow, page, queueWindow, separate],
  );
  return targets;
}

interface MusicScreensProps extends Pick<MusicPageProps, "petSwitch"> {
  targets: PopUpTargets;
}

function MusicScreens({ petSwitch, targets: { library, queue } }: MusicScreensProps) {
  const root = useRoot();
  const page = useMusicPage();
  const { text } = useLabels();
  const settings = usePageState((state) => state.status?.settings);
  const isPlayer = usePageState((state) => state.mode === "player");
  // The texts are looked up while they are drawn.
  useRootState((state) => state.preferences.lang);
  if (!musicBridgeAvailable1500()) {
    return (
      <p className="notice warning" data-field-id1988={3514}>
        {text("unavailable")}
      </p>
    );
  }
  return (
    <>
      {!isPlayer && <MusicHeading />}
      {!library && <CatalogueStatus />}
      {!library && <PageNotices />}
      {!isPlayer && <MusicSetup />}
      {!isPlayer && <MusicManagement />}
      <div className="music-columns">
        {!library && <Catalogue />}
        {isPlayer && <PlayerDock onClose={() => root.navigateTo("home")} petSwitch={petSwitch} />}
      </div>
      {!isPlayer && <CacheStatus1970 lang={page.language()} />}
      <MusicDialogs />
      {library && <LibraryWindow target={library} />}
      {queue && <QueueWindow target={queue} />}
      <HelpTooltips1602 enabled />
      <SourceDiscoveryDialog1980
        visible
        lang={page.language()}
        settings={settings}
        onChanged={(changed) => {
          page.takeSettings(changed);
          page.refreshMusicList1500();
        }}
      />
    </>
  );
}

/** What a medium's details asked for: its album, or a search for it. */
function useMusicRequest(page: MusicPage, visible: boolean): void {
  const root = useRoot();
  const request = useRootState((state) => state.musicRequest);
  useEffect(() => {
    if (!request || !visible) return;
    const { albumId, albumPlayback, from, query = "" } = request;
    page.browse({ view: "tracks", searchField: query, query, matchMode: undefined, albumFilter: undefined });
    page.state.set({ contextMedium: albumId });
    const medium = root.state.get().items.find(({ id }) => id === albumId);
    if (albumPlayback && medium) page.openDialog({ album: { medium, from } });
    root.state.set({ musicRequest: undefined });
  }, [page, request, root, visible]);
}

/** The queue of the last time comes back once the library knows its titles. */
function useRestoredQueue(page: MusicPage): void {
  const isReady = useStore(page.state, (state) => state.status?.ready === true);
  useEffect(() => {
    if (isReady) void page.restoreQueue();
  }, [isReady, page]);
}
