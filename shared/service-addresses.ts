/** Every outside service that the program asks, by address. Tests answer in its place through a factory's fetcher. */

/** How the program introduces itself to them. */
export const USER_AGENT = "VelquorKlangfach/1.0.1.0 Windows";

export const DISCOGS = {
  api: "https://api.discogs.com",
  web: "https://www.discogs.com",
  tokenSettings: "https://www.discogs.com/settings/developers",
  /** The last one stands only in older saved data. */
  imageHosts: ["i.discogs.com", "img.discogs.com", "api-img.discogs.com"],
} as const;
