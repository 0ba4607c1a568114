/** Tries what the program needs of each service outside, with the program's own code. Nothing is kept. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import {
  type CoverResult,
  fieldOf,
  musicBrainzResults,
  openLibraryResults,
  wikipediaResults,
} from "../catalogue/covers/cover-results";
import { musicBrainzQuery } from "../catalogue/covers/search-covers";
import { createCoverRequest1200 } from "../catalogue/host/cover-search";
import { createDiscogs } from "../catalogue/host/discogs";
import { accountStrings } from "../desktop/testing/account-strings";
import { createRadio1980 } from "../extras/host/radio-relay";
import { decodeImage } from "../host/image/decode";
import { createOwnerOneDrive1990 } from "../music/share/owner-onedrive";
import { type DiscogsRelease, flattenTracklist, validateDiscogsRelease } from "../records/release";
import { waitWithin } from "../shared/async";
import { errorCode, errorMessage } from "../shared/errors";
import { isPlainRecord } from "../shared/json";
import type { MusicLocation1500 } from "../shared/music";
import { COVER_ART_ARCHIVE, RADIO_STATIONS, type RadioStation } from "../shared/service-addresses";
import { buildMetadata } from "./build-metadata";

export interface Outcome {
  readonly service: string;
  readonly result: "ok" | "FAILED" | "not tried";
  /** What came, why it doesn't do, or what it takes to be tried. */
  readonly words: string;
}

/** What only the person has who tries them. */
interface Secrets {
  readonly DISCOGS_USER?: string | undefined;
  readonly DISCOGS_TOKEN?: string | undefined;
  readonly ONEDRIVE_LINK?: string | undefined;
}

/** Says in a few words what came. */
type Trial = (folder: string) => Promise<string>;

const LONGEST_MS = 50_000;
/** Between two searches; Discogs wants the longer one from whoever has no token. */
const PAUSE_MS = 1200;
const ENOUGH_SOUND = 32 * 1024;

/** Tries all of them side by side, and hands over each outcome as it comes. */
export async function tryServices(secrets: Secrets, onOutcome: (outcome: Outcome) => void): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), "klangfach-services-"));
  const trials = Object.entries(listTrials(secrets)).map(async ([service, trial]) => {
    if (typeof trial === "string") return onOutcome({ service, result: "not tried", words: trial });
    const timeout = { milliseconds: LONGEST_MS, error: () => new Error("No answer in time") };
    const outcome = await waitWithin(() => trial(mkdtempSync(join(folder, "trial-"))), { timeout }).then(
      (words) => ({ result: "ok", words }) as const,
      (error) => ({ result: "FAILED", words: reasonOf(error) }) as const,
    );
    onOutcome({ service, ...outcome });
  });
  await Promise.all(trials);
  rmSync(folder, { recursive: true, force: true });
}

/** A text stands for what it takes to try that service. */
function listTrials({ DISCOGS_USER, DISCOGS_TOKEN, ONEDRIVE_LINK }: Secrets): Record<string, Trial | string> {
  // The build tells the program its server in the same way.
  process.env.KLANGFACH_UPDATE_ORIGIN ??= buildMetadata().updateOrigin;
  const hasServer = !process.env.KLANGFACH_UPDATE_ORIGIN.endsWith(".invalid");
  return {
    Discogs: tryDiscogs,
    "Discogs, own account":
      DISCOGS_USER && DISCOGS_TOKEN
        ? (folder) => tryDiscogsAccount(folder, DISCOGS_USER, DISCOGS_TOKEN)
        : "set DISCOGS_USER and DISCOGS_TOKEN",
    MusicBrainz: tryMusicBrainz,
    "Cover Art Archive": async () => {
      const release = "76df3287-6cda-33eb-8e9a-044b5e15ffdd";
      return loadPicture(createCoverRequest1200(), `${COVER_ART_ARCHIVE}/release/${release}/front-250`);
    },
    Wikipedia: tryWikipedia,
    Wikidata: tryWikidata,
    "Open Library": tryOpenLibrary,
    [RADIO_STATIONS.oldies.name]: () => tryStation("oldies"),
    [RADIO_STATIONS.charts.name]: () => tryStation("charts"),
    OneDrive: ONEDRIVE_LINK
      ? (folder) => trySharedFolder(folder, ONEDRIVE_LINK)
      : "set ONEDRIVE_LINK to the link of a shared folder",
    "Update server": hasServer ? tryUpdates : "package.json names no server yet",
  };
}

function openDiscogs(folder: string) {
  const refuse = () => Promise.reject(new Error("Nothing is kept"));
  const codec = { available: async () => false, encrypt: refuse, decrypt: refuse };
  const { request } = createDiscogs({ userDataPath: folder, codec, decodeImage });
  return <Answer>(op: string, fields: object = {}) => request({ op, ...fields }) as Promise<Answer>;
}

async function tryDiscogs(folder: string): Promise<string> {
  const release = await openDiscogs(folder)<DiscogsRelease>("release", { releaseId: 249504 });
  const faults = validateDiscogsRelease(release);
  if (faults.length > 0) throw new Error(faults.join(", "));
  return `${release.title}, ${flattenTracklist(release).length} tracks`;
}

