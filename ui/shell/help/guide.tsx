/** What to know about the program, more of it from level to level. */
import { helpPathTexts } from "../../../texts/help-page";
import { keyedText } from "../../../texts/read";
import { translateKey } from "../../../texts/translate";
import { useRoot } from "../root/context";
import type { HelpLevel } from "../root/types";

/**
 * Keys of sentences in helpPathTexts that name a way through the menus. They are kept apart from
 * the plain German texts because the way is put together only when drawn, in the language of the
 * interface.
 */
type PathText = "newMedium" | "trackFields" | "tapeCounters";

/**
 * One headed part of the guide. Steps, the path sentence and body are each optional and are drawn
 * in that order, whatever order they are written in here.
 */
interface Section {
  /** The first level that shows it. */
  level: HelpLevel;
  /**
   * Also the React key of the section, so no two sections may share a title.
   */
  title: string;
  /**
   * Drawn as a numbered list. Each text is the key of its own list item and must not repeat within
   * the section.
   */
  steps?: string[];
  /**
   * One paragraph for each text, again with the text as its key.
   */
  body?: string[];
  /**
   * Picks a sentence by key instead of holding the text itself; helpPathText turns it into a
   * paragraph.
   */
  path?: PathText;
}

/**
 * Sections appear in this order at every level; the filter only leaves some out. Three have level
 * 0, five level 1 and four level 2, so the levels show 3, 8 and 12 sections. The German texts are
 * what translateText receives, so a changed wording here changes what it is asked for.
 */
const sections: Section[] = [
  {
    level: 0,
    title: "Musik in wenigen Schritten finden",
    steps: [
      "Tippe ein Lied, ein Album oder einen Interpreten ein. Ist das Sprachmodul eingeschaltet, kannst du sie auch ins Mikrofon sagen.",
      "Wähle alle Medien oder CD, LP, MC, TB, MD. Öffne einen Treffer: Fach und Nummer stehen groß sichtbar auf der Karte.",
      "Mit dem Sprachmodul lässt du dir den Stellplatz ansagen: Tippe auf den Lautsprecher. Die Dymo-Etiketten an deinen Medien bleiben die Grundlage.",
    ],
    body: [
      "Blasse Ergänzungen stammen aus vorhandenen Werten. Tab übernimmt den Vorschlag. Weitertippen passt ihn an; Esc verwirft ihn.",
    ],
  },
  { level: 0, title: "Neues Medium erfassen", path: "newMedium" },
  {
    level: 0,
    title: "Löschen mit zwei Bestätigungen",
    body: [
      "Löschen funktioniert ausschließlich durch zweimaliges Bestätigen per Tippen. Sprachbefehle können keine Medien löschen und keine Bestätigung auslösen.",
    ],
  },
  {
    level: 1,
    title: "Suche kombinieren",
    body: [
      "Liedtitel, Interpret und Albumtitel haben eigene Suchfelder. Genre, Jahre und Medium grenzen die Suche ein. Mehrere Angaben werden kombiniert. Die Treffer können direkt exportiert werden.",
      "Die Jahressuche nutzt das Jahr der Druckliste, bei Büchern das Erscheinungsjahr. Das Originaljahr einzelner Lieder ist nicht durchgehend bekannt; eine Chartplatzierung wird nicht behauptet.",
    ],
  },
  { level: 1, title: "Liedlisten bearbeiten", path: "trackFields" },
  { level: 1, title: "Tonband und Zählerstände", path: "tapeCounters" },
  {
    level: 1,
    title: "Discogs zuordnen",
    body: [
      "Öffne Discogs, suche die Veröffentlichung und prüfe Medium, Titel und Ausgabe. Suche den passenden Eintrag in deinem Regal und tippe Zuordnen. Fach und Platz werden dabei nicht geändert.",
    ],
  },
  {
    level: 1,
    title: "Sichern und wiederherstellen",
    body: [
      "Die Vollsicherung enthält Sammlung, Liedlisten und Einstellungen. Ist beim Beenden noch ein Eintrag offen und nicht gespeichert, fragt KF vorher. Beim Wiederherstellen wird der aktuelle Bestand nach zwei Bestätigungen ersetzt und vorher gesichert.",
    ],
  },
  {
    level: 2,
    title: "Jahresangaben richtig lesen",
    body: [
      "Jahr der Druckliste, Jahr der Discogs-Ausgabe und Musikjahr sind getrennte Angaben. Eine spätere CD-Ausgabe kann einen anderen Jahrgang haben als die ursprüngliche Aufnahme. Unbekannte Angaben werden nicht erfunden.",
    ],
  },
  {
    level: 2,
    title: "Statistiken verstehen",
    body: [
      "Mehrfachvorkommen zählen je Exemplar. Unterschiedliche Liedtitel werden nach bereinigtem Titeltext gezählt; Titel und Interpret werden gemeinsam gesondert gezählt. Abweichende Schreibweisen und Versionen können getrennt bleiben.",
      "Statistiken über Liedlisten beziehen sich nur auf Einträge mit vorhandenen Lieddaten. Der separate Discogs-Katalog kann noch nicht zugeordnete Veröffentlichungen enthalten.",
    ],
  },
  {
    level: 2,
    title: "Offline und Sprachen",
    body: [
      "Sammlung, Stellplätze und heruntergeladene Liedlisten sind offline gespeichert.",
      "Die Spracherkennung hängt von den auf deinem Windows-Gerät verfügbaren Sprachdiensten ab. Je nach Gerät wird eine Internetverbindung benötigt.",
    ],
  },
  {
    level: 2,
    title: "Leere Rohversion und Updates",
    body: [
      "Beim vollständigen Leeren werden die lokale Sammlung und der gespeicherte Discogs-Katalog entfernt. Updates füllen sie nicht wieder auf.",
      "Die Testmedien sind separat löschbar. Eigene Einträge bleiben dabei erhalten.",
    ],
  },
];

