/**
 * Writes a table of the recordings that exist in several files, for the user to look through. Nothing is deleted: it
 * only proposes which copy to keep, and every file that it proposes to part with was looked at a moment before.
 */
import { lstat } from "node:fs/promises";
import { isSha256InAnyCase } from "../../shared/checks";
import { csvLine } from "../../shared/csv";
import type {
  MusicDuplicateReport1500,
  MusicLocation1500,
  MusicRecord1500,
  MusicRoot3000,
} from "../../shared/music";
import { checkpoint1970, libraryClosed, requestSignal1970 } from "../lanes";
import type { Library, MusicHandlers } from "../library";
import { visitInTurns } from "../values";

/** A recording as it was when the report began, with the files that prove to hold it, the best one first. */
interface Recording {
  readonly record: Readonly<Pick<MusicRecord1500, "id" | "title" | "artist">>;
  readonly files: readonly ProvenFile[];
}

interface ProvenFile {
  readonly location: Readonly<MusicLocation1500>;
  readonly proof: string;
  state:
    | "replaced-since-scan-unverified"
    | "unavailable-no-saving"
    | "changed-since-scan-unverified"
    | "valid";
}

type Summary = MusicDuplicateReport1500["summary"];

const COLUMNS = [
  "groupId",
  "recordId",
  "title",
  "artist",
  "proof",
  "qualityPreferredLocation",
  "rootKeeperLocation",
  "location",
  "rootRole",
  "relativePath",
  "bitrateBitPerSec",
  "sizeBytes",
  "sha256",
  "audioHash",
  "status",
  "logicalCandidateBytes",
  "note",
];
const NOTE =
  "Report only; no deletion. Current approved path, size and mtime rechecked; identity evidence is from the last scan. Backup copies and one reachable unchanged copy per source retained. Logical bytes; physical saving may differ.";
const ACOUSTIC_PROOF = "strong-acoustic-evidence (probabilistic fingerprint)";
const PROOF =
  "Exact-byte/audio-payload hashes or separately labelled strong whole-recording acoustic evidence; no title-only merges or deletion.";

const FILES_OF_REQUEST = 256;

export function createDuplicateReport(library: Library): MusicHandlers<"duplicateReport"> {
  const { catalogue, collator } = library;

  function byQuality({ location: a }: ProvenFile, { location: b }: ProvenFile): number {
    return (
      (b.bitrate ?? 0) - (a.bitrate ?? 0) ||
      Number(b.rootId === "primary") - Number(a.rootId === "primary") ||
      collator.compare(a.relativePath, b.relativePath)
    );
  }

  /** A file without a proof is left out altogether: it must never be the copy that is kept for the others. */
  function recordingOf({ acousticEvidence, artist, id, locations, title }: MusicRecord1500): Recording {
    const digested = locations.filter(isDigested);
    const files = digested.flatMap((location): ProvenFile[] => {
      const proof = acousticEvidence?.length ? ACOUSTIC_PROOF : proofAmong(location, digested);
      const state = location.superseded ? "replaced-since-scan-unverified" : "unavailable-no-saving";
      return proof ? [{ location: { ...location }, proof, state }] : [];
    });
    return { record: { id, title, artist }, files: files.sort(byQuality) };
  }

  /** Starts over when records were merged or removed meanwhile, or a file could stand in two groups. */
  async function findRecordings(): Promise<Recording[]> {
    for (;;) {
      const { groupRevision } = catalogue;
      const recordings: Recording[] = [];
      await visitInTurns([...catalogue.records.values()], checkpoint1970, (record) => {
        if (record.locations.length < 2 || record.locations.filter(isDigested).length < 2) return;
        recordings.push(recordingOf(record));
      });
      if (catalogue.groupRevision === groupRevision) return recordings;
    }
  }

  /** Looks at the files of one source, and notes which are there as they were scanned. */
  async function checkFiles({ id, path }: MusicRoot3000, files: readonly ProvenFile[]): Promise<void> {
    const signal = requestSignal1970();
    const isFolder = await library
      .deadline(path, () => lstat(path))
      .then(
        (status) => status.isDirectory(),
        () => false,
      );
    for (let start = 0; isFolder && start < files.length; start += FILES_OF_REQUEST) {
      await checkpoint1970();
      if (library.closed) throw libraryClosed();
      if (!library.sources.isPermitted(id)) return;
      const some = files.slice(start, start + FILES_OF_REQUEST);
      const paths = some.map(({ location }) => location.relativePath);
      const statuses = await library
        .deadline(path, (restart) => library.readers.findFiles(path, paths, { onProgress: restart, signal }))
        .catch(() => undefined);
      for (const [index, file] of some.entries()) {
        const [size = Number.NaN, mtimeMs] = statuses?.subarray(2 * index, 2 * index + 2) ?? [];
        if (Number.isNaN(size)) continue;
        const isSame = size === file.location.size && mtimeMs === file.location.mtimeMs;
        file.state = isSame ? "valid" : "changed-since-scan-unverified";
      }
    }
  }

  return {
    async duplicateReport() {
      const roots = library.sources.roots();
      const recordings = await findRecordings();
      for (const root of roots) {
        if (root.virtual3000 || !root.enabled || !root.approved) continue;
        const files = recordings.flatMap(({ files }) =>
          files.filter(({ location }) => location.rootId === root.id && !location.superseded),
        );
        if (files.length > 0) await checkFiles(root, files);
      }
      const summary: Summary = {
        groups: 0,
        candidateCopies: 0,
        logicalBytes: 0,
        backupLocations: 0,
        deleted: 0,
        proof: PROOF,
      };
      let content = `\ufeff${csvLine(COLUMNS)}`;
      await visitInTurns(recordings, checkpoint1970, (recording) => {
        for (const row of rowsOf(recording, summary)) content += `\r\n${row}`;
      });
      return {
        name: "DIZ-Pro-1500-Dubletten-Pruefliste.csv",
        mime: "text/csv;charset=utf-8",
        content,
        summary,
      };
    },
  };
}

