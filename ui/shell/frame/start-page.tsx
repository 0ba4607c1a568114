/*
 * Draws the start page and, as a separate component, the footer for leaving the program. Three
 * tiles ask the root to navigate to the player, the menu or the radio, and are locked while the
 * root counts as occupied. The footer asks the root for the exit and is locked by the closing flag
 * instead.
 */
import { LibraryBig, type LucideIcon, Music, Power, RadioTower } from "lucide-react";
import { PetWelcomeNotice1980 } from "../../../extras/pet/welcome-notice";
import { radioTexts1980 } from "../../../texts/music/radio";
import { keyedText } from "../../../texts/read";
import { translateKey } from "../../../texts/translate";
import { useRoot, useRootState } from "../root/context";
import { isOccupied } from "../root/types";
import { contentsOf } from "./page-contents";
import "./start-page.css";

export function StartPage() {
  const { language } = useRoot();
  // Goes to the notice as its ready flag. The tiles don't wait for it; they look only at
  // isOccupied.
  const loaded = useRootState((state) => state.loaded);
  return (
    <>
      <EntryChoice1500 />
      <PetWelcomeNotice1980 ready={loaded} lang={language()} />
    </>
  );
}

/** The first choice: listen, look after the collection, or switch the radio on. */
function EntryChoice1500() {
  const root = useRoot();
  const { language, navigateTo } = root;
  const occupied = useRootState(isOccupied);
  // Called as a plain function while drawing, so its buttons sit directly in the section. The
  // tiles share one field id, and the page name as field key tells them apart. The same name picks
  // the navigation target and, with the root, the contents attribute of the label.
  const choice = (label: string, Icon: LucideIcon, page: "player" | "menu" | "radio1980") => (
    <button
      type="button"
      className="tile"
      data-field-id1988="3947"
      data-field-key1988={page}
      disabled={occupied}
      onClick={() => navigateTo(page)}
    >
      <Icon aria-hidden />
      <span data-contents={contentsOf(page, root)}>{label}</span>
    </button>
  );
  return (
    <section className="entry-choice" aria-label={translateKey(language(), "startSelection")}>
      {choice(translateKey(language(), "startPlayer"), Music, "player")}
      {choice(translateKey(language(), "startManagement"), LibraryBig, "menu")}
      {choice(keyedText(radioTexts1980, language(), "title"), RadioTower, "radio1980")}
    </section>
  );
}

export function ExitFooter() {
  const { translateText, requestExit } = useRoot();
  const closing = useRootState((state) => state.closing);
  return (
    <footer className="exit-footer">
      <button
        type="button"
        className="flat"
        data-field-id1988="3103"
        disabled={closing}
        onClick={requestExit}
      >
        <Power aria-hidden />
        {translateText("Klangfach verlassen")}
      </button>
    </footer>
  );
}
