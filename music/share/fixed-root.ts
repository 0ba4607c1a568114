/** Only one folder of a person's OneDrive is ever used, and it is known again by its own id. */
import { isWholeNumber } from "../../shared/checks";
import { isPlainRecord, objectOf } from "../../shared/json";
import { sourceError3000 } from "./errors";

const NAME = "Klangfach";
const LIBRARY = /^\/personal\/[0-9a-f]{16}\/Documents$/i;
export const FILE_ID = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;
const IDENTITY =
  /^\/personal\/[0-9a-f]{16}\/Documents\/Klangfach\n[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

export interface FolderProof {
  /** The folder's path and id. The same path with another id is another folder. */
  readonly identity: string;
  /** Files and folders that lie directly in it. */
  readonly itemCount: number;
}

export function isRootIdentity(value: unknown): value is string {
  return typeof value === "string" && IDENTITY.test(value);
}

export function fixedRoot3000(library: unknown, root: unknown): string {
  if (typeof library !== "string" || !LIBRARY.test(library)) {
    throw sourceError3000("onedrive_share_unsupported");
  }
  if (typeof root === "string" && root === `${library}/${NAME}`) return root;
  const isDeeper = typeof root === "string" && root.endsWith(`/${NAME}`);
  throw sourceError3000(isDeeper ? "onedrive_folder_not_root" : "onedrive_folder_required");
}

/** Some answers of the service hold their values in a member of their own. */
export function unwrapped(value: unknown): Readonly<Record<string, unknown>> {
  const inner = isPlainRecord(value) && isPlainRecord(value.d) ? value.d : value;
  return objectOf(inner);
}

export function folderMetadata3000(value: unknown, root: string): FolderProof {
  const { Exists, ItemCount, Name, ServerRelativeUrl, UniqueId } = unwrapped(value);
  if (typeof Exists !== "boolean") throw sourceError3000("onedrive_listing");
  if (!Exists) throw sourceError3000("onedrive_folder_missing");
  if (Name !== NAME || ServerRelativeUrl !== root) throw sourceError3000("onedrive_folder_required");
  const id = String(UniqueId).replace(/^\{/, "").replace(/\}$/, "").toLowerCase();
  if (!FILE_ID.test(id) || !isWholeNumber(ItemCount, 0)) throw sourceError3000("onedrive_listing");
  return { identity: `${root}\n${id}`, itemCount: ItemCount };
}
