import { APP_ORIGIN } from "./bridge";
import { isSha256Hex } from "./checks";
import { DISCOGS } from "./service-addresses";

const IMAGE_HOSTS: readonly string[] = DISCOGS.imageHosts;

/** Whether a value is a cover address that may be loaded and stored. */
export function isDiscogsImage(value: unknown): value is string {
  if (typeof value !== "string" || value.length > 8192 || !URL.canParse(value)) return false;
  const url = new URL(value);
  const bare = url.username === "" && url.password === "" && url.port === "";
  return url.protocol === "https:" && IMAGE_HOSTS.includes(url.hostname) && bare;
}

const LOCAL_COVERS = `${APP_ORIGIN}/kf-cover/`;

/** Where the page finds the local copy of a cover; the key is the digest of the cover's own address. */
export function localCoverAddress(key: string): string {
  return LOCAL_COVERS + key;
}

/** Where the same cover is small enough for a row of a list, and shows in a third of the time. */
export const smallCoverAddress = (local: string): string => `${local}?small`;

/** Whether a value is the address of a local copy. */
export function isLocalCover(value: unknown): value is string {
  return (
    typeof value === "string" &&
    value.startsWith(LOCAL_COVERS) &&
    isSha256Hex(value.slice(LOCAL_COVERS.length))
  );
}

/** A release's page on Discogs, for the browser. */
export function releasePage(id: number): string {
  return `${DISCOGS.web}/release/${id}`;
}
