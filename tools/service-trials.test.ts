import type { ServerResponse } from "node:http";
import sharp from "sharp";
import { expect, onTestFinished, test, vi } from "vitest";
import { startServices } from "../e2e/outside-services";
import { CATALOG_URL1200 } from "../install/updates/addresses";
import { startShareServer } from "../music/share/testing/share-server";
import { RADIO_STATIONS } from "../shared/service-addresses";
import { type Outcome, tryServices } from "./service-trials";

/** The program learns its server only once, when it starts. */
const UPDATES = CATALOG_URL1200.slice("https://".length);

const sendOn = (Location: string) => (response: ServerResponse) =>
  void response.writeHead(302, { Location }).end();

/** What the services answer today, in their own forms, with other facts. */
async function recordedAnswers() {
  const picture = await sharp({ create: { width: 250, height: 250, channels: 3, background: "teal" } })
    .jpeg()
    .toBuffer();
  const station = (response: ServerResponse) => {
    response.writeHead(200, {
      "Content-Type": "audio/mpeg",
      "icy-name": "Radio",
      "Cache-Control": "no-cache",
    });
    response.write(Buffer.alloc(40_000, 0xff));
  };
  const streams = Object.values(RADIO_STATIONS).map(({ stream }) => [
    stream.slice("https://".length),
    station,
  ]);
  const releases = [
    {
      id: "0f4d12a5-0000-4000-8000-000000000001",
      score: 100,
      "status-id": "4e304316-386d-3409-af2e-78857eec5cfe",
      title: "Strom",
      status: "Official",
      "artist-credit": [{ name: "AC/DC", artist: { id: "0f4d12a5", name: "AC/DC", "sort-name": "AC/DC" } }],
      date: "1980-07-25",
      country: "DE",
      barcode: "720642442524",
      "label-info": [{ "catalog-number": "K 50735", label: { name: "Kanal" } }],
      media: [{ format: "CD", "disc-count": 1, "track-count": 10 }],
    },
  ];
  const person = (id: string) => ({
    rank: "normal",
    mainsnak: { datavalue: { value: { id }, type: "wikibase-entityid" } },
  });
  return {
    "api.discogs.com/releases/249504": {
      id: 249504,
      status: "Accepted",
      year: 1987,
      resource_url: "https://api.discogs.com/releases/249504",
      artists: [
        { name: "Trio Abendlicht", anv: "", join: "", role: "", tracks: "", id: 7, resource_url: "" },
      ],
      title: "Kreise",
      formats: [{ name: "Vinyl", qty: "1", text: "", descriptions: ['7"', "Single", "45 RPM"] }],
      identifiers: [{ type: "Barcode", value: "5 012394 144777", description: "Text" }],
      // Whoever brings no token gets no pictures.
      images: [{ type: "primary", uri: "", resource_url: "", uri150: "", width: 600, height: 600 }],
      tracklist: [
        { position: "A", type_: "track", title: "Regen", duration: "3:32" },
        { position: "", type_: "heading", title: "Seite B", duration: "" },
        { position: "B", type_: "track", title: "Fluss", duration: "" },
      ],
    },
    "musicbrainz.org/ws/2/release/": { created: "2026-11-20T10:00:00.000Z", count: 1, offset: 0, releases },
    "coverartarchive.org/release/76df3287-6cda-33eb-8e9a-044b5e15ffdd/front-250": sendOn(
      "https://archive.org/download/mbid-76df3287/mbid-76df3287-1_thumb250.jpg",
    ),
    "archive.org/download/mbid-76df3287/mbid-76df3287-1_thumb250.jpg": sendOn(
      "https://dn721601.ca.archive.org/0/items/mbid-76df3287/mbid-76df3287-1_thumb250.jpg",
    ),
    "dn721601.ca.archive.org/0/items/mbid-76df3287/mbid-76df3287-1_thumb250.jpg": picture,
    "de.wikipedia.org/w/api.php": {
      batchcomplete: "",
      continue: { gsroffset: 12, continue: "gsroffset||" },
      query: {
        pages: {
          12: { pageid: 12, ns: 0, title: "Die Stadt (Film)", index: 2, pageprops: { wikibase_item: "Q7" } },
          17: {
            pageid: 17,
            ns: 0,
            title: "Die Stadt",
            index: 1,
            thumbnail: {
              source:
                "https://thumb.wikimedia.org/wikipedia/commons/thumb/a/ab/Stadt.jpg/500px-Stadt.jpg?utm_source=de.wikipedia.org",
              width: 400,
              height: 300,
            },
          },
        },
      },
    },
    "thumb.wikimedia.org/wikipedia/commons/thumb/a/ab/Stadt.jpg/500px-Stadt.jpg": picture,
    "www.wikidata.org/w/api.php": {
      entities: {
        Q151599: { type: "item", id: "Q151599", claims: { P161: [person("Q1"), person("Q2")] } },
        Q1: { type: "item", id: "Q1", labels: { de: { language: "de", value: "Mira Tal" } } },
      },
      success: 1,
    },
    "openlibrary.org/api/books": {
      "ISBN:9780140328721": {
        url: "https://openlibrary.org/books/OL1M/Der_Fluss",
        key: "/books/OL1M",
        title: "Der Fluss",
        authors: [{ url: "https://openlibrary.org/authors/OL1A", name: "Mira Tal" }],
        publishers: [{ name: "Kanal" }],
        publish_date: "October 1, 1988",
        cover: { small: "", medium: "https://covers.openlibrary.org/b/id/8739161-M.jpg" },
      },
    },
    "covers.openlibrary.org/b/id/8739161-M.jpg": sendOn(
      "https://archive.org/download/m_covers_0008/0008739161-M.jpg",
    ),
    "archive.org/download/m_covers_0008/0008739161-M.jpg": picture,
    ...Object.fromEntries(streams),
    [UPDATES]: {
      schema: 1,
      files: [
        {
          id: "diz_program1501",
          available: true,
          product: "KF",
          build: "A2027010101",
          platform: "windows",
          edition: "demo",
          path: "v-software/updates/diz-program.zip",
          package_format: "DI-Z-PROGRAM-UPDATE-1501",
          metadata_status: "current",
          version_code: 71,
          bytes: 20_000,
          sha256: "a".repeat(64),
          version: "3.0.1",
        },
      ],
    },
  };
}

