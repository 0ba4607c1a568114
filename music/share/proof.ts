/** Proves that a link leads to the one folder that may be used. */

import { ONEDRIVE } from "../../shared/service-addresses";
import { sourceError3000 } from "./errors";
import { type FolderProof, fixedRoot3000, folderMetadata3000 } from "./fixed-root";
import { validateShare } from "./link";
import { discard, JSON_ANSWER, quoted, type ShareRequests, withQuery } from "./requests";

interface FolderPlace {
  /** The folder's path on its server. */
  readonly root: string;
  /** The path of the library that it lies in. */
  readonly library: string;
  /** What the address of every request begins with. */
  readonly web: string;
}

export interface ProvenFolder extends FolderPlace, FolderProof {
  /** In milliseconds since 1970. */
  readonly checkedAt: number;
}

export async function readFolder(
  requests: ShareRequests,
  place: FolderPlace,
  signal: AbortSignal,
): Promise<ProvenFolder> {
  const address = withQuery(`${place.web}/_api/web/GetFolderByServerRelativePath(decodedUrl=@folder)`, {
    "@folder": quoted(place.root),
    $select: "Name,ServerRelativeUrl,UniqueId,Exists,ItemCount",
  });
  const text = await requests.requestText(address, { headers: JSON_ANSWER }, signal);
  const { library, root, web } = place;
  const proof = folderMetadata3000(parseListing(text), root);
  return { root, library, web, ...proof, checkedAt: Date.now() };
}

export function parseListing(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw sourceError3000("onedrive_listing");
  }
}

/** The folder behind a link; fails when it is another one than expected. */
export async function verifyLink(
  requests: ShareRequests,
  link: unknown,
  signal: AbortSignal,
  expectedIdentity?: string,
): Promise<ProvenFolder> {
  const place = await requests.request(validateShare(link), { phase: "link" }, signal, (exchange) => {
    discard(exchange.response);
    return placeOf(exchange.address);
  });
  const folder = await readFolder(requests, place, signal);
  if (expectedIdentity !== undefined && folder.identity !== expectedIdentity) {
    throw sourceError3000("onedrive_source_changed");
  }
  return folder;
}

/** The last redirect's address names the folder and its library. */
function placeOf({ hostname, origin, searchParams }: URL): FolderPlace {
  if (hostname !== ONEDRIVE.web) throw sourceError3000("onedrive_share_unsupported");
  if (["spopath", "id", "listurl"].some((name) => searchParams.getAll(name).length > 1)) {
    throw sourceError3000("onedrive_link_invalid");
  }
  const path = searchParams.get("spopath") || searchParams.get("id") || "";
  // The library may be named by its whole address, or not at all.
  const named = searchParams.get("listurl") || path.split("/").slice(0, 4).join("/");
  const library = URL.canParse(named) ? new URL(named).pathname : named;
  const root = fixedRoot3000(library, path);
  return { root, library, web: origin + library.slice(0, library.lastIndexOf("/")) };
}
