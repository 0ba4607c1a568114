/** Music for tests, and requests to the music library. */
import { execFileSync } from "node:child_process";
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";

export interface Song {
  title: string;
  artist: string;
  seconds: number;
  album?: string;
  /** Its number on the album. */
  track?: number;
  /** The file's ending; an MP3 unless told otherwise. */
  format?: keyof typeof ENCODERS;
  /** The file's name, where it isn't the title. */
  file?: string;
}

const ENCODERS = { mp3: ["-b:a", "192k"], flac: [], m4a: ["-c:a", "alac"] };

/** Writes the songs into a new folder, each under its title unless told otherwise. Their sound differs, so that none counts as a copy. */
export function makeMusic(folder: string, songs: readonly Song[]): void {
  mkdirSync(folder);
  for (const [index, song] of songs.entries()) {
    const { album = "Sommer", artist, format = "mp3", seconds, title, track = 1 } = song;
    const name = `${song.file ?? title}.${format}`;
    const sound = `sine=frequency=${300 + index * 100}:duration=${seconds}`;
    const tags = Object.entries({ title, artist, album, track }).flatMap(([name, value]) => [
      "-metadata",
      `${name}=${value}`,
    ]);
    const output = [...tags, ...ENCODERS[format], join(folder, name)];
    execFileSync("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", sound, ...output]);
  }
}

/** Sends a request as the page's screens do. */
export function askMusic(page: Page, fields: object): Promise<unknown> {
  return page.evaluate(
    (request) =>
      new Promise((resolve) => {
        const id = crypto.randomUUID();
        window.addEventListener("kf-music1500-result", ({ detail }) => {
          if (detail.requestId === id) resolve(detail);
        });
        window.KFNative?.musicRequest1500?.(id, JSON.stringify(request));
      }),
    fields,
  );
}
