/** Makes one record of two that prove to hold the same recording. */
import type { IdentityKind, MusicLocation1500, MusicRecord1500 } from "../../shared/music";
import { canonicalLanguages1501 } from "../languages";
import type { Library } from "../library";
import { archived } from "../sources/archived";
import { arr, sleepTurn, visitInTurns } from "../values";
import { isOneRecording, PROOFS, type Proof, proofOf, SIGNS, signOf } from "./same-recording";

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

const AUDIO = { kind: "audio", verification: "validated-audio-payload-sha256" } as const;
const IDENTITIES: Readonly<Record<Proof, { kind: IdentityKind; verification: string }>> = {
  bytes: { kind: "bytes", verification: "complete-file-sha256" },
  audio: AUDIO,
  sound: AUDIO,
};

/** The last file for each proof. */
type KnownFiles = Readonly<Record<Proof, Map<string, MusicLocation1500>>>;

type ReadProofs = (location: MusicLocation1500) => Iterable<readonly [Proof, string]>;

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
    catalogue.unsaved.add(target.id);
    absorbIdentity(target, source, kind, verification);
    library.records.refreshRepresentative(target);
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
    library.records.applyLanguageRules(target);
  }

  /** The record that holds an equal file already, wherever other tasks put it meanwhile. */
  function findEqual(record: MusicRecord1500, files: KnownFiles, proofsOf: ReadProofs) {
    for (const location of record.locations) {
      for (const [kind, proof] of proofsOf(location)) {
        const twin = files[kind].get(proof);
        const target = twin && catalogue.locations.get(twin.id)?.record;
        if (target && isOneRecording(kind, { record: target, location: twin }, { record, location })) {
          return { kind, target };
        }
      }
    }
    return undefined;
  }

  async function mergeVerified(): Promise<number> {
    const files: KnownFiles = { bytes: new Map(), audio: new Map(), sound: new Map() };
    let merged = 0;
    let settled = 0;
    catalogue.caches.isMerged = true;
    const proofsOf = await findSharedProofs(catalogue);

    /** Whatever works in the next turn saves no half of a merge. */
    async function turn(): Promise<void> {
      if (merged > settled) catalogue.touchTogether();
      settled = merged;
      await sleepTurn();
    }

    await visitInTurns([...catalogue.records.values()], turn, (record) => {
      if (catalogue.records.get(record.id) !== record) return;
      const equal = findEqual(record, files, proofsOf);
      for (const location of record.locations) {
        for (const [kind, proof] of proofsOf(location)) files[kind].set(proof, location);
      }
      if (!equal || equal.target === record) return;
      const { kind, verification } = IDENTITIES[equal.kind];
      absorb(equal.target, record, kind, verification);
      merged++;
    });
    if (merged > 0) {
      // Only once, because a queue may hold the whole library; its earlier ids lead to the merged records all the same.
      catalogue.canonicalPlaylists();
      catalogue.touchTogether();
    }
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

/**
 * Files set aside as duplicates prove nothing. One whose name another recording took still tells what it held: its
 * record gets it back under the new name, with its ratings, when files are renumbered or restored.
 */
function isProof({ relativePath }: MusicLocation1500): boolean {
  return !archived(relativePath);
}

/**
 * Gives the proofs of a file that another one may have, too. Hardly any has, and the proofs of all files would take a
 * third of the memory that the catalogue takes.
 */
async function findSharedProofs({ locations }: Library["catalogue"]): Promise<ReadProofs> {
  const counts = new Uint8Array(SIGNS);
  await visitInTurns(locations.values(), sleepTurn, ({ location }) => {
    for (const kind of PROOFS) {
      const sign = signOf(location, kind);
      if (sign !== undefined) counts[sign] = counts[sign] === 0 ? 1 : 2;
    }
  });
  return function* (location) {
    for (const kind of isProof(location) ? PROOFS : []) {
      const isAlone = counts[signOf(location, kind) ?? -1] !== 2;
      const proof = isAlone ? undefined : proofOf(location, kind);
      if (proof) yield [kind, proof];
    }
  };
}