/** What becomes of each service: its result, or why it failed. */
async function outcomes(answers: Parameters<typeof startServices>[0]): Promise<Record<string, string>> {
  await using share = await startShareServer();
  share.files.set("Regen.mp3", { bytes: Buffer.alloc(3000, 1) });
  await using _services = await startServices(answers);
  const { fetch: reach } = globalThis;
  vi.stubGlobal("fetch", (address: string, options: RequestInit) => {
    const { host, pathname, search } = new URL(address);
    const isShare = /(?:^1drv\.ms|\.live\.com)$/.test(host);
    const server = isShare ? share.address : process.env.KLANGFACH_SERVICES;
    return reach(`${server}/${host}${pathname}${search}`, options);
  });
  const found: Outcome[] = [];
  await tryServices({ ONEDRIVE_LINK: share.link }, (outcome) => found.push(outcome));
  vi.unstubAllGlobals();
  return Object.fromEntries(
    found.map(({ result, service, words }) => [service, result === "FAILED" ? words : result]),
  );
}

test("services pass that answer as they do today, and each that changes something is named", async () => {
  vi.stubEnv("KLANGFACH_UPDATE_ORIGIN", "https://updates.example");
  onTestFinished(() => void vi.unstubAllEnvs());
  const answers = await recordedAnswers();
  const expected = {
    Discogs: "ok",
    "Discogs, own account": "not tried",
    MusicBrainz: "ok",
    "Cover Art Archive": "ok",
    Wikipedia: "ok",
    Wikidata: "ok",
    "Open Library": "ok",
    "OLDIE ANTENNE": "ok",
    "ANTENNE BAYERN Top 40": "ok",
    OneDrive: "ok",
    "Update server": "ok",
  };
  expect(await outcomes(answers)).toEqual(expected);

  const elsewhere = JSON.stringify(answers["de.wikipedia.org/w/api.php"]).replace("thumb.", "pictures.");
  const changed = {
    ...answers,
    "api.discogs.com/releases/249504": { id: 249504, title: "Kreise" },
    "musicbrainz.org/ws/2/release/": (response: ServerResponse) => void response.writeHead(503).end("{}"),
    "de.wikipedia.org/w/api.php": JSON.parse(elsewhere),
    "www.wikidata.org/w/api.php": { error: { code: "ratelimited" } },
    "openlibrary.org/api/books": {},
    [UPDATES]: { schema: 1, snapshot: true, files: [] },
    [RADIO_STATIONS.oldies.stream.slice("https://".length)]: (response: ServerResponse) =>
      void response.writeHead(200, { "Content-Type": "audio/aac" }).end("music"),
  };
  expect(await outcomes(changed)).toEqual({
    ...expected,
    Discogs: expect.stringContaining("Format"),
    MusicBrainz: "Bitte die nächste Coversuche etwas später starten.",
    Wikipedia: "Nothing was found",
    Wikidata: "A film has no cast",
    "Open Library": "Nothing was found",
    "Update server": "Keine aktuellen Update-Metadaten verfügbar",
    "OLDIE ANTENNE": "It can't be reached, or sends no MP3",
  });
});
