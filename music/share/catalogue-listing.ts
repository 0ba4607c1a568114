/** Takes the listing of the shared folder into the catalogue, and joins its files with their local copies. */
import type { MusicLocation1500, MusicRecord1500 } from "../../shared/music";
import type { Extensions } from "../extensions";
import { formatOf } from "../formats";
import type { CataloguedLocation, Library } from "../library";
import { keyPath } from "../paths";
import { fileTitle, unreadRecord } from "../scan/file-records";
import { remember, sleepTurn, visitInTurns } from "../values";
import type { SharedFile } from "./contract";
import { followCopies } from "./exchanged-files";
import { type MirrorMatch, type MirrorPlanOptions, planCloudMirrorsAsync3000 } from "./mirror-plan";

type CatalogueListing = Pick<
  Extensions,
  "refreshCloud1990" | "cancelCloud" | "cloudListed" | "isListingCloud" | "mergeCloudMirrors3000"
>;

const SOURCE = "share1990";
const MERGES_PER_TURN = 64;

type FindKnown = (file: SharedFile) => CataloguedLocation | undefined;

/** The listing is no longer wanted; whoever waits for it needn't know. */
const STOPPED = Symbol("stopped");

export function createCatalogueListing(library: Library): CatalogueListing {
  const { catalogue, device, options } = library;
  const { ownedCloud1990: share } = options;
  let running: { readonly controller: AbortController; readonly ended: Promise<void> } | undefined;

  /** Fails as soon as the library closes, the work is aborted or the sources change. */
  function guard(signal?: AbortSignal): () => void {
    const sourceRevision = device.sourceRevision3000;
    return () => {
      if (library.closed || signal?.aborted || device.sourceRevision3000 !== sourceRevision) throw STOPPED;
    };
  }

  const isHeldBack = () =>
    library.closed || library.review.pendingReview() !== undefined || library.extensions.isTrashing;

  function addFile(file: SharedFile, pendingReferenceAt3000: number): void {
    const { bytes, cloudSource1990, id, itemId, mtime, relative } = file;
    const { artist, title } = namesIn(relative);
    const recordId = `od1990-${id}`;
    const isTaken = catalogue.records.has(recordId) || catalogue.aliases.has(recordId);
    const record = unreadRecord(
      isTaken ? catalogue.freshRecordId(`${SOURCE}|${id}`) : recordId,
      relative,
      title,
      artist,
    );
    // With all fields from the beginning, or the making of each object leaves twenty times its size behind.
    const location = catalogue.indexLocation(record, {
      id: `odloc1990-${id}`,
      rootId: SOURCE,
      role: SOURCE,
      relativePath: relative,
      format: record.format,
      size: bytes,
      mtimeMs: mtime,
      durationSec: null,
      bitrate: null,
      available: false,
      cloudSource1990,
      cloudItemId3100: itemId,
      pendingReferenceAt3000,
      referenceAt3000: undefined,
    });
    if (!location) return;
    catalogue.records.set(record.id, record);
    catalogue.unsaved.add(record.id);
    library.records.enrich6800(record, location);
  }

  /**
   * Gives the function that finds a listed file in the catalogue. The service's own id stays with a file that is renamed
   * or moved. Only where that id has gone from the folder, a file saved anew may have taken its path.
   */
  async function findKnownFiles(files: readonly SharedFile[], turn: () => Promise<void>): Promise<FindKnown> {
    const listed = new Set<string>();
    await visitInTurns(files, turn, ({ itemId }) => listed.add(itemId));
    const byItem = new Map<string, CataloguedLocation>();
    const byPath = new Map<string, CataloguedLocation>();
    await visitInTurns(catalogue.locations.values(), turn, (entry) => {
      const { cloudItemId3100: itemId, cloudSource1990, relativePath, rootId, superseded } = entry.location;
      if (rootId !== SOURCE || superseded) return;
      if (itemId && listed.has(itemId)) byItem.set(itemId, entry);
      else byPath.set(`${cloudSource1990 ?? ""}\0${relativePath}`, entry);
    });
    return ({ cloudSource1990, itemId, relative }) =>
      byItem.get(itemId) ?? byPath.get(`${cloudSource1990}\0${relative}`);
  }

  /** Tells whether the catalogue didn't know the file like this. */
  function takeFile(
    file: SharedFile,
    known: CataloguedLocation | undefined,
    pendingReferenceAt3000: number,
  ): boolean {
    if (!known) {
      addFile(file, pendingReferenceAt3000);
      return true;
    }
    const { location, record } = known;
    const { bytes: size, cloudSource1990, itemId: cloudItemId3100, relative: relativePath } = file;
    const mtimeMs = file.mtime || null;
    const isSame = location.size === size && location.mtimeMs === mtimeMs;
    const isKnown =
      isSame &&
      location.available === true &&
      location.cloudItemId3100 === cloudItemId3100 &&
      location.relativePath === relativePath;
    if (!isSame) forgetScan(record, location);
    if (!location.scanned) takeName(record, location, relativePath);
    const told = { cloudSource1990, cloudItemId3100, relativePath, size, mtimeMs, available: true };
    Object.assign(location, { pendingReferenceAt3000, ...told });
    library.records.enrich6800(record, location);
    return !isKnown;
  }

  /** A listing that tells nothing new leaves nothing to save. */
  async function takeListing(
    files: readonly SharedFile[],
    checkedAt: number,
    check: () => void,
  ): Promise<void> {
    const turn = async () => {
      await sleepTurn();
      check();
    };
    let hasNews = false;
    const findKnown = await findKnownFiles(files, turn);
    try {
      await visitInTurns(files, turn, (file) => {
        hasNews = takeFile(file, findKnown(file), checkedAt) || hasNews;
      });
      check();
    } catch (error) {
      if (hasNews) catalogue.touchTogether();
      throw error;
    }
    await visitInTurns(catalogue.locations.values(), sleepTurn, ({ location }) => {
      if (location.rootId !== SOURCE) return;
      const isListed = location.pendingReferenceAt3000 === checkedAt;
      hasNews ||= location.available !== isListed;
      location.available = isListed;
      if (location.available) location.referenceAt3000 = checkedAt;
      // Dropping a field makes an object several times as large.
      location.pendingReferenceAt3000 = undefined;
    });
    const identity = share?.rootIdentity ?? "";
    const before = catalogue.cloudReference3000;
    catalogue.cloudReference3000 = { identity, total: files.length, checkedAt };
    if (hasNews || before?.identity !== identity || before.stale) catalogue.touchTogether();
  }

  async function refresh(force: boolean, { signal }: AbortController): Promise<void> {
    const check = guard(signal);
    try {
      const files = await share?.list(force, signal);
      check();
      if (!files || !library.sources.isPermitted(SOURCE)) return;
      await takeListing(files, Date.now(), check);
      await mergeCloudMirrors3000(signal);
      await catalogue.save();
      library.publish();
    } catch (error) {
      if (error === STOPPED) return;
      if (catalogue.cloudReference3000 && !signal.aborted) {
        catalogue.cloudReference3000.stale = true;
        catalogue.touch();
        library.publish();
      }
      throw error;
    }
  }

  async function refreshCloud1990(force = false): Promise<void> {
    if (!share || isHeldBack() || !(await library.sources.cloudEnabled3000()) || isHeldBack()) return;
    if (!running) {
      const controller = new AbortController();
      const ended = refresh(force, controller).finally(() => {
        running = undefined;
      });
      running = { controller, ended };
    }
    await running.ended;
  }

  function join({ cloud, source, tags, target }: MirrorMatch): void {
    const { id, mtimeMs, size } = cloud;
    for (const location of source.locations) {
      if (location.rootId !== SOURCE && !location.superseded) {
        location.mirrorCloud3000 = { id, size: size ?? 0, mtimeMs };
      }
    }
    const { identityKind = "path", verification = "onedrive-mirror-path-size-tags" } = target;
    library.merging.absorb(target, source, identityKind, verification);
    if (cloud.scanned) return;
    target.title = tags.title;
    target.artist = tags.artist;
    if (tags.album) target.album = tags.album;
  }

  /** Files of a folder that was exchanged since they were found are no evidence. */
  function evidence(check: () => void): MirrorPlanOptions {
    const { isPermitted, rootOf } = library.sources;
    const isUsed = remember((rootId) => isPermitted(rootId as MusicLocation1500["rootId"]));
    const keyOf = remember((role) => keyPath(rootOf(role as Parameters<typeof rootOf>[0]) ?? ""));
    return {
      allowed: ({ checkedRoot, rootId }) =>
        isUsed(rootId) && (rootId === SOURCE || !checkedRoot || checkedRoot === keyOf(rootId)),
      async checkpoint() {
        await sleepTurn();
        check();
      },
    };
  }

  async function mergeCloudMirrors3000(signal?: AbortSignal): Promise<number> {
    if (!catalogue.cloudReference3000 || !library.sources.isPermitted(SOURCE)) return 0;
    const check = guard(signal);
    const options = evidence(check);
    let merged = 0;
    try {
      await followCopies(library, options);
      let { revision } = catalogue;
      const matches = await planCloudMirrorsAsync3000(catalogue.records.values(), options);
      for (const match of matches) {
        if (merged % MERGES_PER_TURN === 0) {
          if (merged > 0) {
            catalogue.touchTogether();
            revision = catalogue.revision;
            await sleepTurn();
          }
          check();
          if (catalogue.revision !== revision) break;
        }
        const { source, target } = match;
        const isThere = [source, target].every((record) => catalogue.records.get(record.id) === record);
        if (!isThere) continue;
        join(match);
        merged++;
      }
    } catch (error) {
      if (error !== STOPPED) throw error;
    }
    if (merged > 0) {
      catalogue.canonicalPlaylists();
      catalogue.touchTogether();
    }
    return merged;
  }

  return {
    refreshCloud1990,
    mergeCloudMirrors3000,
    cancelCloud: () => running?.controller.abort(),
    cloudListed: async () => running?.ended,
    get isListingCloud() {
      return running !== undefined;
    },
  };
}

/** What a file's name tells of a song that nobody has read yet. */
function namesIn(relativePath: string): { artist: string; title: string } {
  const [first = "", ...others] = fileTitle(relativePath).split(" - ");
  return others.length > 0 ? { artist: first, title: others.join(" - ") } : { artist: "", title: first };
}

/** A song that goes by its file's name follows a new one. */
function takeName(record: MusicRecord1500, location: MusicLocation1500, relativePath: string): void {
  if (relativePath === location.relativePath) return;
  const before = namesIn(location.relativePath);
  if (record.title === before.title && record.artist === before.artist) {
    Object.assign(record, namesIn(relativePath));
  }
  location.format = formatOf(relativePath) ?? location.format;
}

/** The file isn't the one that was read. */
function forgetScan(record: MusicRecord1500, location: MusicLocation1500): void {
  location.scanned = false;
  for (const name of ["sha256", "audioHash", "soundHash", "acoustic", "metadata"] as const)
    delete location[name];
  record.identityKind = "path";
  delete record.verification;
}
