/** Made-up media with texts like real ones: a few words are everywhere, most are rare, and artists come back. */
import { kindLabel, type MediaKind } from "../../records/kinds";
import type { MediaRecord, MediaTrack } from "../../records/record";

const SYLLABLES = "bal der fin gra hol kür lan mor ner ost pra quen rie sam tör und vel wes yon zau".split(
  " ",
);
const COMMON_WORDS = "the die in of love der you und me night my das blue to a live ein time heart no".split(
  " ",
);
const KINDS: readonly MediaKind[] = ["CD", "CD", "CD", "Schallplatte", "Schallplatte", "MC", "TB", "MD"];
const GENRES = ["Rock", "Pop", "Jazz", "Electronic", "Classical", "Folk, World, & Country", "Reggae"];
const STYLES = ["Pop Rock", "Synth-pop", "Schlager", "Hard Rock", "Bebop", "Krautrock", "Chanson", "Dub"];
const TRACKS_OF_ALBUM = 12;

/** Numbers from 0 to 1, the same at every run. */
type Chance = () => number;

function createChance(seed: number): Chance {
  let state = seed;
  return () => {
    state = (state * 48271) % 2147483647;
    return state / 2147483647;
  };
}

function pick<Item>(items: readonly [Item, ...Item[]] | readonly Item[], chance: Chance): Item {
  return items[Math.floor(chance() * items.length)] as Item;
}

function makeWord(chance: Chance): string {
  if (chance() < 0.3) return pick(COMMON_WORDS, chance);
  // The cube makes low numbers frequent.
  let number = Math.floor(chance() ** 3 * 8000);
  let word = "";
  do {
    word += SYLLABLES[number % SYLLABLES.length];
    number = Math.floor(number / SYLLABLES.length);
  } while (number > 0);
  return word;
}

function makeName(words: number, chance: Chance): string {
  const text = Array.from({ length: words }, () => makeWord(chance)).join(" ");
  return text.replace(/(?:^|(?<= ))./g, (letter) => letter.toUpperCase());
}

function makeTrack(number: number, ofSampler: boolean, chance: Chance): MediaTrack {
  const remark = chance() < 0.1 ? " (Live)" : "";
  const track: MediaTrack = {
    title: makeName(1 + Math.floor(chance() * 5), chance) + remark,
    position: String(number),
    duration: `${2 + Math.floor(chance() * 4)}:${10 + Math.floor(chance() * 50)}`,
  };
  if (ofSampler) track.artist = makeArtist(chance);
  return track;
}

function makeArtist(chance: Chance): string {
  return makeName(2, createChance(1 + Math.floor(chance() ** 2 * 6000)));
}

function makeMedium(number: number, chance: Chance): MediaRecord {
  const kind = pick(KINDS, chance);
  const isSampler = chance() < 0.1;
  return {
    id: `medium-${number}`,
    kind,
    shelf: String(1 + Math.floor(chance() * 200)),
    position: String(number % 500),
    location_conflict: false,
    availability: "available",
    verified: true,
    quality: "VG+",
    artist: isSampler ? "Various" : makeArtist(chance),
    title: makeName(1 + Math.floor(chance() * 4), chance),
    year: String(1960 + Math.floor(chance() * 65)),
    format: kindLabel(kind),
    discs: chance() < 0.1 ? 2 : 1,
    notes: chance() < 0.1 ? makeName(12, chance) : "",
    genres: [pick(GENRES, chance)],
    styles: [pick(STYLES, chance), pick(STYLES, chance)],
    tape_speed: kind === "TB" ? 19.05 : null,
    discogs_id: null,
    cover: "",
    source: "Manuell",
    source_sheet: "",
    source_row: 0,
    tracks: Array.from({ length: TRACKS_OF_ALBUM }, (_, track) => makeTrack(track + 1, isSampler, chance)),
  };
}

export function makeMedia(count: number): MediaRecord[] {
  const chance = createChance(1);
  return Array.from({ length: count }, (_, number) => makeMedium(number, chance));
}
