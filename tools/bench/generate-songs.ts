/** Makes small MP3 files with tags: every song another recording, a few in each album's folder. */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { audioFrames, tag, text } from "../../audio/testing/mp3-bytes";
import { songNames } from "./data";

const FRAMES = 20;
const ALBUMS_OF_ARTIST = 5;

export function generateSongs(folder: string, songs: number, songsOfAlbum: number): void {
  const audio = audioFrames(FRAMES);
  for (let number = 0; number < songs; number++) {
    const album = Math.floor(number / songsOfAlbum);
    const track = (number % songsOfAlbum) + 1;
    const names = songNames(number, album, Math.floor(album / ALBUMS_OF_ARTIST));
    const albumFolder = join(folder, names.artist, names.album);
    if (track === 1) mkdirSync(albumFolder, { recursive: true });
    const tags = [
      text("TIT2", names.title),
      text("TPE1", names.artist),
      text("TALB", names.album),
      text("TCON", names.genre),
      text("TRCK", `${track}`),
      text("TYER", `${1960 + (album % 65)}`),
    ];
    audio.writeUInt32BE(number, audio.length - 4);
    const file = join(albumFolder, `${`${track}`.padStart(2, "0")} ${names.title}.mp3`);
    writeFileSync(file, Buffer.concat([tag(Buffer.concat(tags)), audio]));
  }
}
