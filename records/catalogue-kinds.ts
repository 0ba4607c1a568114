/** Which part of the Discogs catalogue belongs to which kinds of media, so that both are saved and restored together. */
import type { MediaKind } from "./kinds";
import type { MediaRecord, MediaTrack } from "./record";
import type { DiscogsRelease } from "./release";

/** A release in the list of the user's Discogs collection. */
export interface CatalogRow {
  Artist: string;
  Title: string;
  /** For example "2 × Vinyl, LP". */
  Format: string;
  /** A whole number of at least 1, also as text. */
  release_id: number | string;
  tracks: MediaTrack[];
  Released?: string;
  Label?: string;
  "Catalog#"?: string;
  cover?: string;
}

/** Stored releases by their id. */
export type ReleaseDetails = Readonly<Record<string, DiscogsRelease>>;

interface FormatWords {
  /** Parts of a row's format text, in lower case. */
  rows: readonly string[];
  /** Names of a release's formats, in lower case. */
  releases: readonly string[];
}

const FORMAT_WORDS: Readonly<Record<MediaKind, FormatWords>> = {
  CD: { rows: ["cd", "cdr"], releases: ["cd", "cdr"] },
  Schallplatte: { rows: ["vinyl", "lp", '12"', '10"', '7"'], releases: ["vinyl"] },
  MC: { rows: ["cassette", "cass", "mc"], releases: ["cassette"] },
  TB: { rows: ["reel-to-reel", "tb"], releases: ["reel-to-reel"] },
  MD: { rows: ["minidisc", "md"], releases: ["minidisc"] },
  VC: { rows: ["vhs", "vc", "video"], releases: ["vhs", "video"] },
  Buch: { rows: [], releases: [] },
};

/** The key of a row's release in `ReleaseDetails`. */
export function releaseKey(row: Pick<CatalogRow, "release_id">): string {
  return String(Number(row.release_id));
}

/** A release may stand in several rows. */
export function rowsByRelease(rows: readonly CatalogRow[]): Map<string, CatalogRow[]> {
  const groups = new Map<string, CatalogRow[]>();
  for (const row of rows) {
    const group = groups.get(releaseKey(row));
    if (group) group.push(row);
    else groups.set(releaseKey(row), [row]);
  }
  return groups;
}

/** Whether the row's format text names one of the kinds. */
export function catalogEntryMatchesKinds(
  row: Pick<CatalogRow, "Format">,
  kinds: readonly MediaKind[],
): boolean {
  const parts = row.Format.toLowerCase().split(/[,;/]+/);
  return parts
    .map((part) => part.trim().replace(/^\d+\s*[x×]\s*/, ""))
    .some((part) => kinds.some((kind) => FORMAT_WORDS[kind].rows.includes(part)));
}

export function releaseInKinds(
  release: Pick<DiscogsRelease, "formats">,
  kinds: readonly MediaKind[],
): boolean {
  return release.formats.some(({ name }) =>
    kinds.some((kind) => FORMAT_WORDS[kind].releases.includes(name.toLowerCase())),
  );
}

/** A row whose own text doesn't tell belongs to the kinds of its stored release. */
export function catalogEntryOrReleaseInKinds(
  row: Pick<CatalogRow, "Format" | "release_id">,
  kinds: readonly MediaKind[],
  releaseDetails: ReleaseDetails = {},
): boolean {
  const release = releaseDetails[releaseKey(row)];
  return catalogEntryMatchesKinds(row, kinds) || (release !== undefined && releaseInKinds(release, kinds));
}

/** The rows and releases that the records of these kinds link to, or that are of these kinds themselves. */
export function catalogForKinds(
  items: readonly MediaRecord[],
  kinds: readonly MediaKind[],
  catalog: readonly CatalogRow[] = [],
  releaseDetails: ReleaseDetails = {},
): { catalog: CatalogRow[]; releaseDetails: ReleaseDetails } {
  const linked = new Set(
    items
      .filter((item) => item.discogs_id && kinds.includes(item.kind))
      .map((item) => String(item.discogs_id)),
  );
  const rows = catalog.filter(
    (row) => linked.has(releaseKey(row)) || catalogEntryOrReleaseInKinds(row, kinds, releaseDetails),
  );
  const wanted = new Set([...linked, ...rows.map(releaseKey)]);
  const releases = Object.entries(releaseDetails).filter(
    ([key, release]) => wanted.has(key) || releaseInKinds(release, kinds),
  );
  return { catalog: rows, releaseDetails: Object.fromEntries(releases) };
}
