import { norm } from "../../shared/text";

/** The form in which artists, titles and albums of the collection and of the library are compared. */
export function normalize(value: unknown): string {
  const text = norm(value);
  return text === "ac dc" ? "acdc" : text;
}

const NO_ARTISTS: ReadonlySet<string> = new Set([
  "",
  "unknown",
  "unbekannt",
  "various",
  "various artists",
  "diverse",
  "verschiedene interpreten",
  "va",
  "v a",
]);

/** Whether a normalised artist names somebody, so that two equal ones are the same. */
export function isKnownArtist(artist: string): boolean {
  return !NO_ARTISTS.has(artist);
}
