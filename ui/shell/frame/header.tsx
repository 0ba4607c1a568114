import { ArrowLeft, House } from "lucide-react";
import { useState } from "react";
import { WorkspaceViewControls110 } from "../../../extras/windows/view-controls";
import type { PlayerWorkspace110 } from "../../../extras/windows/workspace";
import { translateKey } from "../../../texts/translate";
import { readAppInfo } from "../base/bridge";
import { isLightTheme } from "../base/theme/themes";
import { CrestBadge } from "../help/crest-badge";
import { useRoot, useRootState } from "../root/context";
import { type AppPageId, breadcrumbFor, isMenuPage, parentPage } from "../root/navigation";
import { isOccupied } from "../root/types";
import "./bar.css";

interface HeaderProps {
  page: AppPageId;
  workspace: PlayerWorkspace110;
  /** Gets the place where the player tells its source. */
  onSourceHost(place: HTMLElement | null): void;
}

export function Header({ onSourceHost, page, workspace }: HeaderProps) {
  const { language } = useRoot();
  const light = useRootState(({ preferences }) => isLightTheme(preferences.theme));
  const [build] = useState(() => readAppInfo()?.displayVersion);
  const player = page === "player";
  const crest = player
    ? light
      ? "/player-crest.webp"
      : "/player-crest-light-ink.webp"
    : light
      ? "/wappen.png"
      : "/wappen-weiss.png";
  const title =
    page === "home" ? "Klangfach" : translateKey(language(), player ? "startPlayer" : "startManagement");
  return (
    <header className="brand-header">
      {page === "home" || player || isMenuPage(page) ? (
        <img className="crest" src={crest} alt="Velquor-Software" draggable={false} />
      ) : (
        <CrestBadge />
      )}
      <div className="brand-title">
        <h1>{title}</h1>
        <p className="quiet">{build}</p>
      </div>
      {player && <div ref={onSourceHost} className="source-host" />}
      {player && <WorkspaceViewControls110 workspace={workspace} lang={language()} />}
      {player && <HomeButton id="3036" />}
    </header>
  );
}

/** The way back: to the start, one page up, and where this page stands. */
export function BranchNavigation({ page }: { page: AppPageId }) {
  const { language, translateText, navigateTo } = useRoot();
  const occupied = useRootState(isOccupied);
  const titles = breadcrumbFor(page, language(), translateText);
  const last = titles.pop();
  return (
    <nav className="branch-navigation1500">
      <HomeButton id="3038" />
      <button
        type="button"
        className="sign"
        data-field-id1988="3039"
        disabled={occupied}
        onClick={() => navigateTo(parentPage(page))}
      >
        <ArrowLeft aria-hidden />
        <span>{translateKey(language(), "back")}</span>
      </button>
      <p aria-current="page">
        {titles.length > 0 && (
          <span>
            <span className="known">{titles.length > 1 ? `${titles[0]} › ` : titles[0]}</span>
            {titles.slice(1).join(" › ")}
          </span>
        )}
        {/* Stays where the way there is cut. */}
        {titles.length > 1 && <span className="divider"> › </span>}
        <strong className={titles.length === 0 ? "known" : undefined}>{last}</strong>
      </p>
    </nav>
  );
}

function HomeButton({ id }: { id: string }) {
  const { language, navigateTo } = useRoot();
  const occupied = useRootState(isOccupied);
  return (
    <button
      type="button"
      className={id === "3038" ? "sign" : "flat to-start"}
      data-field-id1988={id}
      disabled={occupied}
      onClick={() => navigateTo("home")}
    >
      <House aria-hidden />
      <span>{translateKey(language(), "backToStart")}</span>
    </button>
  );
}
