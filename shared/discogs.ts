/** The hosts of Discogs' image service; the last one stands only in older saved data. */
const IMAGE_HOSTS: readonly string[] = ["i.discogs.com", "img.discogs.com", "api-img.discogs.com"];

/** Whether a value is a cover address that may be loaded and stored. */
export function isDiscogsImage(value: unknown): value is string {
  if (typeof value !== "string" || value.length > 8192 || !URL.canParse(value)) return false;
  const url = new URL(value);
  const bare = url.username === "" && url.password === "" && url.port === "";
  return url.protocol === "https:" && IMAGE_HOSTS.includes(url.hostname) && bare;
}
