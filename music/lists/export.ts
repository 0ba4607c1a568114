/** Writes the whole catalogue as one portable text, without anything that tells where folders lie. */
import type { MusicRecord1500 } from "../../shared/music";
import { checkpoint1970 } from "../lanes";
import type { Library, MusicHandlers } from "../library";

const RECORDS_PER_TURN = 64;

export function createExport(library: Library): MusicHandlers<"export"> {
  const { catalogue } = library;

  function recordText(record: MusicRecord1500): string {
    const copy = catalogue.expose(record);
    for (const location of copy.locations as { sourcePathAtImport?: unknown }[])
      delete location.sourcePathAtImport;
    return JSON.stringify(copy);
  }

  /** Starts over when records were merged or removed meanwhile, or a file could be missing or stand twice. */
  async function recordsText(): Promise<string> {
    for (;;) {
      const { groupRevision } = catalogue;
      let text = "";
      let count = 0;
      for (const record of catalogue.records.values()) {
        if (count % RECORDS_PER_TURN === 0) await checkpoint1970();
        if (catalogue.groupRevision !== groupRevision) break;
        text += `${count > 0 ? "," : ""}${recordText(record)}`;
        count++;
      }
      if (catalogue.groupRevision === groupRevision) return text;
    }
  }

  return {
    async export() {
      const stats = await library.statistics.getStats();
      await checkpoint1970(true);
      const records = await recordsText();
      const { albumChoices, albumSources, genres, languageRules, playlists } = catalogue;
      const head = JSON.stringify({
        albumChoices: [...albumChoices],
        albumSources: [...albumSources],
        schema: "kf-music-portable-1500",
        createdAt: new Date().toISOString(),
      });
      const tail = JSON.stringify({ genres, playlists, languageRules, stats });
      return {
        name: "DIZ-Pro-1500-Musikkatalog.json",
        mime: "application/json",
        content: `${head.slice(0, -1)},"records":[${records}],${tail.slice(1)}`,
      };
    },
  };
}
