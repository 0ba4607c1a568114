/** Walks through the shared folder and all below it, page by page, and compares every count on the way. */
import { sha256Hex } from "../../host/files/sha256";
import { isWholeNumber } from "../../shared/checks";
import { isPlainRecord, objectOf } from "../../shared/json";
import { formatOf } from "../formats";
import { sleepTurn, visitInTurns } from "../values";
import type { SharedFile } from "./contract";
import { sourceError3000 } from "./errors";
import { FILE_ID, unwrapped } from "./fixed-root";
import { type ProvenFolder, parseListing } from "./proof";
import { approvedUrl, JSON_ANSWER, quoted, type ShareRequests, withQuery } from "./requests";

interface ListingOptions {
  readonly requests: ShareRequests;
  readonly folder: ProvenFolder;
  readonly namespace: string;
  readonly signal: AbortSignal;
  /** Fails when the listing is no longer wanted. */
  check(): void;
  onFound(files: number): void;
}

/** A folder that is yet to be listed, with the counts that its parent gave. */
interface Folder {
  readonly path: string;
  readonly files?: number | undefined;
  readonly folders?: number | undefined;
}

interface Counted {
  files: number;
  folders: number;
  readonly music: SharedFile[];
}

interface FileFields {
  readonly name: string;
  readonly id: unknown;
  readonly size: unknown;
  readonly time: unknown;
}

const MOST_FOLDERS = 25_000;
const MOST_FILES = 250_000;
const MOST_ADDRESSES = 1001;
const FILES_PER_PAGE = 5000;
const FIELDS = [
  "ID",
  "FSObjType",
  "FileRef",
  "FileLeafRef",
  "File_x0020_Size",
  "File_x0020_Type",
  "ItemChildCount",
  "FolderChildCount",
  "Modified",
  "UniqueId",
];
const VIEW = `<View><Query><OrderBy><FieldRef Name="ID" Ascending="TRUE"/></OrderBy></Query><ViewFields>${FIELDS.map(
  (name) => `<FieldRef Name="${name}"/>`,
).join("")}</ViewFields><RowLimit Paged="TRUE">500</RowLimit></View>`;

const unproven = () => sourceError3000("onedrive_listing");

