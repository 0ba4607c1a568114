/**
 * Plays a person's shared folder on this computer, as particular as the service: it opens the link for browsers only,
 * and knows a guest by a cookie that ends. An address of the service arrives as a path that begins with its host.
 */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { setTimeout as pause } from "node:timers/promises";
import type { Fetcher } from "../../../host/http/read-body";

interface SharedContent {
  bytes: Uint8Array;
  /** In milliseconds since 1970. */
  mtime?: number;
  /** The service's own name for the file. It stays when the same content gets another path, or a path other content. */
  id?: string;
}

type Answer = (response: ServerResponse, request: IncomingMessage) => void;

export interface ShareServer extends AsyncDisposable {
  readonly link: string;
  readonly address: string;
  /** The files by their path below the folder; a test may change them at any time. */
  readonly files: Map<string, SharedContent>;
  /** Method and address of what was asked for, in its order. */
  readonly asked: string[];
  /** What the next requests get instead, one each: a status, or an answer of the test's own. */
  readonly faults: { part: string; answer: number | Answer }[];
  /** Where the link's last redirect leads. */
  landing: string;
  /** A day has gone by: whoever opened the link before is a stranger again. */
  forgetGuests(): void;
  folderId: string;
  /** Hides files from a folder's rows, as the service does now and then. */
  readonly hidden: Set<string>;
  fetcher: Fetcher;
}

interface ShareServerOptions {
  readonly rowsPerPage?: number;
  /** How long each answer is on its way. */
  readonly delayMs?: number;
  readonly bytesPerSecond?: number;
}

const ACCOUNT = "0123456789abcdef";
export const LIBRARY = `/personal/${ACCOUNT}/Documents`;
export const ROOT = `${LIBRARY}/Klangfach`;
const WEB = "onedrive.live.com";
const INVITATION = `${WEB}/:f:/g/personal/${ACCOUNT.toUpperCase()}/`;
const SIGN_IN = "https://login.live.com/login.srf";
const DAY_MS = 24 * 60 * 60 * 1000;
const SLICES_PER_SECOND = 50;

/** Asks the server at an address, which may run in another process, in place of the service. */
export function fetcherOf(address: string): Fetcher {
  return (target, options) => {
    const { host, pathname, search } = new URL(target);
    return fetch(`${address}/${host}${pathname}${search}`, options);
  };
}

