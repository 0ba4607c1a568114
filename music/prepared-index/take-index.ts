/** Takes the prepared music index of the data folder into the catalogue, each file once. */
import { basename, join } from "node:path";
import { hashFile } from "../../host/files/hash-file";
import { CodedError, errorCode } from "../../shared/errors";
import { MUSIC_ROOT_ROLES, type MusicRecord1500, type MusicRootRole } from "../../shared/music";
import type { PreparedIndexReader, PreparedIndexRecord1990 } from "../extensions";
import { formatOf } from "../formats";
import { canonicalLanguages1501 } from "../languages";
import type { Library } from "../library";
import { absolute, joinPath, keyPath } from "../paths";
import { sleepTurn, visitInTurns } from "../values";
import { LARGEST_INDEX, PREPARED_INDEX_NAME } from "./index-file";

/** Installs an owner's index where there is none yet, and takes its folder when the index is the owner's. */
export async function installOwnerIndex(library: Library, reader: PreparedIndexReader): Promise<void> {
  const { device, options } = library;
  const { file, root, sha256 } = options.ownerIndex1990 ?? {};
  if (!file) return;
  const installed = await indexDigest(
    join(options.dataPath, PREPARED_INDEX_NAME),
    "Ungültige Musikindex-Datei",
  );
  if (installed === undefined) {
    const message = "Musikindex-Prüfsumme fehlerhaft";
    if ((await indexDigest(file, message)) !== sha256) throw invalidIndex(message);
    await reader.stage(options.dataPath, file);
  }
  const matches = installed === undefined || installed === sha256;
  if (!matches || !root || device.settings.indexed1990Root) return;
  device.settings.indexed1990Root = absolute(root);
  device.approved.add(keyPath(device.settings.indexed1990Root));
  await library.saveDevice();
}

/** Walks the index unless it was the last one that was walked; tells whether it did. */
export async function takePreparedIndex(library: Library, reader: PreparedIndexReader): Promise<boolean> {
  const file = join(library.options.dataPath, PREPARED_INDEX_NAME);
  const digest = await indexDigest(file, "Musikindex ungültig.");
  if (digest === undefined || digest === library.catalogue.importDigest6800) return false;
  await reader.walk(file, await createRowVisitor(library));
  library.catalogue.importDigest6800 = digest;
  return true;
}

function invalidIndex(message: string): CodedError {
  return new CodedError("invalid_index", message);
}

/** The digest of an index file; nothing where there is none. */
async function indexDigest(file: string, message: string): Promise<string | undefined> {
  try {
    const hashed = await hashFile(file);
    if (!hashed || hashed.bytes > LARGEST_INDEX) throw invalidIndex(message);
    return hashed.sha256;
  } catch (error) {
    if (errorCode(error) === "ENOENT") return undefined;
    throw error;
  }
}

async function createRowVisitor(library: Library): Promise<(row: PreparedIndexRecord1990) => Promise<void>> {
  const { catalogue, device } = library;
  const rootOf = (role: MusicRootRole) => device.settings[`${role}Root`];
  const indexRoot = rootOf("indexed1990");
  const role =
    MUSIC_ROOT_ROLES.find((role) => {
      const root = rootOf(role);
      return root && indexRoot && keyPath(root) === keyPath(indexRoot);
    }) ?? "indexed1990";

  const fileKey = (root: string, relativePath: string, size: number) =>
    `${keyPath(joinPath(root, relativePath))}|${size}`;
  const recordsByFile = new Map<string, MusicRecord1500>();
  await visitInTurns(catalogue.locations.values(), sleepTurn, ({ location, record }) => {
    const root = location.rootId === "share1990" ? undefined : rootOf(location.rootId);
    if (root && location.size) recordsByFile.set(fileKey(root, location.relativePath, location.size), record);
  });

  function findRecord({ source, sourceFileId }: PreparedIndexRecord1990): MusicRecord1500 | undefined {
    const record = catalogue.findRecord(`idx1990-${sourceFileId}`);
    if (record || !indexRoot) return record;
    return recordsByFile.get(fileKey(indexRoot, source.relativePath, source.bytes));
  }

  return async (row) => {
    library.progress.done++;
    const genres = [row.genre ? library.records.genreForTag(row.genre) : "unknown"];
    const languages = canonicalLanguages1501([row.language?.code]);
    const index1990 = {
      status: row.metadataStatus,
      issue: row.metadataIssue ?? null,
      tagTitle3000: row.title || null,
      tagArtist3000: row.artist || null,
      sourceId: row.sourceFileId,
      languageSource: row.language?.source ?? null,
      provenance: row.provenance,
      release: row.release,
    };
    const record = findRecord(row);
    if (!record) {
      const { relativePath, bytes } = row.source;
      const audio = {
        format: formatOf(relativePath),
        durationSec: row.audio.durationSeconds,
        bitrate: row.audio.bitrateBps,
      };
      await catalogue.loadRecords([
        {
          id: `idx1990-${row.sourceFileId}`,
          title: row.title || basename(relativePath.replaceAll("\\", "/")),
          artist: row.artist,
          album: row.album,
          year: row.year,
          trackNumber: row.track,
          discNumber: row.disc,
          ...audio,
          genres,
          originalGenres: row.genre ? [row.genre] : [],
          languages,
          originalLanguages: row.language?.source === "Datei-Tag" ? languages : [],
          index1990,
          locations: [
            {
              id: `idxloc1990-${row.sourceFileId}`,
              rootId: role,
              relativePath,
              ...audio,
              size: bytes,
              source: "prepared-index1990",
              available: null,
            },
          ],
        },
      ]);
      return;
    }
    record.index1990 = index1990;
    record.album ||= row.album ?? "";
    record.year ||= row.year ?? null;
    const isUnknown = (values: readonly string[]) => values.every((value) => value === "unknown");
    if (!record.userGenres && isUnknown(record.genres)) record.genres = genres;
    if (!record.userLanguages && !record.languageAssignment && isUnknown(record.languages)) {
      record.languages = languages;
    }
  };
}
