import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import type { MusicSourceId } from "../../shared/music";
import { HOME_FOLDERS } from "../device";
import type { Library } from "../library";
import { keyPath } from "../paths";
import type { OwnedCloud } from "../share/contract";
import { archived } from "./archived";
import { allowedInMode6800 } from "./home-layout";
import { sourceLibrary } from "./testing/test-library";
import type { WindowsVolume } from "./volumes";

const volume = "\\\\?\\volume{12345678-90ab-cdef-1234-567890abcdef}\\";

async function addFile({ catalogue }: Library, rootId: string, fields: object = {}): Promise<void> {
  const location = { id: `${rootId}-file`, rootId, relativePath: "a.mp3", available: true, ...fields };
  await catalogue.loadRecords([{ id: rootId, locations: [location] }]);
}

function availableFiles(library: Library): string[] {
  const isAvailable = library.sources.sourceAvailability();
  const found = [...library.catalogue.locations.values()].filter(({ location }) => isAvailable(location));
  return found.map(({ record }) => record.id);
}

test.each([
  ["Dubletten-Archiv/a.mp3", true],
  ["Pop\\dublettenarchiv\\a.mp3", true],
  ["Pop/Klangfach_Dubletten Archiv", true],
  ["Pop/KlangfachDublettenarchiv/a.mp3", false],
  ["Dubletten-Archiv 2/a.mp3", false],
  ["Dubletten/Archiv/a.mp3", false],
  ["Mein Dubletten-Archiv.mp3", false],
])("whether %s lies in an archive of duplicates: %s", (path, isArchived) => {
  expect(archived(path)).toBe(isArchived);
});

test("a file is there when it was found where its source lies now", async () => {
  const library = sourceLibrary();
  const { settings, approved } = library.device;
  Object.assign(settings, { primaryRoot: "/music", fallbackRoot: "/unapproved", additionalRoot: null });
  approved.add("/music");
  const files: Record<string, object> = {
    found: {},
    "found here": { checkedRoot: "/music" },
    "found elsewhere": { checkedRoot: "/old" },
    missing: { available: false },
    unknown: { available: null },
    replaced: { superseded: true },
    archived: { relativePath: "Dublettenarchiv/a.mp3" },
    unapproved: { rootId: "fallback" },
    "without folder": { rootId: "additional" },
    shared: { rootId: "share1990" },
  };
  for (const [id, fields] of Object.entries(files)) {
    const location = { id, rootId: "primary", relativePath: `${id}.mp3`, available: true, ...fields };
    await library.catalogue.loadRecords([{ id, locations: [location] }]);
  }
  expect(availableFiles(library)).toEqual(["found", "found here"]);
});

test("a recording can be heard from a file that is there, or from its complete copy", async () => {
  const library = sourceLibrary();
  library.device.settings.primaryRoot = "/music";
  library.device.approved.add("/music");
  const copied = ["offline", "quiet"];
  vi.spyOn(library.completeAudio, "available").mockImplementation(
    (id, locations) => copied.includes(id) && locations.length > 0,
  );
  const files: Record<string, object> = {
    there: { bitrate: 128_000 },
    offline: { available: false },
    gone: { available: false },
    quiet: { bitrate: 127_999 },
    "quiet but lossless": { relativePath: "a.flac", bitrate: 96_000 },
  };
  for (const [id, fields] of Object.entries(files)) {
    const location = { id, rootId: "primary", relativePath: "a.mp3", available: true, ...fields };
    await library.catalogue.loadRecords([{ id, locations: [location] }]);
  }
  const isAvailable = library.sources.sourceAvailability();
  const usable = [...library.catalogue.records.values()].filter((record) =>
    library.sources.usable(record, isAvailable),
  );
  expect(usable.map(({ id }) => id)).toEqual(["there", "offline", "quiet but lossless"]);
});

const away = { primary: false, fallback: false };
test.each<[MusicSourceId, Partial<Parameters<typeof allowedInMode6800>[0]>, boolean]>([
  ["primary", { root: "m:/klangfach/", mode: "home" }, true],
  ["primary", { root: "N:\\Klangfach", mode: "travel", nas: away }, false],
  ["share1990", { mode: "home", nas: away }, false],
  ["share1990", { mode: "travel" }, false],
  ["share1990", { mode: "travel", nas: { primary: false, fallback: true } }, false],
  ["share1990", { mode: "travel", nas: away }, true],
  ["additional", { root: "/x", mode: "travel", nas: away, sourceKind: "onedrive" }, true],
  ["additional", { root: "/x", mode: "travel", nas: away, sourceKind: "local" }, false],
  ["indexed1990", { root: "/x", mode: "travel", nas: away, sourceKind: "onedrive" }, false],
])("the home layout and %s with %j: %s", (role, state, isAllowed) => {
  expect(allowedInMode6800({ role, ...state })).toBe(isAllowed);
});

