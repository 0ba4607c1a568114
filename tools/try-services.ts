/**
 * `npm run try-services`: asks the real services outside, and says what came. It needs a network, and for most of
 * Discogs a person's name and token in `DISCOGS_USER` and `DISCOGS_TOKEN`, for a shared folder its link in
 * `ONEDRIVE_LINK`. Nothing is kept.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { wikipediaResults } from "../catalogue/covers/cover-results";
import { createCoverRequest1200 } from "../catalogue/host/cover-search";
import { createDiscogs } from "../catalogue/host/discogs";
import { accountStrings } from "../desktop/testing/account-strings";
import { decodeImage } from "../host/image/decode";
import { createOwnerOneDrive1990 } from "../music/share/owner-onedrive";
import { errorCode, errorMessage } from "../shared/errors";
import type { MusicLocation1500 } from "../shared/music";
import { COVER_ART_ARCHIVE } from "../shared/service-addresses";
import {
  type DiscogsRelease,
  flattenTracklist,
  validateDiscogsRelease,
} from "../ui/collection/rules/release";

const { DISCOGS_USER: username, DISCOGS_TOKEN: token, ONEDRIVE_LINK: link } = process.env;
/** Discogs wants this much between two calls, and the others less. */
const PAUSE_MS = 2700;
const RELEASE = 249504;

interface Page {
  pagination: { items: number };
}

const folder = mkdtempSync(join(tmpdir(), "klangfach-services-"));
const secrets = {
  available: async () => false,
  encrypt: () => Promise.reject(new Error("Nothing is kept")),
  decrypt: () => Promise.reject(new Error("Nothing is kept")),
};
const discogs = createDiscogs({ userDataPath: folder, codec: secrets, decodeImage });
const covers = createCoverRequest1200();

const askDiscogs = <Answer>(op: string, fields: object = {}) =>
  discogs.request({ op, ...fields }) as Promise<Answer>;
const askCatalogue = (op: string, fields: object) => covers({ op, ...fields });

/** Each gives what it found, in a few words. */
const attempts: [service: string, ask: () => Promise<string>][] = [
  ["Discogs, a release", readRelease],
  ["MusicBrainz", async () => summaryOf(await askCatalogue("musicbrainz", { query: "Kind of Blue" }))],
  [
    "Cover Art Archive",
    async () => {
      const url = `${COVER_ART_ARCHIVE}/release/76df3287-6cda-33eb-8e9a-044b5e15ffdd/front-250`;
      return summaryOf(await askCatalogue("image", { url }));
    },
  ],
  [
    "Wikipedia",
    async () => {
      const answer = await askCatalogue("wikipedia", { query: "Metropolis", language: "de" });
      const url = wikipediaResults(answer, "de").find(({ image }) => image)?.image;
      if (!url) throw new Error("No film has a picture");
      return summaryOf(await askCatalogue("image", { url }));
    },
  ],
  ["Wikidata", async () => summaryOf(await askCatalogue("film", { entityId: "Q151599", language: "de" }))],
  ["Open Library", async () => summaryOf(await askCatalogue("openlibrary", { query: "9780140328721" }))],
];
if (username && token) {
  attempts.splice(
    0,
    0,
    [
      "Discogs, name and token",
      async () => (await askDiscogs<{ username: string }>("configure", { username, token })).username,
    ],
    ["Discogs, collection", async () => countOf(await askDiscogs<Page>("collection", { page: 1 }))],
    [
      "Discogs, search",
      async () => countOf(await askDiscogs<Page>("search", { query: "Kind of Blue", page: 1 })),
    ],
  );
}

if (link) attempts.push(["OneDrive, shared folder", readSharedFolder]);

async function readSharedFolder(): Promise<string> {
  const safeStorage = accountStrings("somebody");
  const share = createOwnerOneDrive1990({ dataPath: folder, userDataPath: folder, safeStorage });
  try {
    await share.saveSettings(link);
    const files = await share.list(true);
    const [first] = files;
    if (!first) return "no music";
    const { bytes: size, mtime: mtimeMs, relative: relativePath } = first;
    const location = { ...first, relativePath, size, mtimeMs } as unknown as MusicLocation1500;
    const { canTrash, file } = await share.trackFileInfo(location);
    const bitrate = await share.trackBitrate(file, relativePath);
    return `${files.length} titles, the first with ${bitrate} bits a second, may be deleted: ${canTrash}`;
  } finally {
    share.close();
  }
}

async function readRelease(): Promise<string> {
  const release = await askDiscogs<DiscogsRelease>("release", { releaseId: RELEASE });
  const faults = validateDiscogsRelease(release);
  if (faults.length > 0) throw new Error(faults.join(", "));
  const cover = release.images?.[0]?.uri;
  // Without a token a release comes without its pictures.
  if (cover) await askDiscogs("downloadCover", { url: cover });
  return `${release.title}, ${flattenTracklist(release).length} tracks, ${cover ? "with" : "without"} a cover`;
}

function countOf({ pagination }: Page): string {
  return `${pagination.items} releases`;
}

function summaryOf(answer: unknown): string {
  const text = JSON.stringify(answer);
  return `${text.length} characters, ${text.slice(0, 60)}…`;
}

if (!username || !token)
  console.log("Without DISCOGS_USER and DISCOGS_TOKEN, search and collection stay untried.");
for (const [service, ask] of attempts) {
  const failure = (error: unknown) => {
    process.exitCode = 1;
    return `FAILED: ${errorCode(error) ?? ""} ${errorMessage(error)}`;
  };
  console.log(`${service.padEnd(26)}${await ask().catch(failure)}`);
  await pause(PAUSE_MS);
}
discogs.close();
rmSync(folder, { recursive: true });