export async function startShareServer({
  bytesPerSecond = Number.POSITIVE_INFINITY,
  delayMs = 0,
  rowsPerPage = 500,
}: ShareServerOptions = {}): Promise<ShareServer> {
  let folders: Map<string, Map<string, boolean>> | undefined;
  let ids = 0;
  let guests = 1;
  const cookieNow = () => `FedAuth=guest${guests}`;
  const files = new (class extends Map<string, SharedContent> {
    override set(path: string, content: SharedContent) {
      if (!this.has(path)) folders = undefined;
      content.id ??=
        this.get(path)?.id ?? `0a0b0c0d-0000-0000-0000-${(++ids).toString(16).padStart(12, "0")}`;
      return super.set(path, content);
    }
    override delete(path: string) {
      folders = undefined;
      return super.delete(path);
    }
  })();
  const hidden = new Set<string>();
  const asked: string[] = [];
  const faults: ShareServer["faults"] = [];

  function findFolders(): Map<string, Map<string, boolean>> {
    const found = new Map([[ROOT, new Map<string, boolean>()]]);
    for (const path of files.keys()) {
      const names = path.split("/");
      let folder = ROOT;
      for (const [index, name] of names.entries()) {
        const isFolder = index < names.length - 1;
        found.get(folder)?.set(name, isFolder);
        folder += `/${name}`;
        if (isFolder && !found.has(folder)) found.set(folder, new Map());
      }
    }
    return found;
  }

  /** The names that lie directly in a folder, each with whether it is one itself. */
  function childrenOf(folder: string): ReadonlyMap<string, boolean> {
    folders ??= findFolders();
    return folders.get(folder) ?? new Map();
  }

  function rowOf(folder: string, name: string, isFolder: boolean) {
    const path = `${folder}/${name}`;
    const common = { FileRef: path, FileLeafRef: name, FSObjType: isFolder ? "1" : "0" };
    if (isFolder) {
      const kinds = [...childrenOf(path).values()];
      const folders = kinds.filter(Boolean).length;
      return { ...common, FolderChildCount: `${folders}`, ItemChildCount: `${kinds.length - folders}` };
    }
    const relative = path.slice(ROOT.length + 1);
    const { bytes, id = "", mtime = 1_700_000_000_000 } = files.get(relative) ?? { bytes: Buffer.alloc(0) };
    return {
      ...common,
      File_x0020_Size: `${bytes.length}`,
      "Modified.": new Date(mtime).toISOString(),
      UniqueId: `{${id.toUpperCase()}}`,
    };
  }

  function rows(query: URLSearchParams, body: string) {
    const folder = query.get("RootFolder") ?? "";
    const first = Number(new URLSearchParams(JSON.parse(body).parameters.Paging).get("p_ID") ?? 0);
    const children = [...childrenOf(folder)].filter(([name]) => !hidden.has(name));
    const Row = children
      .slice(first, first + rowsPerPage)
      .map(([name, isFolder]) => rowOf(folder, name, isFolder));
    const next = first + rowsPerPage;
    const hasMore = next < children.length;
    return { ListData: { Row, ...(hasMore && { NextHref: `?Paged=TRUE&amp;p_ID=${next}` }) } };
  }

  function filesIn(folder: string) {
    const names = [...childrenOf(folder)].filter(([, isFolder]) => !isFolder).map(([name]) => name);
    return {
      value: names.map((name) => {
        const relative = `${folder}/${name}`.slice(ROOT.length + 1);
        const { bytes, id, mtime = 1_700_000_000_000 } = files.get(relative) as SharedContent;
        return {
          Name: name,
          Length: `${bytes.length}`,
          UniqueId: id,
          TimeLastModified: new Date(mtime).toISOString(),
        };
      }),
    };
  }

  const tagOf = ({ bytes, mtime = 0 }: SharedContent) => `"${bytes.length},${mtime}"`;

  async function sendBytes(response: ServerResponse, bytes: Uint8Array): Promise<void> {
    const slice = bytesPerSecond / SLICES_PER_SECOND;
    for (let sent = 0; sent < bytes.length && Number.isFinite(slice); sent += slice) {
      await pause(1000 / SLICES_PER_SECOND);
      response.write(bytes.subarray(sent, sent + slice));
    }
    response.end(Number.isFinite(slice) ? undefined : bytes);
  }

  function answerFile(
    path: string,
    address: string,
    request: IncomingMessage,
    response: ServerResponse,
  ): void {
    const { headers, method } = request;
    const content = files.get(path);
    if (!content) return void response.writeHead(404).end();
    const { bytes, mtime = 1_700_000_000_000 } = content;
    const tag = tagOf(content);
    if (headers["if-match"] && headers["if-match"] !== tag) return void response.writeHead(412).end();
    if (method === "POST") {
      const isAllowed = headers["x-http-method"] === "DELETE" && headers["x-requestdigest"] === "digest";
      if (isAllowed) files.delete(path);
      return void response.writeHead(isAllowed ? 200 : 403).end();
    }
    if (address.endsWith("/EffectiveBasePermissions"))
      return void response.end(JSON.stringify({ Low: "15" }));
    if (!address.endsWith("/$value")) {
      const fields = {
        UniqueId: content.id,
        ServerRelativeUrl: `${ROOT}/${path}`,
        Exists: true,
        Length: `${bytes.length}`,
        TimeLastModified: new Date(mtime).toISOString(),
        ETag: tag,
      };
      return void response.end(JSON.stringify(fields));
    }
    const [first = 0, last = 0] = (headers.range ?? "").slice("bytes=".length).split("-").map(Number);
    const part = bytes.subarray(first, last + 1);
    response.writeHead(206, {
      "Content-Range": `bytes ${first}-${last}/${bytes.length}`,
      "Content-Length": part.length,
    });
    response.end(part);
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { host, pathname, searchParams } = new URL(`https:/${request.url}`);
    const path = host + decodeURIComponent(pathname);
    asked.push(`${request.method} ${path}`);
    let body = "";
    for await (const part of request) body += part;
    if (delayMs > 0) await pause(delayMs);
    const fault = faults.findIndex(({ part }) => path.includes(part));
    const [found] = fault < 0 ? [] : faults.splice(fault, 1);
    if (typeof found?.answer === "number") return void response.writeHead(found.answer).end();
    if (found) return (found.answer as Answer)(response, request);

    const unquoted = (name: string) => (searchParams.get(name) ?? "").slice(1, -1).replaceAll("''", "'");
    const { accept = "", cookie, "user-agent": agent = "" } = request.headers;
    const isLink = path.startsWith("1drv.ms/");
    if (isLink || path.startsWith(INVITATION)) {
      if (!agent.startsWith("Mozilla/5.0 ")) return void response.end("<html>Please update your browser");
      if (isLink) {
        const Location = `https://${INVITATION}secret?migratedtospo=true&redeem=aHR0cHM6`;
        return void response.writeHead(301, { Location }).end();
      }
      const end = new Date(Date.now() + DAY_MS).toUTCString();
      const guest = `${cookieNow()}; expires=${end}; path=/; SameSite=None; secure; HttpOnly`;
      return void response.writeHead(302, { Location: server.landing, "Set-Cookie": guest }).end();
    }
    if (cookie !== cookieNow()) {
      // Pages send a stranger to the sign-in, everything else refuses.
      const isPage = path.endsWith(".aspx");
      return void response.writeHead(isPage ? 302 : 403, isPage ? { Location: SIGN_IN } : {}).end();
    }
    if (path === `${WEB}/`) return void response.end("<html>");
    if (path.includes("/_api/") && !path.endsWith("/$value") && !accept.startsWith("application/json")) {
      return void response.end('<?xml version="1.0" encoding="utf-8"?><feed/>');
    }
    if (path.includes("/RenderListDataAsStream")) {
      return void response.end(JSON.stringify(rows(searchParams, body)));
    }
    if (path.endsWith("/Files")) return void response.end(JSON.stringify(filesIn(unquoted("@p"))));
    if (path.includes("/GetFolderByServerRelativePath")) {
      const folder = {
        Name: "Klangfach",
        ServerRelativeUrl: ROOT,
        UniqueId: server.folderId,
        Exists: true,
        ItemCount: childrenOf(ROOT).size,
      };
      return void response.end(JSON.stringify(folder));
    }
    if (path.endsWith("/contextinfo"))
      return void response.end(JSON.stringify({ FormDigestValue: "digest" }));
    if (path.includes("/GetFileByServerRelativePath")) {
      return answerFile(unquoted("@file").slice(ROOT.length + 1), path, request, response);
    }
    const content = files.get((searchParams.get("SourceUrl") ?? "").slice(ROOT.length + 1));
    if (!path.endsWith("/download.aspx") || !content) return void response.writeHead(404).end();
    response.writeHead(200, { "Content-Length": content.bytes.length });
    await sendBytes(response, content.bytes);
  }

  const http = createServer((request, response) => {
    answer(request, response).catch((error) => response.destroy(error));
  });
  await new Promise<void>((resolve) => http.listen(0, "127.0.0.1", resolve));
  const address = `http://127.0.0.1:${(http.address() as AddressInfo).port}`;
  const server: ShareServer = {
    link: "https://1drv.ms/f/c/secret",
    address,
    files,
    asked,
    faults,
    hidden,
    landing: `https://${WEB}/?${new URLSearchParams({
      id: `${ACCOUNT.toUpperCase()}!s0a0b`,
      cid: ACCOUNT.toUpperCase(),
      spopath: ROOT,
      listurl: `https://${WEB}${LIBRARY}`,
      ithint: "folder",
    })}`,
    forgetGuests() {
      guests++;
    },
    folderId: "{0A0B0C0D-0000-0000-0000-000000000001}",
    fetcher: fetcherOf(address),
    async [Symbol.asyncDispose]() {
      http.closeAllConnections();
      await new Promise((resolve) => http.close(resolve));
    },
  };
  return server;
}
