/**
 * Tells a file's bitrate, and moves it to the recycle bin when the user confirmed just that. Nothing else here ever
 * moves or deletes a music file.
 */
import { randomUUID } from "node:crypto";
import { stat } from "node:fs/promises";
import { firstSignal, timeLimit } from "../shared/async";
import { CodedError } from "../shared/errors";
import type {
  MusicLocation1500,
  MusicRecord1500,
  MusicRoot3000,
  TrackFileInspection3100,
} from "../shared/music";
import { formatOf } from "./formats";
import { checkRequest1970, requestSignal1970 } from "./lanes";
import type { Library, MusicFields } from "./library";
import { libraryBusy } from "./scan/jobs";
import type { FileRevision, OwnedCloud } from "./share/contract";
import type { SafeFile } from "./sources/safe-file";
import { dropOldest, positive } from "./values";

/** What the user saw when the file was inspected; only exactly that file may be moved. */
interface Confirmation {
  readonly location: MusicLocation1500;
  readonly record: MusicRecord1500;
  readonly sourceRevision: number;
  /** A shared file's is what its service tells. */
  readonly snapshot: string | FileRevision;
  /** In milliseconds since 1970. */
  readonly expires: number;
}

interface ChosenFile {
  readonly record: MusicRecord1500;
  readonly location: MusicLocation1500;
  readonly root: MusicRoot3000;
  readonly sourceRevision: number;
  /** Fails when the request has ended, or the file or its source are no longer what they were. */
  checkCurrent(): void;
}

export interface TrackFiles3100 {
  readonly isTrashing: boolean;
  request(fields: MusicFields): Promise<TrackFileInspection3100 | { trashed: true }>;
}

const CONFIRMATION_MS = 120_000;
const MOST_CONFIRMATIONS = 100;
const BITRATE_MS = 9000;
const WRITE_BITS = 0o222n;

function fileChanged(): CodedError {
  return new CodedError("onedrive_file_changed", "Die ausgewählte Datei hat sich geändert.");
}

