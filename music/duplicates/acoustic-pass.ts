/**
 * Finds recordings that are the same although no byte of their files is: one song ripped twice, or kept in two formats.
 * Only titles of one name and length are listened to, and only their records are joined; no file is touched.
 */
import { stat } from "node:fs/promises";
import { availableParallelism } from "node:os";
import { compareAcoustic1500 } from "../../audio/compare-fingerprints";
import {
  type AcousticFingerprint1500,
  ALGORITHM,
  readAcousticFingerprint1500,
} from "../../audio/fingerprint";
import { workAhead } from "../../shared/async";
import { CodedError, errorCode } from "../../shared/errors";
import type { MusicLocation1500, MusicRecord1500 } from "../../shared/music";
import { norm } from "../../shared/text";
import type { Library, ScanJob } from "../library";
import { isAway } from "../sources/one-drive-folders";
import { sleepTurn, visitInTurns } from "../values";
import { acousticCacheKey, createFingerprintCache } from "./fingerprint-cache";

interface HeardFile {
  readonly location: MusicLocation1500;
  readonly fingerprint: AcousticFingerprint1500;
}

interface HeardRecord extends HeardFile {
  readonly record: MusicRecord1500;
}

/** Records of one artist and title, those that were heard already first. */
interface Group {
  readonly ids: readonly string[];
  readonly heard: HeardRecord[];
}

/** Only spares the search for fingerprints: what is one recording is stricter (`MAX_SECONDS_DIFFERENCE`). */
const MOST_SECONDS_APART = 1;
const MOST_COMPARISONS = 500;
const COMPARISONS_PER_TURN = 10;
const PUBLISH_MS = 180;
/** Music that plays meanwhile needs a part of the computer, too. */
const MOST_TOOLS = Math.max(1, Math.min(3, Math.floor(availableParallelism() / 2)));

