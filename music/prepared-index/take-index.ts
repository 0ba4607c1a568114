/** Takes the prepared music index of the data folder into the catalogue, each file once. */
import { basename, join } from "node:path";
import { hashFile } from "../../host/files/hash-file";
import { dataNames } from "../../shared/data-names";
import { CodedError, errorCode } from "../../shared/errors";
import type { IndexEvidence, MusicRootRole } from "../../shared/music";
import type { PreparedIndexReader, PreparedIndexRecord1990 } from "../extensions";
import { formatOf } from "../formats";
import { canonicalLanguages1501 } from "../languages";
import type { CataloguedLocation, Library } from "../library";
import { absolute, joinPath, keyPath, pathKey } from "../paths";
import { placeOfIndex } from "../scan/known-files";
import { positive, sleepTurn, visitInTurns } from "../values";
import { LARGEST_INDEX } from "./index-file";

/** Installs an owner's index where there is none yet, and takes its folder when the index is the owner's. */
export async function installOwnerIndex(library: Library, reader: PreparedIndexReader): Promise<void> {
  const { device, options } = library;
  const { file, root, sha256 } = options.ownerIndex1990 ?? {};
  if (!file) return;
  const installed = await indexDigest(
    join(options.dataPath, dataNames.preparedIndex),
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
  const file = join(library.options.dataPath, dataNames.preparedIndex);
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

const titleOf = ({ source, title }: PreparedIndexRecord1990) =>
  title || basename(source.relativePath.replaceAll("\\", "/"));

function audioOf({ audio, source }: PreparedIndexRecord1990) {
  return {
    format: formatOf(source.relativePath) ?? "mp3",
    durationSec: positive(audio.durationSeconds),
    bitrate: positive(audio.bitrateBps),
  };
}

function evidenceOf(row: PreparedIndexRecord1990): IndexEvidence {
  return {
    status: row.metadataStatus,
    issue: row.metadataIssue ?? null,
    tagTitle3000: row.title || null,
    tagArtist3000: row.artist || null,
    sourceId: row.sourceFileId,
    languageSource: row.language?.source ?? null,
    provenance: row.provenance,
    release: row.release,
  };
}

/** An earlier index told of the file, which is another one by now, and nobody has read it. */
function renewFile({ location, record }: CataloguedLocation, row: PreparedIndexRecord1990): void {
  const audio = audioOf(row);
  Object.assign(location, audio, { size: positive(row.source.bytes) });
  if (record.locations.some(({ scanned }) => scanned)) return;
  Object.assign(record, audio, {
    title: titleOf(row),
    artist: row.artist ?? "",
    album: "",
    year: null,
    trackNumber: row.track,
    discNumber: row.disc,
  });
  if (!record.userGenres) record.genres = ["unknown"];
  if (!record.userLanguages && !record.languageAssignment) record.languages = ["unknown"];
}

async function createRowVisitor(library: Library): Promise<(row: PreparedIndexRecord1990) => Promise<void>> {
  const { catalogue, device } = library;
  const role = placeOfIndex(library);

  /** Equal for one file, also where a music folder lies within another one. */
  function fileKey(rootId: MusicRootRole, relativePath: string): string {
    const root = device.settings[`${rootId}Root`];
    return root ? keyPath(joinPath(root, relativePath)) : pathKey(rootId, relativePath);
  }
  const files = new Map<string, CataloguedLocation>();
  await visitInTurns(catalogue.locations.values(), sleepTurn, (entry) => {
    const { relativePath, rootId, superseded } = entry.location;
    if (rootId !== "share1990" && !superseded) files.set(fileKey(rootId, relativePath), entry);
  });

  return async (row) => {
    library.progress.done++;
    const { bytes, relativePath } = row.source;
    const known = files.get(fileKey("indexed1990", relativePath));
    const isChanged = known !== undefined && known.location.size !== positive(bytes);
    // The next scan reads the file itself.
    if (isChanged && known.location.scanned) return;
    if (isChanged) renewFile(known, row);

    const genres = [row.genre ? library.records.genreForTag(row.genre) : "unknown"];
    const languages = canonicalLanguages1501([row.language?.code]);
    const record = known?.record ?? catalogue.findRecord(`idx1990-${row.sourceFileId}`);
    if (!record) {
      const audio = audioOf(row);
      await catalogue.loadRecords([
        {
          id: `idx1990-${row.sourceFileId}`,
          title: titleOf(row),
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
          index1990: evidenceOf(row),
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
    record.index1990 = evidenceOf(row);
    record.album ||= row.album ?? "";
    record.year ||= row.year ?? null;
    const isUnknown = (values: readonly string[]) => values.every((value) => value === "unknown");
    if (!record.userGenres && isUnknown(record.genres)) record.genres = genres;
    if (!record.userLanguages && !record.languageAssignment && isUnknown(record.languages)) {
      record.languages = languages;
    }
  };
}