async function tryDiscogsAccount(folder: string, username: string, token: string): Promise<string> {
  const ask = openDiscogs(folder);
  const countOf = ({ pagination }: { pagination: { items: number } }) => pagination.items;
  await ask("configure", { username, token });
  await pause(PAUSE_MS);
  const owned = countOf(await ask("collection", { page: 1 }));
  await pause(PAUSE_MS);
  const found = countOf(await ask("search", { query: "Kind of Blue", page: 1 }));
  await pause(PAUSE_MS);
  const { images } = await ask<DiscogsRelease>("release", { releaseId: 249504 });
  const url = images?.[0]?.uri;
  if (!url) throw new Error("A release has no picture");
  await ask("downloadCover", { url });
  return `${owned} releases in the collection, ${found} found, a cover loaded`;
}

type CoverSearch = ReturnType<typeof createCoverRequest1200>;

async function loadPicture(covers: CoverSearch, url: string): Promise<string> {
  const { data } = (await covers({ op: "image", url })) as { data: string };
  return `a picture loaded (${Math.round((data.length * 3) / 4096)} KB)`;
}

function someOf(results: CoverResult[]): [CoverResult, ...CoverResult[]] {
  const [first, ...others] = results;
  if (!first) throw new Error("Nothing was found");
  return [first, ...others];
}

/** The signs in this name mean something else there, and the artist has to count. */
async function tryMusicBrainz(): Promise<string> {
  const covers = createCoverRequest1200();
  const ask = async (query: string) => someOf(musicBrainzResults(await covers({ op: "musicbrainz", query })));
  const [{ artist, title }] = await ask(musicBrainzQuery("AC/DC Back in Black", ""));
  if (artist !== "AC/DC") throw new Error(`It found ${artist}, ${title}`);
  await pause(PAUSE_MS);
  const editions = await ask(musicBrainzQuery("", "720642442524"));
  return `${artist}, ${title}; by a barcode ${editions[0].title}`;
}

async function tryWikipedia(): Promise<string> {
  const covers = createCoverRequest1200();
  const answer = await covers({ op: "wikipedia", query: "Metropolis", language: "de" });
  const films = someOf(wikipediaResults(answer, "de"));
  const [{ image, title }] = someOf(films.filter((film) => film.image !== ""));
  return `${films.length} films, of ${title} ${await loadPicture(covers, image)}`;
}

async function tryWikidata(): Promise<string> {
  const answer = await createCoverRequest1200()({ op: "film", entityId: "Q151599", language: "de" });
  const cast = Object.keys((fieldOf(answer, "cast") ?? {}) as object).length;
  if (!isPlainRecord(fieldOf(answer, "film")) || cast === 0) throw new Error("A film has no cast");
  return `a film with ${cast} actors`;
}

async function tryOpenLibrary(): Promise<string> {
  const covers = createCoverRequest1200();
  const answer = await covers({ op: "openlibrary", query: "9780140328721" });
  const [{ image, title }] = someOf(openLibraryResults(answer));
  return `${title}, ${await loadPicture(covers, image)}`;
}

async function tryStation(station: RadioStation): Promise<string> {
  const radio = createRadio1980({ emit: () => {} });
  const { url } = radio.request({ action: "prepare", station }) as { url: string };
  const { body, ok } = await radio.handle(new Request(url));
  try {
    if (!ok || !body) throw new Error("It can't be reached, or sends no MP3");
    let length = 0;
    for await (const part of body as unknown as AsyncIterable<Uint8Array>) {
      length += part.length;
      if (length >= ENOUGH_SOUND) return "plays";
    }
    throw new Error("It fell silent");
  } finally {
    radio.stop();
  }
}

async function trySharedFolder(folder: string, link: string): Promise<string> {
  const safeStorage = accountStrings("somebody");
  const share = createOwnerOneDrive1990({ dataPath: folder, userDataPath: folder, safeStorage });
  try {
    await share.saveSettings(link);
    const files = await share.list(true);
    const [first] = files;
    if (!first) return "connected, without music";
    const { bytes: size, mtime: mtimeMs, relative: relativePath } = first;
    const location = { ...first, relativePath, size, mtimeMs } as unknown as MusicLocation1500;
    const { canTrash, file } = await share.trackFileInfo(location);
    const bitrate = await share.trackBitrate(file, relativePath);
    const { openStream1990 } = await share.source(location);
    let length = 0;
    for await (const part of (await openStream1990?.(AbortSignal.timeout(LONGEST_MS))) ?? [])
      length += part.length;
    if (length !== size) throw new Error(`A title has ${length} bytes, and not ${size}`);
    return `${files.length} titles, one loaded (${bitrate} bits a second, may ${canTrash ? "" : "not "}be deleted)`;
  } finally {
    share.close();
  }
}

async function tryUpdates(): Promise<string> {
  const { CATALOG_URL1200 } = await import("../install/updates/addresses");
  const { parseCatalogue, validateMetadata1200 } = await import("../install/updates/catalogue");
  const { download } = await import("../install/updates/download");
  const answer = await download({ url: CATALOG_URL1200, longestMs: LONGEST_MS });
  const { build, version } = validateMetadata1200(parseCatalogue(answer));
  return `offers ${version}, build ${build}`;
}

/** What the program says, and what lay behind it. */
function reasonOf(error: unknown): string {
  const texts: string[] = [];
  for (let cause = error; cause instanceof Error && texts.length < 5; cause = cause.cause) {
    texts.push([errorCode(cause), errorMessage(cause)].filter(Boolean).join(": "));
  }
  return [...new Set(texts)].join(" < ");
}
