/** What a person can do about a file that the import refuses. German, and a line of its own for each sentence. */
import { importLimitMessages } from "../../../texts/import";

const AS_CSV =
  "Öffne die Tabelle in deinem Tabellenprogramm, speichere das Blatt mit deiner Liste als „CSV UTF-8“ und wähle diese Datei.";

/** By what a text table is refused for. Saved anew it would come in with titles in the wrong columns. */
const UNEVEN_LINE = "CSV-Spaltenanzahl stimmt nicht";
const QUOTE_COMMAS =
  "Hier stehen mehr Angaben, als es Überschriften gibt, meist wegen eines Kommas in einem Titel. Setze solche Texte in Anführungszeichen.";

export function importHelp(name: string, message: string): string[] {
  const [cause = ""] = message.split("\n");
  if (/\.pdf$/i.test(name)) return [];
  if (/\.json$/i.test(name)) return ["Wähle eine Sicherung oder einen Export von Klangfach."];
  if (importLimitMessages.has(cause)) {
    return ["Teile die Tabelle in kleinere Dateien und lies sie nacheinander ein."];
  }
  if (cause === UNEVEN_LINE) return [QUOTE_COMMAS];
  return /\.xlsx$/i.test(name) ? [AS_CSV, "Dabei bleibt nur, was in den Zellen steht."] : [AS_CSV];
}