function isDigested({ audioHash, sha256 }: MusicLocation1500): boolean {
  return isSha256InAnyCase(sha256) || isSha256InAnyCase(audioHash);
}

/** The rows of a recording; what they propose is added to the summary. */
function rowsOf({ files, record }: Recording, summary: Summary): string[] {
  const valid = files.filter(({ state }) => state === "valid");
  const keeperOf = (file: ProvenFile) =>
    valid.find(({ location }) => location.rootId === file.location.rootId);
  const rows: string[] = [];
  let savedBytes = 0;
  for (const file of files) {
    const { location, proof, state } = file;
    const keeper = keeperOf(file);
    const isBackup = location.rootId === "fallback";
    const isCandidate = state === "valid" && !isBackup && file !== keeper;
    const kept = isBackup ? "backup-retain" : "root-keeper-retain";
    const candidateBytes = isCandidate ? (location.size ?? 0) : 0;
    savedBytes += candidateBytes;
    if (isBackup) summary.backupLocations++;
    if (isCandidate) summary.candidateCopies++;
    rows.push(
      csvLine([
        record.id,
        record.id,
        record.title,
        record.artist,
        proof,
        valid[0]?.location.relativePath,
        keeper?.location.relativePath,
        location.relativePath,
        location.rootId,
        location.relativePath,
        location.bitrate,
        location.size,
        location.sha256,
        location.audioHash,
        isCandidate ? "review-candidate" : state === "valid" ? kept : state,
        candidateBytes,
        NOTE,
      ]),
    );
  }
  if (savedBytes > 0) summary.groups++;
  summary.logicalBytes += savedBytes;
  return rows;
}

/** What another file of the recording has in common with this one. */
function proofAmong(location: MusicLocation1500, files: readonly MusicLocation1500[]): string | undefined {
  const isShared = (digest: "sha256" | "audioHash") => {
    const own = location[digest]?.toLowerCase();
    const hasOwn = (other: MusicLocation1500) => other !== location && other[digest]?.toLowerCase() === own;
    return isSha256InAnyCase(own) && files.some(hasOwn);
  };
  if (isShared("sha256")) return "complete-file-sha256";
  return isShared("audioHash") ? "validated-audio-payload-sha256" : undefined;
}
