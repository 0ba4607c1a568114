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

/** How the cover search introduces itself, and whom the catalogues may write to. */
export const COVER_SEARCH_AGENT = "Velquor-Software-KF/1.2.0.3 (https://velquor.de)";

export const MUSICBRAINZ = "https://musicbrainz.org";
export const COVER_ART_ARCHIVE = "https://coverartarchive.org";
export const OPEN_LIBRARY = "https://openlibrary.org";
export const WIKIDATA = "https://www.wikidata.org";

/** Each language has an encyclopedia of its own. */
export function wikipedia(language: string): string {
  return `https://${language}.wikipedia.org`;
}

/** Where covers may be loaded from. The Internet Archive sends whoever asks it on to one of its many stores. */
const COVER_HOSTS: readonly (string | RegExp)[] = [
  ...DISCOGS.imageHosts,
  "upload.wikimedia.org",
  "thumb.wikimedia.org",
  "coverartarchive.org",
  "archive.org",
  "covers.openlibrary.org",
  /^(?:ia|dn)\d+(?:\.[a-z0-9-]+)?\.archive\.org$/,
];

export function isCoverHost(name: string): boolean {
  return COVER_HOSTS.some((host) => (typeof host === "string" ? host === name : host.test(name)));
}

/** The radio stations: the names that they go by, and their live streams as MP3. */
export const RADIO_STATIONS = {
  oldies: { name: "OLDIE ANTENNE", stream: "https://stream.oldie-antenne.de/oldie-antenne/stream/mp3" },
  charts: { name: "ANTENNE BAYERN Top 40", stream: "https://stream.antenne.de/top-40/stream/mp3" },
} as const;
export type RadioStation = keyof typeof RADIO_STATIONS;
export const radioStations = Object.keys(RADIO_STATIONS) as RadioStation[];

/** No link to a shared folder is longer. */
export const LONGEST_SHARE_LINK = 8192;

/** Where a folder that is shared by a link can be reached. Whoever redirects elsewhere isn't followed. */
export const ONEDRIVE = {
  shortLinks: "1drv.ms",
  web: "onedrive.live.com",
  /** Their subdomains hold the files of private and of work accounts. */
  files: "microsoftpersonalcontent.com",
  sharePoint: "sharepoint.com",
  signIn: ["login.live.com", "login.microsoftonline.com", "account.live.com"],
} as const;
