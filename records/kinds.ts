/** The media kinds, in the order of every list, filter and menu. */
export const mediaKinds = ["CD", "Schallplatte", "VC", "MC", "TB", "MD", "Buch"] as const;
export type MediaKind = (typeof mediaKinds)[number];

const labels: Readonly<Record<MediaKind, string>> = {
  CD: "CD",
  Schallplatte: "LP",
  VC: "VC",
  MC: "MC",
  TB: "TB",
  MD: "MD",
  Buch: "Bücher / Comics",
};

/** A kind, or anything that has one. */
export type KindOrRecord = MediaKind | { readonly kind: MediaKind };

export function kindOf(kindOrRecord: KindOrRecord): MediaKind {
  return typeof kindOrRecord === "string" ? kindOrRecord : kindOrRecord.kind;
}

export function isMediaKind(value: unknown): value is MediaKind {
  return (mediaKinds as readonly unknown[]).includes(value);
}

export function kindLabel(kindOrRecord: KindOrRecord): string {
  return labels[kindOf(kindOrRecord)];
}

/** Video cassettes and books, which need neither an artist nor a place. */
export function isExtendedKind(kindOrRecord: KindOrRecord): boolean {
  const kind = kindOf(kindOrRecord);
  return kind === "VC" || kind === "Buch";
}

/** The others, which hold music. */
export const audioKinds: readonly MediaKind[] = mediaKinds.filter((kind) => !isExtendedKind(kind));

/** The kinds that the interface shows, from a stored or received value; there is always one. */
export function normalizeVisibleKinds(value: unknown): MediaKind[] {
  if (!Array.isArray(value)) return [...mediaKinds];
  const kinds = mediaKinds.filter((kind) => value.includes(kind));
  return kinds.length > 0 ? kinds : ["CD"];
}

/** Shows or hides a kind; the last visible one stays. */
export function toggleVisibleKind(current: unknown, kind: MediaKind): MediaKind[] {
  const kinds = normalizeVisibleKinds(current);
  if (!kinds.includes(kind)) return normalizeVisibleKinds([...kinds, kind]);
  return kinds.length === 1 ? kinds : kinds.filter((visible) => visible !== kind);
}
