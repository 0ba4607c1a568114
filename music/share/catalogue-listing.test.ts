import { expect, onTestFinished, test } from "vitest";
import { accountStrings } from "../../desktop/testing/account-strings";
import { testFolder } from "../../host/files/testing/test-folder";
import type { MusicLocation1500 } from "../../shared/music";
import type { Library } from "../library";
import { createFileRecords } from "../scan/file-records";
import { createMerging } from "../scan/merging";
import { testLibrary } from "../testing/library";
import { createCatalogueListing } from "./catalogue-listing";
import { createOwnerOneDrive1990 } from "./owner-onedrive";
import { type ShareServer, startShareServer } from "./testing/share-server";

async function sharedLibrary({ fetcher, link }: ShareServer) {
  const folder = testFolder();
  const ownedCloud1990 = createOwnerOneDrive1990({
    dataPath: folder,
    userDataPath: folder,
    safeStorage: accountStrings("Mira"),
    fetcher,
  });
  onTestFinished(ownedCloud1990.close);
  const library = testLibrary(
    { ownedCloud1990 },
    {
      sources: () => ({
        cloudEnabled3000: async () => ownedCloud1990.enabled,
        rootOf: () => undefined,
        isPermitted: () => true,
      }),
      records: createFileRecords,
      merging: createMerging,
    },
  );
  await ownedCloud1990.saveSettings(link);
  return { library, listing: createCatalogueListing(library) };
}

const shared = ({ catalogue }: Library) =>
  [...catalogue.locations.values()]
    .filter(({ location }) => location.rootId === "share1990")
    .map(({ location, record }) => [record.artist, record.title, location.available]);

test("the catalogue follows the shared folder, and keeps what it knows while that is out of reach", async () => {
  await using server = await startShareServer();
  server.files.set("Pop/Mira Tal - Wellen - Live.mp3", { bytes: Buffer.alloc(5) });
  server.files.set("Intro.flac", { bytes: Buffer.alloc(6) });
  const { library, listing } = await sharedLibrary(server);
  await listing.refreshCloud1990(true);
  expect(shared(library)).toEqual([
    ["", "Intro", true],
    ["Mira Tal", "Wellen - Live", true],
  ]);
  const { catalogue } = library;
  expect(catalogue.cloudReference3000).toMatchObject({ total: 2 });
  const { revision } = catalogue;
  expect(catalogue.persistedRevision).toBe(revision);
  await listing.refreshCloud1990(true);
  expect(catalogue.revision).toBe(revision);

  server.files.delete("Intro.flac");
  // Also whoever opens the link anew is refused.
  server.faults.push(...[403, 403].map((answer) => ({ part: "Render", answer })));
  await expect(listing.refreshCloud1990(true)).rejects.toMatchObject({ code: "onedrive_access" });
  expect(catalogue.cloudReference3000?.stale).toBe(true);
  expect(shared(library).map(([, , available]) => available)).toEqual([true, true]);

  // A source is switched while the folder is listed.
  server.faults.push({
    part: "Render",
    answer(response) {
      library.device.sourceRevision3000++;
      response.destroy();
    },
  });
  await listing.refreshCloud1990(true);
  expect(shared(library).map(([, , available]) => available)).toEqual([true, true]);
  await listing.refreshCloud1990(true);
  expect(shared(library).map(([, , available]) => available)).toEqual([false, true]);
  expect(catalogue.cloudReference3000?.stale).toBeUndefined();
});

test("a shared file and its one local copy become one recording, as long as nothing speaks against it", async () => {
  await using server = await startShareServer();
  const names = ["Wellen", "Anker", "Boje", "Sand"];
  for (const [index, name] of names.entries()) {
    server.files.set(`${name}.mp3`, { bytes: Buffer.alloc(index + 1) });
  }
  const { library, listing } = await sharedLibrary(server);
  const { catalogue, records } = library;
  const copy = (path: string, size: number, changes: Partial<MusicLocation1500> = {}) => {
    const { location, record } = records.addFile("primary", path);
    const metadata = { title: record.title, artist: "Mira Tal", album: "Flut", genres: [], languages: [] };
    Object.assign(location, { size, scanned: true, available: true, metadata, ...changes });
    record.favourite = true;
    return record;
  };
  const known = copy("wellen.MP3", 1, { sha256: "a".repeat(64) });
  copy("Anker.mp3", 9);
  copy("Boje.mp3", 3);
  const twin = records.addFile("fallback", "Boje.mp3");
  Object.assign(twin.location, catalogue.locations.get([...catalogue.locations.keys()][2] ?? "")?.location, {
    id: twin.location.id,
    rootId: "fallback",
  });
  copy("Sand.mp3", 4, { scanned: false });
  await listing.refreshCloud1990(true);

  const merged = catalogue.findRecord(known.id);
  expect(merged).toMatchObject({ artist: "Mira Tal", album: "Flut", favourite: true });
  expect(merged?.locations.map(({ rootId }) => rootId)).toEqual(["share1990", "primary"]);
  expect([...catalogue.records.values()].filter(({ locations }) => locations.length > 1)).toEqual([merged]);
  const [, local] = merged?.locations ?? [];
  expect(local && library.isMirrorAllowed(local)).toBe(true);
  // Another recording of the same size takes the copy's place.
  Object.assign(local ?? {}, { superseded: true });
  const other = copy("wellen.MP3", 1, { sha256: "b".repeat(64) });
  await listing.refreshCloud1990(true);
  expect(catalogue.findRecord(other.id)).toBe(other);
  server.files.set("Wellen.mp3", { bytes: Buffer.alloc(7) });
  await listing.refreshCloud1990(true);
  expect(local && library.isMirrorAllowed(local)).toBe(false);
  // Now the shared file has become that other recording, too.
  const exchanged = copy("wellen.MP3", 7, { sha256: "b".repeat(64) });
  await listing.refreshCloud1990(true);
  expect(catalogue.findRecord(exchanged.id)).toBe(exchanged);
  expect(exchanged.locations.map(({ rootId }) => rootId)).toEqual(["primary", "share1990"]);
  expect(merged?.locations).toEqual([local]);
});

