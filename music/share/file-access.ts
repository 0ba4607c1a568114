/** Reads single files of the shared folder, and moves one to its recycle bin. */
import { readTrackBitrate3100 } from "../../audio/metadata";
import { readBody } from "../../host/http/read-body";
import { isWholeNumber } from "../../shared/checks";
import type { MusicLocation1500 } from "../../shared/music";
import type { Connection } from "./connection";
import type { FileRevision, OwnedCloud, SharedFileInfo } from "./contract";
import { preservedError, sourceError3000 } from "./errors";
import { FILE_ID, unwrapped } from "./fixed-root";
import type { Inventory } from "./inventory";
import type { ProvenFolder } from "./proof";
import {
  abortError,
  discard,
  type Exchange,
  type ExchangeOptions,
  JSON_ANSWER,
  quoted,
  readText,
  statusError,
  withQuery,
} from "./requests";

type FileAccess = Required<Pick<OwnedCloud, "source" | "trackFileInfo" | "trackBitrate" | "trashTrackFile">>;

const REVISION_MS = 8000;
const PERMISSION_MS = 6000;
const BITRATE_MS = 10_000;
const TRASH_MS = 12_000;
const DOWNLOAD_MS = 90_000;
const MOST_BITRATE_BYTES = 4 * 1024 * 1024;
/** The bit of a person's rights that stands for deleting. */
const MAY_DELETE = 8;
const SAME_TIME_MS = 1000;
const LONGEST_DIGEST = 4096;
const REVISION_FIELDS = "UniqueId,ServerRelativeUrl,Exists,Length,TimeLastModified,ETag";

const fileChanged = () => sourceError3000("onedrive_file_changed");

