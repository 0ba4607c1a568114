/** Makes one record of two that prove to hold the same recording. */
import type { IdentityKind, MusicLocation1500, MusicRecord1500 } from "../../shared/music";
import { RECORDS_PER_TURN } from "../catalogue/catalogue";
import { canonicalLanguages1501 } from "../languages";
import type { Library } from "../library";
import { archived } from "../sources/archived";
import { arr, isDigest, sleepTurn } from "../values";

export interface Merging {
  /**
   * Moves a record with all that the user made of it into another, which is found under both ids from then on. Raises
   * no revision; call `touchTogether` before other work gets its turn.
   */
  absorb(
    target: MusicRecord1500,
    source: MusicRecord1500,
    kind: IdentityKind | (string & {}),
    verification: string,
  ): void;
  /** Merges records whose files or audio are equal; gives how many went into others. */
  mergeVerified(): Promise<number>;
}

interface Proof {
  readonly kind: "bytes" | "audio";
  readonly key: string;
}

const VERIFICATIONS: Readonly<Record<Proof["kind"], string>> = {
  bytes: "complete-file-sha256",
  audio: "validated-audio-payload-sha256",
};
const ACOUSTIC_PROOF = "strong-acoustic-evidence-";

export function createMerging(library: Library): Merging {
  const { catalogue } = library;

  function absorb(
    target: MusicRecord1500,
    source: MusicRecord1500,
    kind: string,
    verification: string,
  ): void {
    if (target === source) return;
    for (const location of source.locations) {
      target.locations.push(location);
      catalogue.locations.set(location.id, { record: target, location });
    }
    target.albumIds = arr([...target.albumIds, ...source.albumIds]);
    target.disliked ||= source.disliked;
    target.favourite = !target.disliked && (target.favourite || source.favourite);
    target.topFavourite110 = target.favourite && (target.topFavourite110 || source.topFavourite110);
    absorbTags(target, source);
    catalogue.aliases.set(source.id, target.id);
    catalogue.records.delete(source.id);
    absorbIdentity(target, source, kind, verification);
    library.scan.refreshRepresentative(target);
  }

  function absorbTags(target: MusicRecord1500, source: MusicRecord1500): void {
    target.originalLanguages = arr([...target.originalLanguages, ...source.originalLanguages]);
    if (source.userGenres) {
      target.genres = joinChoices(target.userGenres, target.genres, source.genres);
      target.userGenres = true;
    }
    if (source.userLanguages) {
      target.languages = joinChoices(target.userLanguages, target.languages, source.languages);
      target.userLanguages = true;
    }
    if (target.userLanguages) {
      target.languageAssignment = { source: "user-assigned" };
      return;
    }
    const known = canonicalLanguages1501(target.originalLanguages).filter(
      (language) => language !== "unknown",
    );
    target.languages = known.length > 0 ? known : ["unknown"];
    target.languageAssignment = undefined;
    library.scan.applyLanguageRules(target);
  }

  /** The record that has one of the proofs already, as far as other tasks left it in the catalogue. */
  function findEqual(proofs: readonly Proof[], owners: ReadonlyMap<string, MusicRecord1500>) {
    for (const { key, kind } of proofs) {
      const target = catalogue.findRecord(owners.get(key)?.id);
      if (target) return { kind, target };
    }
    return undefined;
  }

  async function mergeVerified(): Promise<number> {
    const owners = new Map<string, MusicRecord1500>();
    let merged = 0;
    let unsettled = 0;

    /** Whatever works in the next turn finds all lists in line with the merges, and saves no half of one. */
    function settle(): void {
      if (unsettled === 0) return;
      catalogue.canonicalPlaylists();
      catalogue.touchTogether();
      merged += unsettled;
      unsettled = 0;
    }

    let count = 0;
    for (const record of [...catalogue.records.values()]) {
      count++;
      if (count % RECORDS_PER_TURN === 0) {
        settle();
        await sleepTurn();
      }
      if (catalogue.records.get(record.id) !== record) continue;
      const proofs = record.locations.flatMap(proofsOf);
      const { kind, target } = findEqual(proofs, owners) ?? { kind: "bytes", target: record };
      if (target !== record) {
        absorb(target, record, kind, VERIFICATIONS[kind]);
        unsettled++;
      }
      for (const { key } of proofs) owners.set(key, target);
    }
    settle();
    return merged;
  }

  return { absorb, mergeVerified };
}

/** What the user chose for either record holds; two choices are joined. */
function joinChoices(hasOwn: boolean | undefined, own: string[], others: readonly string[]): string[] {
  return [...new Set([...(hasOwn ? own : []), ...others])];
}

function absorbIdentity(
  target: MusicRecord1500,
  source: MusicRecord1500,
  kind: string,
  verification: string,
): void {
  const evidence = [...(target.acousticEvidence ?? []), ...(source.acousticEvidence ?? [])];
  if (kind !== "acoustic" && evidence.length === 0) {
    Object.assign(target, { identityKind: kind, verification });
    return;
  }
  const isProven = target.verification?.startsWith(ACOUSTIC_PROOF);
  const earlier = isProven ? target.verification : source.verification;
  target.identityKind = "acoustic";
  target.acousticEvidence = evidence;
  target.verification = kind === "acoustic" ? verification : earlier;
}

/** What only equal files of the same format share, the strongest first. */
function proofsOf({ audioHash, format, relativePath, sha256, size, superseded }: MusicLocation1500): Proof[] {
  if (superseded || archived(relativePath)) return [];
  const proofs: Proof[] = [];
  if (isDigest(sha256)) proofs.push({ kind: "bytes", key: `${format}:${size}:${sha256.toLowerCase()}` });
  if (isDigest(audioHash)) proofs.push({ kind: "audio", key: `${format}:${audioHash.toLowerCase()}` });
  return proofs;
}
