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
  const sounds = songs.map(({ seconds }, index) => `sine=frequency=${300 + index * 100}:duration=${seconds}`);
  const inputs = sounds.flatMap((sound) => ["-f", "lavfi", "-i", sound]);
  const outputs = songs.flatMap((song, index) => {
    const { album = "Sommer", artist, format = "mp3", title, track = 1 } = song;
    const tags = Object.entries({ title, artist, album, track }).flatMap(([name, value]) => [
      "-metadata",
      `${name}=${value}`,
    ]);
    const file = join(folder, `${song.file ?? title}.${format}`);
    return ["-map", String(index), ...tags, ...ENCODERS[format], file];
  });
  execFileSync("ffmpeg", ["-v", "error", ...inputs, ...outputs]);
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