export function createAcousticPass(library: Library): (job: ScanJob) => Promise<void> {
  const { catalogue, options } = library;
  const { acousticCompare = compareAcoustic1500, acousticReader = readAcousticFingerprint1500 } = options;
  const cache = createFingerprintCache(options.dataPath);

  async function findGroups(): Promise<Group[]> {
    const groups = new Map<string, MusicRecord1500[]>();
    await visitInTurns([...catalogue.records.values()], sleepTurn, (record) => {
      const [artist, title] = [norm(record.artist), norm(record.title)];
      if (!artist || !title || !record.durationSec) return;
      const key = `${artist}|${title}`;
      const group = groups.get(key);
      if (group) group.push(record);
      else groups.set(key, [record]);
    });
    return [...groups.values()]
      .filter(haveNearLengths)
      .map((records) => ({ ids: records.map(({ id }) => id), heard: [] }));
  }

  /** Notes how a file fared, unless that is known already. */
  function mark(location: MusicLocation1500, acousticError?: string): void {
    const cacheKey = acousticCacheKey(location);
    const isKnown = acousticError === location.acousticError && location.acoustic?.cacheKey === cacheKey;
    if (isKnown) return;
    if (acousticError) location.acousticError = acousticError;
    else delete location.acousticError;
    if (cacheKey && !acousticError) location.acoustic = { cacheKey, algorithm: ALGORITHM };
    // No search asks for it.
    catalogue.touchLists();
  }

  async function hearFile(location: MusicLocation1500, signal: AbortSignal) {
    const root = library.sources.roots().find(({ id }) => id === location.rootId);
    const { path, stat: status } = await library.files.safeFile(root, location.relativePath);
    const isAsScanned = ({ mtimeMs, size }: { mtimeMs: number; size: number }) =>
      size === location.size && mtimeMs === location.mtimeMs;
    if (!root || !isAsScanned(status)) return undefined;
    const known = await cache.cachedAcoustic(location);
    if (known) return known;
    if (isAway(root.kind, status)) return undefined;
    const toolPath = options.acousticToolPath;
    const fingerprint = await acousticReader(path, { signal, ...(toolPath && { toolPath }) });
    if (!isAsScanned(await library.deadline(root.path, () => stat(path)))) {
      throw new CodedError("source_changed", "Audio changed while fingerprinting");
    }
    if (!fingerprint.complete || !Array.isArray(fingerprint.fingerprint)) {
      throw new CodedError("acoustic_incomplete", "Incomplete recording fingerprint");
    }
    await cache.storeAcoustic(location, fingerprint);
    return fingerprint;
  }

  return async (job) => {
    const { signal } = job.controller;
    const groups = await findGroups();
    if (signal.aborted) return;
    const { progress } = library;
    progress.acousticMatches = 0;
    if (groups.length === 0) return;
    const total = groups.reduce((sum, { ids }) => sum + ids.length, 0);
    Object.assign(progress, { phase: "acoustic", done: 0, total });
    library.publish();
    let published = performance.now();
    let hasTool = true;

    /** Listens to the best file of a record that can be heard. */
    async function hear(id: string): Promise<HeardFile | undefined> {
      const files = catalogue.findRecord(id)?.locations.filter(isHere) ?? [];
      for (const location of files.sort((a, b) => (b.bitrate ?? 0) - (a.bitrate ?? 0))) {
        if (signal.aborted || !hasTool) return undefined;
        try {
          const fingerprint = await hearFile(location, signal);
          if (signal.aborted || !library.sources.isPermitted(location.rootId)) return undefined;
          if (!fingerprint) continue;
          mark(location);
          return { location, fingerprint };
        } catch (error) {
          // Files that were tried at the same time as the first one without the tool have nothing wrong of their own.
          if (signal.aborted || !hasTool) return undefined;
          const code = errorCode(error) ?? "acoustic_failed";
          mark(location, code);
          progress.errors++;
          if (code !== "acoustic_unavailable") continue;
          progress.acousticWarning = code;
          hasTool = false;
        }
      }
      return undefined;
    }

    /** The first record of the group that proves to be the same recording. */
    async function findSame({ heard }: Group, { fingerprint, record }: HeardRecord) {
      for (const [index, candidate] of heard.entries()) {
        if (index === MOST_COMPARISONS) {
          progress.acousticWarning = "candidate_group_limit";
          return undefined;
        }
        if (!areNear(candidate.record, record)) continue;
        const { match, reason, score } = acousticCompare(candidate.fingerprint, fingerprint);
        const target = match ? catalogue.findRecord(candidate.record.id) : undefined;
        if (target && target !== record) return { candidate, target, reason, score };
        if (index % COMPARISONS_PER_TURN === COMPARISONS_PER_TURN - 1) await sleepTurn();
      }
      return undefined;
    }

    async function take(group: Group, id: string, file: HeardFile): Promise<void> {
      const record = catalogue.findRecord(id);
      if (!record || group.heard.some((other) => catalogue.findRecord(other.record.id) === record)) return;
      const heard = { ...file, record };
      const same = await findSame(group, heard);
      // It may have left the catalogue during the comparisons.
      if (catalogue.records.get(record.id) !== record) return;
      if (!same) {
        group.heard.push(heard);
        return;
      }
      const { candidate, reason, score, target } = same;
      const { algorithm } = file.fingerprint;
      library.merging.absorb(target, record, "acoustic", `strong-acoustic-evidence-${algorithm}`);
      const evidence = {
        locationA: candidate.location.id,
        locationB: file.location.id,
        algorithm,
        score,
        reason,
      };
      target.acousticEvidence = [...(target.acousticEvidence ?? []), evidence];
      catalogue.touchTogether();
      progress.acousticMatches = (progress.acousticMatches ?? 0) + 1;
    }

    const records = groups.flatMap((group) => group.ids.map((id) => ({ group, id })));
    for await (const { item, result } of workAhead(records, MOST_TOOLS, ({ id }) => hear(id))) {
      const file = await result;
      // What runs still comes to its end here.
      if (signal.aborted || !hasTool) continue;
      if (file) await take(item.group, item.id, file);
      progress.done++;
      // What was heard is no longer needed once its group is through.
      if (item.id === item.group.ids.at(-1)) item.group.heard.length = 0;
      if (performance.now() - published > PUBLISH_MS) {
        library.publish();
        published = performance.now();
      }
      await sleepTurn();
    }
    if (!progress.acousticMatches) return;
    catalogue.canonicalPlaylists();
    catalogue.touchTogether();
  };
}

/** What only the shared folder holds would have to be fetched first. */
function isHere({ available, rootId, scanned, superseded }: MusicLocation1500): boolean {
  return scanned === true && available !== false && !superseded && rootId !== "share1990";
}

function areNear(a: MusicRecord1500, b: MusicRecord1500): boolean {
  return Math.abs((a.durationSec ?? 0) - (b.durationSec ?? 0)) <= MOST_SECONDS_APART;
}

function haveNearLengths(records: readonly MusicRecord1500[]): boolean {
  const sorted = [...records].sort((a, b) => (a.durationSec ?? 0) - (b.durationSec ?? 0));
  return sorted.some((record, index) => {
    const next = sorted[index + 1];
    return next !== undefined && areNear(record, next);
  });
}