export function createTrackFiles(library: Library): TrackFiles3100 {
  const { catalogue, device, options } = library;
  const confirmations = new Map<string, Confirmation>();
  let isTrashing = false;

  function choose({ id, locationId }: MusicFields): ChosenFile {
    const { sources } = library;
    const record = catalogue.findRecord(id);
    const location = record?.locations.find((location) => location.id === locationId);
    const root = location && sources.roots().find(({ id }) => id === location.rootId);
    if (!record || !location || !root || location.superseded || !formatOf(location.relativePath)) {
      throw fileChanged();
    }
    const sourceRevision = device.sourceRevision3000;
    const { mtimeMs, relativePath, size } = location;
    const checkCurrent = () => {
      checkRequest1970();
      const isCurrent =
        sources.isPermitted(root.id) &&
        device.sourceRevision3000 === sourceRevision &&
        catalogue.locations.get(location.id)?.location === location &&
        !location.superseded &&
        location.relativePath === relativePath &&
        location.size === size &&
        location.mtimeMs === mtimeMs;
      if (!isCurrent) throw fileChanged();
    };
    sources.requireEnabled3000(root.id);
    return { record, location, root, sourceRevision, checkCurrent };
  }

  function isWritable({ approved, kind, path }: MusicRoot3000): boolean {
    return (
      Boolean(options.recycleOneDriveFile) &&
      kind === "onedrive" &&
      approved &&
      library.sources.isValidRoot(path)
    );
  }

  /** All that tells one state of a file from another; Windows numbers files beyond what a plain number holds. */
  async function snapshotOf({ path }: SafeFile, root: MusicRoot3000) {
    const status = await library.deadline(root.path, () => stat(path, { bigint: true }));
    const { ctimeMs, dev, ino, mode, mtimeMs, size } = status;
    return { text: JSON.stringify([path, ...[dev, ino, size, mtimeMs, ctimeMs, mode].map(String)]), mode };
  }

  async function readBitrate(file: SafeFile, root: MusicRoot3000): Promise<number | null> {
    try {
      const signal = firstSignal(requestSignal1970(), timeLimit(BITRATE_MS));
      const reading = () => options.metadataReader(file.path, { hash: false, ...(signal && { signal }) });
      return positive((await library.deadline(root.path, reading, BITRATE_MS)).bitrate);
    } catch {
      return null;
    }
  }

  function confirm(confirmation: Confirmation): string {
    const tag = randomUUID();
    confirmations.set(tag, confirmation);
    dropOldest(confirmations, MOST_CONFIRMATIONS);
    return tag;
  }

  async function openShare(): Promise<Required<OwnedCloud>> {
    const share = options.ownedCloud1990;
    if (!share?.trackFileInfo || !(await library.sources.cloudEnabled3000())) throw fileChanged();
    return share as Required<OwnedCloud>;
  }

  async function inspectShared(chosen: ChosenFile): Promise<TrackFileInspection3100> {
    const { location, record, sourceRevision } = chosen;
    const share = await openShare();
    const signal = requestSignal1970();
    const { canTrash: isAllowed, file } = await share.trackFileInfo(location, signal);
    const known = location.scanned ? positive(location.bitrate) : null;
    const readShared = () => share.trackBitrate(file, location.relativePath, signal).catch(() => null);
    const bitrate = known ?? (await readShared());
    chosen.checkCurrent();
    const canTrash = file.tag !== "" && isAllowed !== false;
    const expires = Date.now() + CONFIRMATION_MS;
    const tag = canTrash ? confirm({ location, record, sourceRevision, snapshot: file, expires }) : "";
    return { bitrate, fileId: location.id, tag, canTrash };
  }

  async function inspect(chosen: ChosenFile): Promise<TrackFileInspection3100> {
    const { location, record, root, sourceRevision } = chosen;
    if (root.virtual3000) return inspectShared(chosen);
    const file = await library.files.safeFile(root, location.relativePath);
    const isAsCatalogued = file.stat.size === location.size && file.stat.mtimeMs === location.mtimeMs;
    const known = isAsCatalogued && location.scanned ? positive(location.bitrate) : null;
    const { mode, text: snapshot } = await snapshotOf(file, root);
    const bitrate = known ?? (await readBitrate(file, root));
    const again = await library.files.safeFile(root, location.relativePath);
    if ((await snapshotOf(again, root)).text !== snapshot) throw fileChanged();
    chosen.checkCurrent();
    const canTrash = isWritable(root) && isAsCatalogued && (mode & WRITE_BITS) !== 0n;
    const expires = Date.now() + CONFIRMATION_MS;
    const tag = canTrash ? confirm({ location, record, sourceRevision, snapshot, expires }) : "";
    return { bitrate, fileId: location.id, tag, canTrash };
  }

  async function trash(chosen: ChosenFile, { fileId, tag }: MusicFields): Promise<void> {
    const { location, record, root, sourceRevision } = chosen;
    const confirmation = confirmations.get(String(tag));
    confirmations.delete(String(tag));
    const isConfirmed =
      confirmation !== undefined &&
      Date.now() < confirmation.expires &&
      confirmation.location === location &&
      confirmation.record === record &&
      confirmation.sourceRevision === sourceRevision &&
      fileId === location.id;
    if (!isConfirmed) throw fileChanged();
    if (typeof confirmation.snapshot !== "string") {
      const share = await openShare();
      chosen.checkCurrent();
      await share.trashTrackFile(location, confirmation.snapshot, requestSignal1970(), chosen.checkCurrent);
      await forget(location, { ...root, path: "" });
      return;
    }
    const recycle = options.recycleOneDriveFile;
    if (!recycle || !isWritable(root)) {
      const message = "Nur bestätigte OneDrive-Synchronisierungsordner sind beschreibbar.";
      throw new CodedError("onedrive_file_readonly", message);
    }
    const file = await library.files.safeFile(root, location.relativePath);
    if ((await snapshotOf(file, root)).text !== confirmation.snapshot) throw fileChanged();
    chosen.checkCurrent();
    await recycle(file.path);
    await forget(location, root);
  }

  /** The file is gone, so a catalogue that can't be saved now is written by its next save. */
  async function forget({ id, relativePath, rootId }: MusicLocation1500, { path }: MusicRoot3000) {
    const entry = { locationId: id, rootId, rootPath: path, relativePath };
    if ((await library.review.removeLocations100([entry])).count === 0) return;
    catalogue.touchTogether();
    await catalogue.save().catch(() => undefined);
    library.publish();
  }

  return {
    get isTrashing() {
      return isTrashing;
    },

    async request(fields) {
      if (fields.operation === "inspect") return inspect(choose(fields));
      if (fields.operation !== "trash" || fields.confirmed !== true) {
        throw new CodedError("invalid", "OneDrive-Löschbestätigung fehlt.");
      }
      const { extensions, job, review, sources } = library;
      const isBusy = isTrashing || job || extensions.isListingCloud || sources.isImportingIndex;
      if (isBusy || review.pendingReview()) throw libraryBusy();
      isTrashing = true;
      try {
        await trash(choose(fields), fields);
      } finally {
        isTrashing = false;
      }
      return { trashed: true };
    },
  };
}
