/** The outside pictures that the page may show: covers, and nothing that a stranger's text could name. */
import { COVER_HOSTS } from "./service-addresses";

/** In the form that a page's policy takes, which knows no patterns but a star. */
export const PICTURE_SOURCES: readonly string[] = [
  ...COVER_HOSTS.filter((host) => typeof host === "string"),
  "*.archive.org",
].map((host) => `https://${host}`);

export function isCoverHost(name: string): boolean {
  return COVER_HOSTS.some((host) => (typeof host === "string" ? host === name : host.test(name)));
}

/** Whether the page can show a picture: one of its own, or a cover from its own address. */
export function mayShowPicture(address: string): boolean {
  if (!/^https?:/i.test(address)) return address !== "";
  if (!URL.canParse(address)) return false;
  const { protocol, host } = new URL(address);
  return protocol === "https:" && isCoverHost(host);
}
