/** What the player shows in windows of its own. The main window draws it there and runs it. */
import { type ReactNode, useEffect } from "react";
import { createPortal } from "react-dom";
import { keepFocus } from "../shell/base/kept-focus";
import { ignoreSecondClicks } from "../shell/base/second-clicks";
import { useAfterPaint } from "../shell/base/use-after-paint";
import { MusicDialogs } from "./dialogs";
import { QueueWindowButton } from "./dock/queue-preview";
import { PlayerQuickSearch1970 } from "./dock/quick-search";
import { Catalogue } from "./list/catalogue";
import { CatalogueStatus } from "./list/catalogue-status";
import { QueuePanel } from "./queue/queue-dialog";
import { useLabels, useMusicPage, usePageState } from "./screens/context";
import { HelpTooltips1602 } from "./screens/help-tooltips";
import { PageNotices } from "./screens/page-notices";
import "./player-windows.css";

interface PlayerWindowProps {
  /** The element of the other window. */
  target: HTMLElement;
  name: string;
  children: ReactNode;
}

function PlayerWindow({ children, name, target }: PlayerWindowProps) {
  useEffect(() => {
    const ends = [keepFocus(target.ownerDocument), ignoreSecondClicks(target.ownerDocument)];
    return () => {
      for (const end of ends) end();
    };
  }, [target]);
  return createPortal(
    <main className="music-page player-window" aria-label={name} tabIndex={-1}>
      {children}
      <HelpTooltips1602 enabled />
    </main>,
    target,
  );
}

export function LibraryWindow({ target }: { target: HTMLElement }) {
  const { window: windowText } = useLabels();
  // The window shows itself first: with the list, it would hold up the keys for long.
  const hasList = useAfterPaint(true, false);
  return (
    <PlayerWindow target={target} name={windowText("library")}>
      <LibraryBar />
      <CatalogueStatus />
      <PageNotices />
      {hasList && <Catalogue />}
      <MusicDialogs place="library" />
    </PlayerWindow>
  );
}

/** The three lists that one changes between while music plays, and what leads to single titles. */
function LibraryBar() {
  const page = useMusicPage();
  const { text, window: windowText } = useLabels();
  const view = usePageState((state) => (state.following ? undefined : state.view));
  const views = [
    ["tracks", text("all")],
    ["favourites", text("favourites")],
    ["top110", windowText("top110")],
  ] as const;
  return (
    <div className="library-bar">
      <div className="segments">
        {views.map(([choice, label]) => (
          <button
            data-field-id1988="3927"
            data-field-key1988={choice}
            key={choice}
            type="button"
            aria-pressed={view === choice}
            onClick={() => page.browse({ view: choice })}
          >
            {label}
          </button>
        ))}
      </div>
      <PlayerQuickSearch1970 />
      {page.workspace && <QueueWindowButton workspace={page.workspace} />}
    </div>
  );
}

export function QueueWindow({ target }: { target: HTMLElement }) {
  const { window: windowText } = useLabels();
  return (
    <PlayerWindow target={target} name={windowText("queue")}>
      <PageNotices />
      <QueuePanel heading={<h1>{windowText("queue")}</h1>} />
      <MusicDialogs place="queue" />
    </PlayerWindow>
  );
}
