import type { IdentityKind, MusicRecord1500 } from "../../shared/music";

export interface Merging {
  absorb(
    target: MusicRecord1500,
    source: MusicRecord1500,
    kind: IdentityKind | (string & {}),
    verification: string,
  ): void;
  /** Merges records whose files or audio are equal; gives how many went into others. */
  mergeVerified(): number;
}