export async function listFolders(options: ListingOptions): Promise<SharedFile[]> {
  const { check, folder: root, requests, namespace, onFound, signal } = options;
  const files = new Map<string, SharedFile>();
  const folders: Folder[] = [{ path: root.root }];
  const seen = new Set([root.root]);

  function addFolder(folder: Folder): void {
    // The root is none of its own subfolders.
    if (seen.has(folder.path) || seen.size > MOST_FOLDERS) throw unproven();
    seen.add(folder.path);
    folders.push(folder);
  }

  function musicFile(path: string, { id, name, size, time }: FileFields): SharedFile | undefined {
    // The ending is what follows the last point, also in a name that is nothing else.
    if (!formatOf(`a.${name.slice(name.lastIndexOf(".") + 1)}`)) return undefined;
    const itemId = String(id).replace(/[{}]/g, "").toLowerCase();
    const bytes = typeof size === "string" && /^\d+$/.test(size) ? Number(size) : size;
    if (!FILE_ID.test(itemId) || !isWholeNumber(bytes, 1)) throw unproven();
    const relative = `${path}/${name}`.slice(root.root.length + 1);
    const key = namespace === "" ? relative : `${namespace}\0${relative}`;
    return {
      id: sha256Hex(key).slice(0, 32),
      itemId,
      cloudSource1990: namespace,
      relative,
      bytes,
      mtime: Date.parse(String(time)) || 0,
    };
  }

  function takeRow(path: string, row: unknown, counted: Counted): void {
    if (!isPlainRecord(row)) throw unproven();
    const { FileLeafRef: name, FileRef, FSObjType, ItemChildCount, FolderChildCount } = row;
    if (!isName(name) || FileRef !== `${path}/${name}`) throw unproven();
    if (String(FSObjType) === "1") {
      counted.folders++;
      addFolder({ path: FileRef, files: countOf(ItemChildCount), folders: countOf(FolderChildCount) });
      return;
    }
    counted.files++;
    const time = row["Modified."] ?? row.Modified;
    const file = musicFile(path, { name, id: row.UniqueId, size: row.File_x0020_Size, time });
    if (file) counted.music.push(file);
  }

  async function countRows(path: string): Promise<Counted> {
    const counted: Counted = { files: 0, folders: 0, music: [] };
    const tokens = new Set<string>();
    const address = withQuery(`${root.web}/_api/web/GetList(@listUrl)/RenderListDataAsStream`, {
      "@listUrl": quoted(root.library),
      RootFolder: path,
    });
    const headers = { Accept: "application/json", "Content-Type": "application/json" };
    for (let token = ""; ; ) {
      check();
      const parameters = { RenderOptions: 2, ViewXml: VIEW, ...(token && { Paging: token }) };
      const body = JSON.stringify({ parameters });
      const text = await requests.requestText(address, { method: "POST", headers, body }, signal);
      const answer: unknown = JSON.parse(text);
      const page = isPlainRecord(answer) && isPlainRecord(answer.ListData) ? answer.ListData : answer;
      if (!isPlainRecord(page) || !Array.isArray(page.Row) || page.ErrorInfo || page.ErrorMessage) {
        throw unproven();
      }
      await visitInTurns(page.Row, sleepTurn, (row) => takeRow(path, row, counted));
      const next = String(page.NextHref ?? "").replaceAll("&amp;", "&");
      if (next === "") return counted;
      token = next.slice(1);
      if (!next.startsWith("?") || tokens.has(token) || page.Row.length === 0) throw unproven();
      tokens.add(token);
    }
  }

  /** Asks for a folder's files in another way, where its rows lack some that its parent counts. */
  async function countFiles(path: string, expected: number): Promise<SharedFile[]> {
    const music: SharedFile[] = [];
    const asked = new Set<string>();
    let count = 0;
    let address: URL | undefined = approvedUrl(
      withQuery(`${root.web}/_api/web/GetFolderByServerRelativePath(decodedUrl=@p)/Files`, {
        "@p": quoted(path),
        $select: "Name,Length,UniqueId,TimeLastModified",
        $top: String(Math.max(FILES_PER_PAGE, expected + 1)),
      }),
    );
    while (address) {
      check();
      const { href }: URL = address;
      const isKnown = href.startsWith(`${root.web}/_api/`) && !asked.has(href) && asked.size < MOST_ADDRESSES;
      if (!isKnown) throw unproven();
      asked.add(href);
      const text = await requests.requestText(href, { headers: JSON_ANSWER }, signal);
      const answer = parseListing(text);
      const outer = objectOf(answer);
      const inner = unwrapped(answer);
      const rows = outer.value ?? inner.results;
      if (!Array.isArray(rows)) throw unproven();
      for (const row of rows) {
        if (!isPlainRecord(row) || !isName(row.Name)) throw unproven();
        count++;
        const { Length: size, Name: name, TimeLastModified: time, UniqueId: id } = row;
        const file = musicFile(path, { name, id, size, time });
        if (file) music.push(file);
      }
      const next: unknown = outer["@odata.nextLink"] ?? outer["odata.nextLink"] ?? inner.__next;
      address = next ? approvedUrl(String(next), address) : undefined;
    }
    if (count !== expected) throw unproven();
    return music;
  }

  for (const folder of folders) {
    const { path } = folder;
    const counted = await countRows(path);
    if (path === root.root && counted.files + counted.folders !== root.itemCount) throw unproven();
    if (folder.folders !== undefined && counted.folders !== folder.folders) throw unproven();
    const isShort = folder.files !== undefined && counted.files !== folder.files;
    const music = isShort ? await countFiles(path, folder.files ?? 0) : counted.music;
    for (const file of music) {
      if (files.has(file.id) || files.size >= MOST_FILES) throw unproven();
      files.set(file.id, file);
    }
    onFound(files.size);
  }
  return [...files.values()];
}

function isName(value: unknown): value is string {
  return typeof value === "string" && !/^\.{0,2}$/.test(value) && !/[\\/\0-\x1f]/.test(value);
}

function countOf(value: unknown): number | undefined {
  return /^\d+$/.test(String(value)) ? Number(value) : undefined;
}
