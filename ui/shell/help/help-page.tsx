/*
 * Puts the help page together from the crest, a switch for the level of detail, the guide, the
 * documents to save and links to the manuals. The level lives in the root's state: the switch
 * writes it, and the page reads it and hands it to the guide and the documents. The language is
 * read from the root while drawing and goes into the names of the linked manuals.
 */
import { History } from "lucide-react";
import { countDemoExamples } from "../../../records/samples";
import { translateKey } from "../../../texts/translate";
import { whatsNewTitles } from "../../../texts/whats-new";
import { useRoot, useRootState } from "../root/context";
import type { HelpLevel } from "../root/types";
import { CrestBadge } from "./crest-badge";
import { Guide } from "./guide";
import { ManualDocuments1020 } from "./manual-documents";
import { ManualLink, ReleaseManuals, useRelease } from "./manual-links";
import "./help-page.css";

/**
 * Pairs each level with its German label, in the order of the buttons. The numbers have a meaning
 * of their own: the guide compares them, so a higher one must stand for more detail.
 */
const levels: readonly [HelpLevel, string][] = [
  [0, "Kurz"],
  [1, "Standard"],
  [2, "Ausführlich"],
];

/**
 * Reads the level once and passes it down, so guide and documents always show the same one.
 */
export function HelpPage() {
  const { language, translateText } = useRoot();
  const level = useRootState(({ helpLevel }) => helpLevel);
  const lang = language();
  return (
    <>
      <header className="help-head">
        <CrestBadge />
        <div>
          <h2>{translateText("Handbuch")}</h2>
          <p className="quiet">{translateText("Von der ersten Suche bis zur Bestandspflege.")}</p>
        </div>
      </header>
      <LevelSwitch />
      <Guide level={level} />
      <ManualDocuments1020 lang={lang} level={level} />
      <Manuals />
    </>
  );
}

/**
 * Needs no props, since it reads and writes helpLevel in the root itself. A click there makes the
 * page above draw with the new level. The untranslated label serves as field key, which therefore
 * stays the same in every language.
 */
function LevelSwitch() {
  const { state, translateText } = useRoot();
  const chosen = useRootState(({ helpLevel }) => helpLevel);
  return (
    <div className="segments">
      {levels.map(([level, label]) => (
        <button
          key={level}
          type="button"
          data-field-id1988="3096"
          data-field-key1988={label}
          aria-pressed={level === chosen}
          onClick={() => state.set({ helpLevel: level })}
        >
          {translateText(label)}
        </button>
      ))}
    </div>
  );
}

/**
 * Offers the release's own manuals first, then single guides under fixed names.
 */
function Manuals() {
  const { language, navigateTo, translateText } = useRoot();
  // Counts the samples among the items in the state, so the link to their guide comes and goes
  // with them, without a reload.
  const hasSamples = useRootState(({ items }) => countDemoExamples(items) > 0);
  // Used for the heading and for the title of the link to what's new. The document behind that
  // link has a fixed name and doesn't follow the release.
  const release = useRelease();
  const lang = language();
  return (
    <section className="card">
      <h3>{release}</h3>
      <ReleaseManuals
        id={3097}
        lang={lang}
        labels={{
          Flyer: translateKey(lang, "musicFlyer"),
          Funktionen: translateKey(lang, "musicFunctions"),
          Update: translateText("Programmupdate"),
        }}
      />
      <div className="row">
        <ManualLink className="button" id={3098} lang={lang} name="KF-1.2.1.0-Neuerungen" type="html">
          {whatsNewTitles(release)[lang]}
        </ManualLink>
        <button type="button" data-field-id1988="3099" onClick={() => navigateTo("history1010")}>
          <History aria-hidden />
          {translateText("Entwicklungshistorie")}
        </button>
        {hasSamples && (
          <ManualLink className="button" id={3100} lang={lang} name="Klangfach-Demo-Handbuch" type="html">
            {translateText("Demo-Handbuch öffnen")}
          </ManualLink>
        )}
        <ManualLink className="button" id={3101} lang={lang} name="Klangfach-Genres" type="html">
          {translateText("Genres und Stilrichtungen: Anleitung")}
        </ManualLink>
        <ManualLink className="button" id={3102} lang={lang} name="Klangfach-Drucken" type="html">
          {translateText("Druckliste: Anleitung")}
        </ManualLink>
      </div>
    </section>
  );
}
