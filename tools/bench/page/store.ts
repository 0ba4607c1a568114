/** Runs in the program's page, on its own store. */

import type { MediaRecord } from "../../../records/record";
import type { DiscogsRelease } from "../../../records/release";
import { bytesToBase64 } from "../../../shared/base64";
import { createPageStore } from "../../../ui/shell/store/page-store";
import { makeMedia } from "../media";

export interface Save {
  milliseconds: number;
  /** By how much playing music fell behind. */
  silence: number;
}

const store = createPageStore();

/** Fills the store with media of which every twentieth has a photo of 100 kB, and every second a release of Discogs. */
export async function fillStore(media: number): Promise<void> {
  const items = makeMedia(media).map((record, index) =>
    index % 20 === 0 ? { ...record, cover: makePhoto() } : record,
  );
  const releases = items.filter((_, index) => index % 2 === 0).map(makeRelease);
  await store.saveCollection(items, {
    replaces: await store.loadCollection(),
    releaseDetails: Object.fromEntries(releases.map((release) => [release.id, release])),
  });
}

function makeRelease({ title, tracks, styles }: MediaRecord, index: number): DiscogsRelease {
  const credits = tracks.map(({ title }) => ({ name: title, role: "Guitar" }));
  const formats = [{ name: "CD", qty: "1", descriptions: ["Album"] }];
  return { id: index + 1, title, formats, styles, extraartists: credits, tracklist: tracks };
}

/** Saves the collection with one changed medium, again and again, while music plays. */
export async function measureSaves(times: number): Promise<Save[]> {
  const music = new Audio(URL.createObjectURL(makeSound(60)));
  await music.play();
  let items = await store.loadCollection();
  const saves: Save[] = [];
  while (saves.length < times) {
    // One with a photo, since that is the most that a single change can write.
    const changed = items.map(
      (record, index): MediaRecord =>
        index === 500 ? { ...record, title: `${record.title} ${saves.length}` } : record,
    );
    const played = music.currentTime;
    const start = performance.now();
    items = await store.saveCollection(changed, { replaces: items });
    const milliseconds = performance.now() - start;
    const silence = performance.now() - start - 1000 * (music.currentTime - played);
    saves.push({ milliseconds, silence });
  }
  music.pause();
  return saves;
}

function makePhoto(): string {
  const bytes = new Uint8Array(75_000);
  crypto.getRandomValues(bytes.subarray(0, 60_000));
  crypto.getRandomValues(bytes.subarray(60_000));
  return `data:image/jpeg;base64,${bytesToBase64(bytes)}`;
}

/** Mono at 8000 samples a second, 8 bits each. */
function makeSound(seconds: number): Blob {
  const samples = new Uint8Array(8000 * seconds).map((_, index) => 128 + 40 * Math.sin(index / 3));
  const head = new DataView(new ArrayBuffer(44));
  const words: [number, string | number][] = [
    [0, "RIFF"],
    [4, 36 + samples.length],
    [8, "WAVE"],
    [12, "fmt "],
    [16, 16],
    [20, 0x10001],
    [24, 8000],
    [28, 8000],
    [32, 0x80001],
    [36, "data"],
    [40, samples.length],
  ];
  for (const [place, word] of words) {
    if (typeof word === "number") head.setUint32(place, word, true);
    else for (let index = 0; index < 4; index += 1) head.setUint8(place + index, word.charCodeAt(index));
  }
  return new Blob([head, samples], { type: "audio/wav" });
}
