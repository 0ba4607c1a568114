/** The outside pictures that the page may show: covers, and nothing that a stranger's text could name. */
import { DISCOGS } from "./service-addresses";

/** The Internet Archive sends whoever asks for a cover on to one of its many stores. */
const MANY_STORES = "archive.org";
const HOSTS: readonly string[] = [
  ...DISCOGS.imageHosts,
  "coverartarchive.org",
  "covers.openlibrary.org",
  "upload.wikimedia.org",
  MANY_STORES,
];

/** In the form that a page's policy takes. */
export const PICTURE_SOURCES = [...HOSTS, `*.${MANY_STORES}`].map((host) => `https://${host}`);

/** Whether the page can show a picture: one of its own, or a cover from its own address. */
export function mayShowPicture(address: string): boolean {
  if (!/^https?:/i.test(address)) return address !== "";
  if (!URL.canParse(address)) return false;
  const { protocol, host } = new URL(address);
  return protocol === "https:" && (HOSTS.includes(host) || host.endsWith(`.${MANY_STORES}`));
}