/**
 * Levels add up: a section shows when its own level is not above the chosen one, so level 1 brings
 * the sections of 0 and 1. The chosen level comes from the caller, while the language and the
 * translation come from the root.
 */
export function Guide({ level }: { level: HelpLevel }) {
  const { language, translateText } = useRoot();
  return (
    <div className="card help-guide">
      {sections
        .filter((section) => section.level <= level)
        .map(({ title, steps, body = [], path }) => (
          <section key={title}>
            <h3>{translateText(title)}</h3>
            {steps && (
              <ol>
                {steps.map((step) => (
                  <li key={step}>{translateText(step)}</li>
                ))}
              </ol>
            )}
            {path && <p>{helpPathText(language(), path, translateText)}</p>}
            {body.map((text) => (
              <p key={text}>{translateText(text)}</p>
            ))}
          </section>
        ))}
    </div>
  );
}

/** The sentence with the way to the page that it is about, as the menus name it. */
function helpPathText(language: string, text: PathText, translateText: (german: string) => string): string {
  // Only "newMedium" leads to the collection menu. The other two, "trackFields" and
  // "tapeCounters", share one way through the settings. The first part of each pair is a key for
  // translateKey, the second a German text for translateText, so they can't be swapped.
  const [menu, item] =
    text === "newMedium"
      ? ["adminCollection", "Medium hinzufügen"]
      : ["adminSettings", "Zählerstände für MC / TB"];
  // Runs from the outermost menu inwards. In English, "newMedium" gives "Management", "Collection"
  // and "Add item".
  const path = [translateKey(language, "startManagement"), translateKey(language, menu), translateText(item)];
  // The joined way goes in as the value named path, for example "Management → Collection → Add
  // item", and the sentence around it comes from the texts of the same language.
  return keyedText(helpPathTexts, language, text, { path: path.join(" → ") });
}
