/** The main window's one view: a frame around the page of the moment. */
import { Disc3 } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { PetSwitch2000 } from "../../../extras/pet/pet-switch";
import { PetStages2000 } from "../../../extras/pet/stages";
import { usePetVisits2000 } from "../../../extras/pet/visits";
import { AudioSpectrum1605 } from "../../../extras/spectrum/audio-spectrum";
import { usePlayerWorkspace110 } from "../../../extras/windows/workspace";
import { radioTexts1980 } from "../../../texts/music/radio";
import { keyedText } from "../../../texts/read";
import { translateKey } from "../../../texts/translate";
import { SearchPreparation } from "../../collection/search/search-preparation";
import { MusicLibraryPage1500 } from "../../player/music-page";
import { keepFocus } from "../base/kept-focus";
import { ignoreSecondClicks } from "../base/second-clicks";
import { useStore } from "../base/store";
import { Toast } from "../base/toast";
import { RootContext, useRoot, useRootState } from "../root/context";
import { createRoot, type RootServices } from "../root/create-root";
import { type AppPageId, breadcrumbFor, isMenuPage } from "../root/navigation";
import { RootDialogs } from "./dialogs";
import { FieldNumbers1988 } from "./field-numbers";
import { BranchNavigation, Header } from "./header";
import { Notices } from "./notices";
import { PageContent } from "./page-content";
import { usePageFocus } from "./page-focus";
import { PersistentNavigation } from "./persistent-navigation";
import { ExitFooter } from "./start-page";
import { useStickyHeaders1602 } from "./sticky-headers";
import "./app-root.css";
import "./bar-spectrum.css";

export function AppRoot({ services }: { services: RootServices }) {
  const [root] = useState(() => createRoot(services));
  useEffect(() => root.start(), [root]);
  return (
    <RootContext value={root}>
      <Shell />
    </RootContext>
  );
}

function Shell() {
  const { language, savePreference, translateText } = useRoot();
  const page = useRootState((state) => state.page);
  const loaded = useRootState((state) => state.loaded);
  const petMode = useRootState((state) => state.preferences.krallmorMode2000);
  const visits = usePetVisits2000({
    mode: petMode,
    save: (mode) => savePreference("krallmorMode2000", mode),
    player: page === "player",
    growl: useRootState((state) => state.preferences.krallmorGrowl1980),
    halloween: useRootState((state) => state.preferences.halloween),
    home: loaded && page === "home",
  });
  const musicMode = useRootState((state) => state.musicMode);
  // Screens look their texts up while they are drawn, so a new language draws all of them.
  const lang = useRootState((state) => state.preferences.lang);
  const hasNumbers = useRootState((state) => state.preferences.fieldNumbers);
  const main = useRef<HTMLElement>(null);
  const [sourceHost, setSourceHost] = useState<HTMLElement | null>(null);
  const workspace = usePlayerWorkspace110(page === "player");
  const windowMode = useStore(workspace.state, ({ mode }) => mode);
  const windows = useStore(workspace.state, ({ targets }) => targets);
  const isPlayer = page === "player";
  const mayOpenSpectrum = useStore(workspace.state, ({ allowed }) => allowed.includes("spectrum"));
  // The player has it in a window of its own, or gives it one.
  const hasSpectrum =
    useStore(workspace.state, ({ mode, spectrum }) => mode !== "dj" && !spectrum) || !isPlayer;
  useStickyHeaders1602(page);
  usePageFocus(page, main);
  useEffect(() => keepFocus(document), []);
  useEffect(() => ignoreSecondClicks(document), []);
  // The radio stands in no menu, and its way tells only where "back" leads.
  const name =
    page === "radio1980"
      ? keyedText(radioTexts1980, lang, "title")
      : breadcrumbFor(page, language(), translateText).at(-1);
  const frame = frameOf(page);
  const [shellClass, mainClass] = classes[frame];
  return (
    <div
      className={`app-shell ${shellClass}`}
      data-app-page={page}
      data-player-workspace={windowMode === "dj" ? "separate" : "classic"}
    >
      <Header page={page} workspace={workspace} onSourceHost={setSourceHost} />
      {page !== "home" && page !== "player" && <BranchNavigation page={page} />}
      <main
        ref={main}
        className={`page ${mainClass}`}
        aria-label={name ?? translateKey(language(), "startSelection")}
        tabIndex={-1}
      >
        <Notices page={page} />
        {loaded ? <PageContent page={page} /> : <Loading page={page} />}
        <MusicLibraryPage1500
          mode={musicMode}
          visible={page === "player" || (page === "music" && loaded)}
          sourceHost={sourceHost}
          petSwitch={<PetSwitch2000 mode={petMode} change={visits.chooseMode} lang={language()} />}
          workspace={workspace}
        />
      </main>
      {page === "home" && <ExitFooter />}
      {(frame === "search" || frame === "subpage") && <PersistentNavigation page={page} />}
      {/* It stands in the bar, but the keyboard comes to it last: nobody has to pass it on the way to a page. */}
      {hasSpectrum && (
        <AudioSpectrum1605 lang={language()} mayOpen={mayOpenSpectrum} onOpen={workspace.openEq} />
      )}
      <RootDialogs />
      <SearchPreparation />
      <PetStages2000 visits={visits} workspace={workspace} />
      <FieldNumbers1988 enabled={hasNumbers} lang={lang} page={page} windows={windows} />
    </div>
  );
}

const classes = {
  start: ["entry-shell1500", "entry-main1500"],
  music: ["music-shell1501", "music-main1501"],
  menu: ["menu-shell1500", "administration-main1500"],
  search: ["search-shell", "search-main"],
  subpage: ["subpage-shell", "subpage-main"],
} as const;

function frameOf(page: AppPageId): keyof typeof classes {
  if (page === "home") return "start";
  if (page === "player" || page === "music") return "music";
  if (isMenuPage(page)) return "menu";
  return page === "collection" || page === "export" ? "search" : "subpage";
}

const LATE_MS = 500;

function Loading({ page }: { page: AppPageId }) {
  const { translateText } = useRoot();
  const text = translateText("Deine Sammlung wird geladen …");
  const [isLate, setLate] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setLate(true), LATE_MS);
    return () => clearTimeout(timer);
  }, []);
  // The player is there already and must stay where it is, and mostly the collection is there at once.
  if (page === "player") {
    return isLate ? (
      <Toast className="notice">
        <Disc3 className="turning" aria-hidden />
        <h2>{text}</h2>
      </Toast>
    ) : null;
  }
  return (
    <div className="empty" role="status">
      <Disc3 className="turning" aria-hidden />
      <h2>{text}</h2>
    </div>
  );
}