export function createFileAccess(connection: Connection, inventory: Inventory): FileAccess {
  const { requests } = connection;

  /** The file's path below the folder; fails for a file of another link's folder. */
  function filePath({ cloudSource1990 = "", relativePath }: MusicLocation1500): string {
    connection.requireNoSave();
    const parts = typeof relativePath === "string" ? relativePath.split(/[\\/]/) : [""];
    const isPlain = parts.every((part) => !/^\.{0,2}$/.test(part) && !/[\0-\x1f:]/.test(part));
    if (cloudSource1990 !== connection.settings?.namespace || !isPlain) {
      throw sourceError3000("onedrive_listing");
    }
    return parts.join("/");
  }

  async function askOnce<Value>(
    address: string,
    options: ExchangeOptions,
    signal: AbortSignal,
    read: (exchange: Exchange) => Promise<Value>,
  ): Promise<Value> {
    try {
      return await read(await requests.fetchAllowed(address, options, signal));
    } catch (error) {
      throw signal.aborted ? abortError(signal) : preservedError(error);
    }
  }

  async function fileRevision(location: MusicLocation1500, caller?: AbortSignal): Promise<FileRevision> {
    const path = filePath(location);
    return connection.inFolder((folder) => revisionIn(folder, path, location, caller), caller);
  }

  async function revisionIn(
    { root, web }: ProvenFolder,
    path: string,
    location: MusicLocation1500,
    caller?: AbortSignal,
  ): Promise<FileRevision> {
    const { revision } = connection;
    const endpoint = `${web}/_api/web/GetFileByServerRelativePath(decodedUrl=@file)`;
    const p = `${root}/${path}`;
    const address = withQuery(endpoint, { "@file": quoted(p), $select: REVISION_FIELDS });
    const signal = connection.signalFor(REVISION_MS, caller);
    return askOnce(address, { headers: JSON_ANSWER }, signal, async (exchange) => {
      const fields = unwrapped(JSON.parse(await readText(exchange)));
      const id = String(fields.UniqueId).replace(/[{}]/g, "").toLowerCase();
      const size = Number(fields.Length);
      const tag = fields.ETag ?? exchange.response.headers.get("ETag");
      const isSame =
        revision === connection.revision &&
        fields.Exists === true &&
        fields.ServerRelativeUrl === p &&
        FILE_ID.test(id) &&
        isWholeNumber(size, 1) &&
        size === location.size &&
        (!location.cloudItemId3100 || location.cloudItemId3100 === id) &&
        isSameTime(location.mtimeMs, fields.TimeLastModified);
      if (!isSame) throw fileChanged();
      const isTag = typeof tag === "string" && /^"[^"\r\n]{1,254}"$/.test(tag);
      return { endpoint, p, web, id, size, tag: isTag ? tag : "", revision };
    });
  }

  /** Nothing where the service doesn't tell. */
  async function mayTrash({ endpoint, p }: FileRevision, caller?: AbortSignal): Promise<boolean | undefined> {
    const address = withQuery(`${endpoint}/ListItemAllFields/EffectiveBasePermissions`, {
      "@file": quoted(p),
    });
    const signal = connection.signalFor(PERMISSION_MS, caller);
    try {
      const text = await askOnce(address, { headers: JSON_ANSWER }, signal, readText);
      const fields = unwrapped(JSON.parse(text));
      const { Low } = unwrapped({ d: fields.EffectiveBasePermissions ?? fields });
      return /^\d{1,12}$/.test(String(Low)) ? (BigInt(String(Low)) & BigInt(MAY_DELETE)) !== 0n : undefined;
    } catch (error) {
      if (caller?.aborted) throw error;
      const { code } = preservedError(error);
      return code === "onedrive_access" || code === "onedrive_auth_required" ? false : undefined;
    }
  }

  /** A part of the file as it was when its revision was read. */
  async function readRange(
    { endpoint, p, size, tag }: FileRevision,
    first: number,
    length: number,
    signal: AbortSignal,
  ): Promise<Buffer> {
    const last = first + length - 1;
    const headers = { Range: `bytes=${first}-${last}`, "If-Match": tag };
    const address = withQuery(`${endpoint}/$value`, { "@file": quoted(p) });
    return askOnce(address, { headers }, signal, async ({ response }) => {
      const isPart =
        response.status === 206 &&
        response.headers.get("Content-Range") === `bytes ${first}-${last}/${size}` &&
        response.headers.get("Content-Length") === String(length);
      if (!isPart) {
        discard(response);
        throw fileChanged();
      }
      const bytes = await readBody(response, { mostBytes: length, tooLarge: fileChanged });
      if (bytes.length !== length) throw fileChanged();
      return bytes;
    });
  }

  async function requestDigest(web: string, signal: AbortSignal): Promise<string> {
    const options = { method: "POST", headers: JSON_ANSWER } as const;
    const text = await askOnce(`${web}/_api/contextinfo`, options, signal, readText);
    const fields = unwrapped(JSON.parse(text));
    const { FormDigestValue: digest } = unwrapped({ d: fields.GetContextWebInformation ?? fields });
    const isDigest = typeof digest === "string" && digest !== "" && digest.length <= LONGEST_DIGEST;
    if (!isDigest || /[\r\n]/.test(digest)) throw sourceError3000("onedrive_file_readonly");
    return digest;
  }

  /**
   * Asks for the removal of exactly this state of the file. The service is expected to keep what is removed in the
   * folder's recycle bin.
   */
  async function removeFile({ endpoint, p, tag }: FileRevision, digest: string, signal: AbortSignal) {
    const headers = {
      ...JSON_ANSWER,
      "X-RequestDigest": digest,
      "X-HTTP-Method": "DELETE",
      "If-Match": tag,
    };
    const address = withQuery(endpoint, { "@file": quoted(p) });
    const response = await requests.send(address, { method: "POST", headers, body: "" }, signal);
    discard(response);
    const { status } = response;
    if ([401, 403, 405].includes(status)) throw sourceError3000("onedrive_file_readonly");
    if ([404, 409, 412].includes(status)) throw fileChanged();
    if (status !== 200 && status !== 204) throw statusError(status, "folder");
  }

  async function* download(path: string, size: number, begun: number, caller?: AbortSignal) {
    connection.checkRevision(begun, caller);
    const signal = connection.signalFor(DOWNLOAD_MS, caller);
    const headers = { Accept: "application/octet-stream" };
    try {
      const body = await connection.inFolder(({ root, web }) => {
        connection.checkRevision(begun, caller);
        const address = withQuery(`${web}/_layouts/15/download.aspx`, { SourceUrl: `${root}/${path}` });
        return requests.request(address, { headers }, signal, ({ response }) => {
          const length = response.headers.get("Content-Length");
          const isWhole = response.status === 200 && (length === null || Number(length) === size);
          if (isWhole && response.body) return response.body;
          discard(response);
          throw sourceError3000("onedrive_listing");
        });
      }, caller);
      yield* body as AsyncIterable<Uint8Array>;
    } catch (error) {
      const failure = signal.aborted ? abortError(signal) : preservedError(error);
      if (failure.code !== "source_cancelled" && begun === connection.revision) connection.forgetProof();
      throw failure;
    }
  }

  return {
    source(location) {
      const path = filePath(location);
      const { revision } = connection;
      const size = location.size ?? 0;
      return {
        path: `OneDrive/${path}`,
        stat: { size, mtimeMs: location.mtimeMs ?? 0 },
        openStream1990: (signal) => download(path, size, revision, signal),
      };
    },

    async trackFileInfo(location, signal): Promise<SharedFileInfo> {
      const file = await fileRevision(location, signal).catch((error) => {
        throw preservedError(error).code === "onedrive_folder_missing" ? fileChanged() : error;
      });
      return { file, canTrash: file.tag ? await mayTrash(file, signal) : undefined };
    },

    async trackBitrate(file, name, caller) {
      if (!file.tag) return null;
      const signal = connection.signalFor(BITRATE_MS, caller);
      let left = MOST_BITRATE_BYTES;
      const read = async (target: Uint8Array, offset: number, length: number, position: number) => {
        if (file.revision !== connection.revision || length > left) throw fileChanged();
        left -= length;
        const bytes = await readRange(file, position, length, signal);
        target.set(bytes, offset);
        return { bytesRead: bytes.length };
      };
      return (await readTrackBitrate3100(read, file.size, name, signal)) ?? null;
    },

    async trashTrackFile(location, seen, caller, confirm) {
      const file = await fileRevision(location, caller);
      const isSeen = file.id === seen.id && file.tag === seen.tag && file.revision === seen.revision;
      if (!isSeen || file.tag === "") throw fileChanged();
      if ((await mayTrash(file, caller)) === false) throw sourceError3000("onedrive_file_readonly");
      const signal = connection.signalFor(TRASH_MS, caller);
      const digest = await requestDigest(file.web, signal);
      confirm();
      if (file.revision !== connection.revision || signal.aborted) throw fileChanged();
      await removeFile(file, digest, signal);
      connection.forgetProof();
      await inventory.forget();
    },
  };
}

function isSameTime(known: number | null, told: unknown): boolean {
  return !known || Math.abs(Date.parse(String(told)) - known) <= SAME_TIME_MS;
}
