/** Says aloud where a medium stands and what a search found. */

import { briefTitle, recordArtist, trackArtist } from "../../../records/display";
import { kindLabel } from "../../../records/kinds";
import type { MediaRecord } from "../../../records/record";
import type { ListRow } from "../../../records/rows";
import { errorMessage, isAborted } from "../../../shared/errors";
import { countedWord } from "../../../texts/counted";
import { withColon } from "../../../texts/with-colon";
import type { RecordTexts } from "./record-texts";
import type { Root } from "./types";

export interface Announcements {
  announceLocation(record: MediaRecord): Promise<void>;
  /** Says how many rows there are and reads the first ones out, if the user wants that; else it looks for none. */
  announceResults(findRows: () => readonly ListRow[]): Promise<void>;
}

const ROWS_READ_OUT = 3;

export function createAnnouncements(
  root: Pick<Root, "state" | "voice" | "translateText" | "language" | "locale" | "showError">,
  texts: Pick<RecordTexts, "locationPhrase" | "tapeSpeedText">,
): Announcements {
  const { translateText } = root;

  async function speak(text: string): Promise<void> {
    try {
      await root.voice.speakText(text, root.locale());
    } catch (error) {
      if (!isAborted(error)) root.showError(errorMessage(error));
    }
  }

  function describeRow({ album, track }: ListRow): string {
    const names = track
      ? [trackArtist(album, track) || translateText("Interpret unbekannt"), track.title, briefTitle(album)]
      : [recordArtist(album), briefTitle(album)];
    return `${[...names, texts.locationPhrase(album)].join(". ")}.`;
  }

  return {
    async announceLocation(record) {
      if (!root.state.get().voiceEnabled) return;
      const { kind, availability, location_conflict, discogs_id, discogs_match } = record;
      const medium = [kindLabel(kind), texts.tapeSpeedText(record)].filter(Boolean).join(" ");
      const place = [recordArtist(record), briefTitle(record), medium, texts.locationPhrase(record)];
      const warnings = [
        availability === "missing" && "Leere Hülle – Medium fehlt",
        location_conflict && "Stellplatz mehrfach belegt",
        kind !== "CD" &&
          discogs_id !== null &&
          discogs_match !== "confirmed" &&
          "Discogs-Referenz – Ausgabe noch ungeprüft",
      ].filter((warning) => warning !== false);
      await speak([`${place.join(". ")}.`, ...warnings.map(translateText)].join(" "));
    },
    async announceResults(findRows) {
      const { voiceEnabled, preferences } = root.state.get();
      if (!voiceEnabled || !preferences.autoSpeak) return;
      const rows = findRows();
      const first = rows.slice(0, ROWS_READ_OUT).map(describeRow).join(" ");
      if (rows.length === 0) return speak(translateText("Keine Treffer"));
      if (rows.length === 1) return speak(first);
      const count = `${rows.length} ${countedWord(root.language(), "results", rows.length)}`;
      await speak(`${count}. ${withColon(translateText("Die ersten drei Ergebnisse"))} ${first}`);
    },
  };
}