test("a local copy plays again as soon as it has the new tags of its shared file", async () => {
  await using server = await startShareServer();
  server.files.set("Wellen.mp3", { bytes: Buffer.alloc(1) });
  const { library, listing } = await sharedLibrary(server);
  const { location } = library.records.addFile("primary", "Wellen.mp3");
  const metadata = { title: "Wellen", artist: "Mira Tal", album: "", genres: [], languages: [] };
  Object.assign(location, { size: 1, scanned: true, available: true, metadata });
  await listing.refreshCloud1990(true);
  for (const [sharedSize, size, isAllowed] of [
    [1, 1, true],
    [2, 1, false],
    [2, 2, true],
  ] as const) {
    server.files.set("Wellen.mp3", { bytes: Buffer.alloc(sharedSize) });
    location.size = size;
    await listing.refreshCloud1990(true);
    expect(library.isMirrorAllowed(location)).toBe(isAllowed);
  }
});

test("what is renamed, moved or exchanged in the shared folder stays what it was for its listener", async () => {
  await using server = await startShareServer();
  const { files } = server;
  const names = ["Pop/Anker.mp3", "Pop/Boje.mp3", "Sand.mp3", "Tang.mp3", "Wellen.mp3"];
  for (const [index, name] of names.entries()) files.set(name, { bytes: Buffer.alloc(index + 1) });
  const { library, listing } = await sharedLibrary(server);
  const { catalogue, records } = library;
  const { location, record: copy } = records.addFile("primary", "Pop/Anker.mp3");
  const metadata = { title: "Anker", artist: "Mira Tal", album: "", genres: [], languages: [] };
  Object.assign(location, { size: 1, scanned: true, available: true, metadata });
  await listing.refreshCloud1990(true);
  const ids = new Map([...catalogue.records.values()].map(({ id, title }) => [title, id]));
  expect([...ids.keys()].sort()).toEqual(["Anker", "Boje", "Sand", "Tang", "Wellen"]);
  /** The file of each of the five, by the name that it had. */
  const paths = () =>
    [...ids].map(([title, id]) => {
      const found = catalogue.findRecord(id)?.locations.find(({ rootId }) => rootId === "share1990");
      return [title, found?.available && found.relativePath];
    });
  const move = (changes: Record<string, string>) => {
    const moved = Object.entries(changes).map(([from, to]) => [to, files.get(from)] as const);
    for (const from of Object.keys(changes)) files.delete(from);
    for (const [to, content] of moved) if (content) files.set(to, content);
  };

  move({ "Pop/Anker.mp3": "Pop 2026/Anker.mp3", "Pop/Boje.mp3": "Pop 2026/Boje.mp3" });
  files.set("Pop 2026/Boje.mp3", { bytes: Buffer.alloc(70) });
  move({ "Sand.mp3": "Tang.mp3", "Tang.mp3": "Sand.mp3", "Wellen.mp3": "Mira Tal - Wellen.mp3" });
  files.set("Wellen.mp3", { bytes: Buffer.alloc(80) });
  // The sources are switched while the listing is taken in, which then stays half done.
  const { enrich6800 } = records;
  records.enrich6800 = () => {
    library.device.sourceRevision3000++;
    records.enrich6800 = enrich6800;
  };
  await listing.refreshCloud1990(true);
  await listing.refreshCloud1990(true);
  expect(Object.fromEntries(paths())).toEqual({
    Anker: "Pop 2026/Anker.mp3",
    Boje: "Pop 2026/Boje.mp3",
    Sand: "Tang.mp3",
    Tang: "Sand.mp3",
    Wellen: "Mira Tal - Wellen.mp3",
  });
  expect(catalogue.records.size).toBe(6);
  expect(catalogue.findRecord(ids.get("Wellen"))).toMatchObject({ artist: "Mira Tal", title: "Wellen" });
  expect(catalogue.findRecord(copy.id)).toBe(catalogue.findRecord(ids.get("Anker")));
  expect(library.isMirrorAllowed(location)).toBe(true);
});
