/** What a review found, and the file that keeps it over a restart. */
import { randomUUID } from "node:crypto";
import { join } from "node:path";
import type { FileStatus } from "../../audio/file-status";
import type { MusicMetadata1500 } from "../../audio/record";
import { settingsNames } from "../../shared/data-names";
import { errorCode } from "../../shared/errors";
import { isPlainRecord, objectOf } from "../../shared/json";
import type { MusicRootRole, ScanReviewPhase } from "../../shared/music";
import { openLargeDocument, removeUnfinishedWrites, writeDocument } from "../catalogue/documents";
import { jsonTexts, pieces } from "../catalogue/json-texts";
import type { LargeDocument } from "../catalogue/large-document";
import { isRootRole } from "../catalogue/records";
import type { LibraryOptions } from "../library";
import { absolute, relative } from "../paths";
import { sleepTurn, visitInTurns } from "../values";

/** A file that the catalogue doesn't know yet. */
export interface ScanFinding100 {
  id: string;
  rootId: MusicRootRole;
  rootPath: string;
  relativePath: string;
  /** Nothing while its content is away. */
  metadata?: MusicMetadata1500;
  stat: FileStatus;
  state: "pending" | "accepted";
  lastError?: string | undefined;
}

/** Catalogued files that a folder no longer holds. */
export interface RemovalSource {
  rootId: MusicRootRole;
  rootPath: string;
  paths: { locationId: string; relativePath: string }[];
}

export interface StoredReview {
  schema: 100;
  scanId: string;
  phase: ScanReviewPhase;
  findings: ScanFinding100[];
  removals?: RemovalSource[];
  errors: number;
  /** Those of the errors that are folders, not files. */
  folderErrors?: number | undefined;
  offlineRoots: string[];
  error?: string;
}

export interface ScanJournal {
  write(review: StoredReview): Promise<void>;
  /** The last review; one that failed when the file can't be read, so that nothing in it is taken in unasked. */
  read(): Promise<StoredReview | undefined>;
}

export function countPending({ findings }: StoredReview): number {
  return findings.reduce((count, { state }) => (state === "pending" ? count + 1 : count), 0);
}

export function countRemovals({ removals = [] }: StoredReview): number {
  return removals.reduce((count, { paths }) => count + paths.length, 0);
}

export function createScanJournal({ catalogLimitBytes, userDataPath }: LibraryOptions): ScanJournal {
  const file = join(userDataPath, settingsNames.scanReview);
  return {
    write: (review) => writeDocument(file, pieces(jsonTexts(review)), catalogLimitBytes),

    async read() {
      await removeUnfinishedWrites(file);
      try {
        return await checkedJournal(await openLargeDocument(file, catalogLimitBytes, "findings"));
      } catch (error) {
        if (errorCode(error) === "ENOENT") return undefined;
        return {
          schema: 100,
          scanId: randomUUID(),
          phase: "failed",
          findings: [],
          errors: 1,
          offlineRoots: [],
          error: "review_unreadable",
        };
      }
    },
  };
}

async function checkedJournal({ items, rest }: LargeDocument): Promise<StoredReview> {
  const findings: ScanFinding100[] = [];
  for await (const some of items) {
    await visitInTurns(some, sleepTurn, (finding) => {
      if (!isFinding(finding)) throw new Error("Invalid finding");
      findings.push(finding);
    });
  }
  const stored = rest();
  const fields = objectOf(stored);
  const { findings: list, offlineRoots, removals, scanId, schema } = fields;
  const isJournal =
    schema === 100 &&
    typeof scanId === "string" &&
    Array.isArray(list) &&
    (removals === undefined || (Array.isArray(removals) && removals.every(isRemovalSource)));
  if (!isJournal) throw new Error("Invalid scan review");
  return {
    ...(fields as unknown as StoredReview),
    findings,
    errors: Number(fields.errors) || 0,
    offlineRoots: Array.isArray(offlineRoots) ? offlineRoots : [],
  };
}

function isFinding(value: unknown): value is ScanFinding100 {
  if (!isPlainRecord(value) || !isPlainRecord(value.stat)) return false;
  const { id, metadata, rootId, rootPath, stat, state } = value;
  return (
    typeof id === "string" &&
    isRootRole(rootId) &&
    (state === "pending" || state === "accepted") &&
    (metadata === undefined || isPlainRecord(metadata)) &&
    Number.isFinite(stat.size) &&
    Number.isFinite(stat.mtimeMs) &&
    passes(absolute, rootPath) &&
    passes(relative, value.relativePath)
  );
}

function isRemovalSource(value: unknown): value is RemovalSource {
  if (!isPlainRecord(value) || !Array.isArray(value.paths)) return false;
  const isPath = (path: unknown) =>
    isPlainRecord(path) && typeof path.locationId === "string" && passes(relative, path.relativePath);
  return isRootRole(value.rootId) && passes(absolute, value.rootPath) && value.paths.every(isPath);
}

function passes(check: (value: unknown) => unknown, value: unknown): boolean {
  try {
    check(value);
    return true;
  } catch {
    return false;
  }
}