test("the share stands in for the network folders only while both are away", async () => {
  const share = { ready: Promise.resolve(), enabled: true, configured: true, verified: true };
  const refreshCloud1990 = vi.fn(async () => {});
  const library = sourceLibrary(
    { personalHome6800: true, ownedCloud1990: share as unknown as OwnedCloud },
    { refreshCloud1990 },
  );
  for (const source of ["primary", "fallback", "share1990"]) await addFile(library, source);
  let reachable: string[] = Object.values(HOME_FOLDERS);
  vi.spyOn(library, "deadline").mockImplementation(async (folder) => {
    if (!reachable.includes(folder)) throw new Error("Away");
    return { isDirectory: () => true } as never;
  });
  expect(availableFiles(library)).toEqual(["primary", "fallback"]);
  await library.sources.actions.configure({ settings: { sourceMode6800: "travel" } });
  expect(library.sources.publicSettings()).toMatchObject({ nas6800: { primary: true, fallback: true } });

  reachable = [HOME_FOLDERS.fallback];
  await library.sources.checkNas6800();
  expect(availableFiles(library)).toEqual(["primary", "fallback"]);
  await library.sources.checkNas6800(true);
  expect(availableFiles(library)).toEqual(["fallback"]);
  expect(refreshCloud1990).not.toHaveBeenCalledWith();
  reachable = [];
  await library.sources.checkNas6800(true);
  expect(availableFiles(library)).toEqual(["share1990"]);
  expect(refreshCloud1990).toHaveBeenCalled();

  const fixed = library.sources.actions.configure({ settings: { primaryRoot: "/music" } });
  await expect(fixed).rejects.toMatchObject({ code: "source_forbidden" });
});

test("a folder follows its volume to another letter, and is away while the volume is", async () => {
  let inventory: WindowsVolume[] | undefined = [{ drive: "E:", id: volume }];
  const folder = testFolder();
  const library = sourceLibrary({
    dataPath: folder,
    userDataPath: join(folder, "settings"),
    volumeReader: async () => {
      if (!inventory) throw new Error("Timeout");
      return inventory;
    },
    pickFolder: async () => "E:\\Musik",
  });
  const { catalogue, device, sources } = library;
  await sources.actions.selectRoot({});
  await addFile(library, "primary", { checkedRoot: keyPath("E:\\Musik") });
  expect(availableFiles(library)).toEqual(["primary"]);

  inventory = undefined;
  await sources.refreshVolumes(true);
  expect([availableFiles(library), sources.roots()[0]?.approved]).toEqual([[], false]);
  inventory = [{ drive: "E:", id: volume.replace("1234", "4321") }];
  await sources.refreshVolumes(true);
  expect(availableFiles(library)).toEqual([]);

  inventory = [...inventory, { drive: "F:", id: volume }];
  await sources.refreshVolumes();
  expect(availableFiles(library)).toEqual([]);
  const turn = (isOn: boolean) =>
    sources.actions.configure({ settings: { sourceEnabled3000: { primary: isOn } } });
  await turn(false);
  const { revision } = catalogue;
  await sources.refreshVolumes(true);
  expect(sources.isEnabled("primary")).toBe(false);
  await turn(true);
  expect(availableFiles(library)).toEqual(["primary"]);
  expect(device.settings.primaryRoot).toBe("F:\\Musik");
  expect(catalogue.revision).toBeGreaterThan(revision);
});

test("a folder stays while Windows doesn't answer, as long as its drive has the same volume", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const folder = testFolder();
  const serials: Record<string, number | undefined> = { "E:": 5, "F:": 6 };
  let inventory: WindowsVolume[] | undefined = [{ drive: "E:", id: volume }];
  const volumeReader = vi.fn(async () => {
    if (!inventory) throw new Error("Timeout");
    return inventory;
  });
  const library = sourceLibrary({
    dataPath: folder,
    userDataPath: join(folder, "settings"),
    volumeReader,
    volumeSerial: async (path) => serials[path.slice(0, 2)],
    pickFolder: async () => "E:\\Musik",
  });
  const { device, sources } = library;
  await sources.actions.selectRoot({});
  await sources.refreshVolumes(true);
  await addFile(library, "primary", { checkedRoot: keyPath("E:\\Musik") });

  // What is known needs no answer of Windows, also after a start.
  device.confirmedVolumes.clear();
  volumeReader.mockClear();
  inventory = undefined;
  await sources.refreshVolumes(true);
  expect(availableFiles(library)).toEqual(["primary"]);
  expect(volumeReader).not.toBeCalled();

  // Another disk has the letter, and Windows is asked until it says where the folder is.
  [serials["E:"], serials["F:"]] = [6, 5];
  await sources.refreshVolumes(true);
  expect(availableFiles(library)).toEqual([]);
  inventory = [{ drive: "F:", id: volume }];
  await vi.advanceTimersByTimeAsync(10_000);
  await vi.waitFor(() => expect(device.settings.primaryRoot).toBe("F:\\Musik"));
  expect(availableFiles(library)).toEqual(["primary"]);
});

test("searches hear of a switched source, but the catalogue file needn't be written for it", async () => {
  const { catalogue, sources } = sourceLibrary();
  const { revision } = catalogue;
  await sources.actions.configure({ settings: { sourceEnabled3000: { primary: false } } });
  expect(catalogue.revision).toBeGreaterThan(revision);
  expect(catalogue.persistedRevision).toBe(catalogue.revision);
});
