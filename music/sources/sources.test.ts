/*
 * Drives the music sources through the requests a user would cause and checks the settings,
 * switches, availability and error codes that result. Tests that need a chosen folder begin with
 * `libraryOn`, whose `choose` plays the folder dialog; the others build a library directly. Many
 * tests follow a refused change with a look at the settings, because a change has to be taken as a
 * whole or not at all. Where files or stored settings matter, they lie in a test folder, with the
 * settings in a subfolder of it.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import { linuxTest } from "../../host/testing/linux-test";
import { dataNames } from "../../shared/data-names";
import type { MusicSettingsAnswer } from "../../shared/music";
import { readDevice } from "../device-file";
import type { Library, MusicLibraryOptions } from "../library";
import type { OwnedCloud } from "../share/contract";
import { sourceLibrary } from "./testing/test-library";

const deviceName = "music-device-1500.json";

/**
 * Takes a plain `object`, so that values the settings type would refuse, such as an array of
 * switches, still get as far as the request.
 */
function configure({ sources }: Library, settings: object): Promise<MusicSettingsAnswer> {
  return sources.actions.configure({ settings });
}

/** A library on one folder, with a user who can choose others. */
async function libraryOn(folder: string, options: Partial<MusicLibraryOptions> = {}) {
  // `pickFolder` reads this variable when it is called, not when the library is built. That is why
  // `choose` must set it before it calls `selectRoot`.
  let picked = folder;
  const library = sourceLibrary({ pickFolder: async () => picked, ...options });
  const choose = (path: string, fields = {}) => {
    picked = path;
    return library.sources.actions.selectRoot(fields);
  };
  // Has to come before the first choice: whether a folder is valid depends on the known drives and
  // accounts, and loading also clears the answers that `isValidRoot` remembers.
  await library.sources.loadDiscovery();
  await choose(folder);
  return { library, choose };
}

/**
 * Files one location under an id made from its place, so "primary" gives "primary-file", which
 * `isAvailable` looks up. It is marked as available, so that a later false comes from the source
 * and not from the record.
 */
async function addFile({ catalogue }: Library, rootId: string, fields: object = {}): Promise<void> {
  const location = { id: `${rootId}-file`, rootId, relativePath: "a.mp3", available: true, ...fields };
  await catalogue.loadRecords([{ id: rootId, locations: [location] }]);
}

/**
 * Asks for a new check at each call, so that it sees the folders and switches of this moment.
 * Without a matching location the answer is undefined, not false.
 */
function isAvailable(library: Library, rootId: string): boolean | undefined {
  const location = library.catalogue.locations.get(`${rootId}-file`)?.location;
  return location && library.sources.sourceAvailability()(location);
}

test("a source is switched by its place or its profile, and its running reads end with it", async () => {
  const { library } = await libraryOn("/music");
  const { sources } = library;
  const profileId = sources.roots()[0]?.profileId ?? "";
  // Not awaited yet: `readSource3000` registers the read and starts the work before it first
  // waits, so the read is listening when the switch changes. The work settles only through its
  // signal, and the reason it gets is the error that `requireEnabled3000` threw, hence
  // `source_disabled` below.
  const reading = sources.readSource3000("primary", { deadlineAt: 0 }, ({ signal }) => {
    return new Promise((_, reject) => signal?.addEventListener("abort", () => reject(signal.reason)));
  });
  const { settings } = await configure(library, { sourceEnabled3000: { primary: false } });
  expect(settings.sourceEnabled3000).toEqual({ primary: false, fallback: true });
  await expect(reading).rejects.toMatchObject({ code: "source_disabled" });
  expect(() => sources.requireEnabled3000("primary")).toThrow("Musikquelle ist ausgeschaltet.");

  // The first two entries would be real changes, primary on and fallback off. The share isn't
  // among the listed sources, so the whole request is refused and neither of them takes effect.
  const mixed = { [profileId]: true, fallback: false, share1990: true };
  await expect(configure(library, { sourceEnabled3000: mixed })).rejects.toMatchObject({
    code: "invalid_source_switch",
  });
  expect(sources.sourceEnabled3000()).toEqual({ primary: false, fallback: true });
  await configure(library, { sourceEnabled3000: { [profileId]: true } });
  expect(sources.sourceEnabled3000()).toEqual({ primary: true, fallback: true });
});

test("only chosen folders become sources, each with its own switch, and a restart knows them", async () => {
  const folder = testFolder({ "old/a.mp3": "", "new/a.mp3": "" });
  const options = { dataPath: folder, userDataPath: join(folder, "settings") };
  const { library, choose } = await libraryOn(join(folder, "old"), options);
  const next = join(folder, "new");
  // An empty string clears the fallback place. The old folder may be used a second time, as it has
  // been chosen before; it now lies in both primary and additional.
  await configure(library, { fallbackRoot: "", additionalRoot: join(folder, "old") });
  // A switch belongs to a place together with its folder, because both go into the profile id.
  // Switching off additional therefore leaves primary on, though both hold the same folder.
  await configure(library, { sourceEnabled3000: { additional: false } });
  await expect(configure(library, { primaryRoot: "" })).rejects.toMatchObject({
    message: "Invalid music folder",
  });
  await expect(configure(library, { additionalRoot: next })).rejects.toMatchObject({ code: "unapproved" });

  // With `defer` the folder is only reported as selected and the settings keep the old one. The
  // choice still counts: the `configure` call below passes with the path that was `unapproved`
  // just before.
  expect(await choose(next, { role: "additional", defer: true })).toMatchObject({
    settings: { additionalRoot: join(folder, "old") },
    selected: { role: "additional", path: next },
  });
  // Null for `primaryRoot` doesn't take primary out of the answer. Fallback is missing from it
  // because that place has no folder.
  expect(await library.sources.actions.checkRoots1950({ additionalRoot: next, primaryRoot: null })).toEqual({
    availability: { primary: true, additional: true },
  });
  const { settings } = await configure(library, { additionalRoot: next });
  // Additional is on again, since the new folder gives a new profile id for which no switch was
  // stored.
  expect(settings).toMatchObject({
    fallbackRoot: null,
    sourceEnabled3000: { primary: true, additional: true },
  });

  const again = sourceLibrary(options);
  await readDevice(again);
  // Each root carries its profile id, switch and approval, so this compares more than the paths.
  expect(again.sources.publicSettings().roots).toEqual(settings.roots);
});

test("files of an earlier folder don't count under a new one", async () => {
  const { library, choose } = await libraryOn("/music");
  await addFile(library, "primary");
  expect(isAvailable(library, "primary")).toBe(true);
  await choose("/other");
  expect(isAvailable(library, "primary")).toBe(false);
  // Going back makes the same record count again, without a new scan or a new entry in the
  // catalogue.
  await choose("/music");
  expect(isAvailable(library, "primary")).toBe(true);
});

test("a scan doesn't go on while its folder is being replaced", async () => {
  const controller = new AbortController();
  const aborted: boolean[] = [];
  const volumeReader = async () => {
    // Notes at each reading of the volumes whether the scan has been stopped by then. The first
    // entry comes from `libraryOn`, before there is a job; the second shows that the scan is
    // aborted before the new folder's volume is looked up.
    aborted.push(controller.signal.aborted);
    return [];
  };
  const { library, choose } = await libraryOn("/music", { volumeReader });
  library.job = { id: "scan", controller, preview100: false, ended: Promise.resolve() };
  await choose("/other");
  expect(aborted).toEqual([false, true]);
});

test.each([
  ["minimumBitrate", 100_000, "invalid_bitrate"],
  ["scanIntervalMinutes", 0, "invalid_interval"],
  ["scanIntervalMinutes", Number.NaN, "invalid_interval"],
  ["oldiesCutoffYear", 1899, "invalid_year"],
  ["oldiesCutoffYear", new Date().getFullYear() + 1, "invalid_year"],
  ["sourceMode6800", "travel", "invalid_source_switch"],
  ["sourceEnabled3000", [], "invalid_source_switch"],
])("the setting %s can't be %s, and then nothing changes", async (name, value, code) => {
  const library = sourceLibrary();
  const before = library.sources.publicSettings();
  // The two valid changes stand beside the bad one, so a request that applied its settings one by
  // one would be caught by the comparison below.
  const changes = { fallbackRoot: null, autoScan: false, [name]: value };
  await expect(configure(library, changes)).rejects.toMatchObject({ code });
  expect(library.sources.publicSettings()).toEqual(before);
});

test("the other settings are taken", async () => {
  const settings = {
    autoScan: false,
    minimumBitrate: 192_000,
    scanIntervalMinutes: 60,
    oldiesCutoffYear: 1990,
  };
  const library = sourceLibrary();
  expect(await configure(library, settings)).toMatchObject({ settings });
  // Zero isn't an invalid year but clears the cutoff, which is then null; the other settings stay.
  expect(await configure(library, { oldiesCutoffYear: 0 })).toMatchObject({
    settings: { ...settings, oldiesCutoffYear: null },
  });
});

linuxTest("what can't be stored is taken back whole", async () => {
  const folder = testFolder();
  const options = {
    dataPath: folder,
    userDataPath: join(folder, "settings"),
    windowsMusicPath1980: "/windows",
  };
  const { library, choose } = await libraryOn("/music", options);
  const { actions } = library.sources;
  await addFile(library, "primary");
  rmSync(join(folder, "settings", deviceName));
  // A folder in place of the settings file makes each attempt to write it fail with `EISDIR`.
  mkdirSync(join(folder, "settings", deviceName));
  const [offered] = library.sources.publicSettings().detectedSources1980;
  const state = () => {
    // `changedSources3000` raises the revision at each call, so a change that is taken back may
    // still have counted. Everything else must be equal.
    const { sourceRevision3000: _, ...settings } = library.sources.publicSettings();
    return settings;
  };
  const before = state();
  // Kept as functions, so that each change starts only after the one before it has failed and been
  // checked.
  for (const change of [
    () => configure(library, { fallbackRoot: null, sourceEnabled3000: { primary: false }, autoScan: false }),
    () => choose("/other"),
    () => actions.useWindowsMusic1980({}),
    () => actions.linkSources1980({ selections: [{ id: offered?.id, mode: "primary" }] }),
  ]) {
    await expect(change()).rejects.toMatchObject({ code: "EISDIR" });
    expect(state()).toEqual(before);
    // Availability isn't part of the compared settings, so it needs its own check.
    expect(isAvailable(library, "primary")).toBe(true);
  }
  expect(library.scan.startScan).not.toHaveBeenCalled();
});

test("detected sources fill free places, or none when one is missing", async () => {
  const { library } = await libraryOn("M:\\Musik");
  const { actions } = library.sources;
  const [oneDrive, network] = library.sources.publicSettings().detectedSources1980;
  const link = (...modes: [id: string | undefined, mode: string][]) =>
    actions.linkSources1980({ selections: modes.map(([id, mode]) => ({ id, mode })) });

  await configure(library, { fallbackRoot: null });
  // Primary is taken and fallback was just cleared, which leaves two places for three additions.
  const three = link([oneDrive?.id, "add"], [network?.id, "add"], [network?.id, "add"]);
  await expect(three).rejects.toMatchObject({ code: "source_slots_full" });
  await expect(link([oneDrive?.id, "add"], ["source1980-0", "add"])).rejects.toMatchObject({
    code: "invalid_source",
  });
  expect(library.device.settings).toMatchObject({ fallbackRoot: null, additionalRoot: null });
  // Skipping marks the offer as handled but links nothing, so no scan starts and the same source
  // can still be added below.
  expect(await link([oneDrive?.id, "skip"])).toMatchObject({ settings: { discoveredHandled1980: true } });
  expect(library.scan.startScan).not.toHaveBeenCalled();

  const { settings } = await link([oneDrive?.id, "add"], [network?.id, "add"]);
  // The places are filled in the order of the selections, fallback before additional. Linked
  // folders drop out of the detected ones, and both together cause a single scan.
  expect(settings).toMatchObject({
    primaryRoot: "M:\\Musik",
    fallbackRoot: "C:\\Users\\a\\OneDrive\\Klangfach",
    additionalRoot: "Z:\\",
    detectedSources1980: [],
  });
  expect(library.scan.startScan).toHaveBeenCalledTimes(1);
});

test("in OneDrive only the account's music folder can be a source", async () => {
  // Lies in OneDrive but isn't the folder Klangfach directly below the account's root, so both
  // ways of taking it must fail.
  const windowsMusicPath1980 = "C:\\Users\\a\\OneDrive\\Musik";
  const { library, choose } = await libraryOn("M:\\Musik", { windowsMusicPath1980 });
  const refusal = { code: "onedrive_wrong_folder" };
  await expect(library.sources.actions.useWindowsMusic1980({})).rejects.toMatchObject(refusal);
  await expect(choose(windowsMusicPath1980)).rejects.toMatchObject(refusal);
  expect(library.device.settings.primaryRoot).toBe("M:\\Musik");
});

test("folders are tested only when they were chosen, and one that is gone isn't there", async () => {
  const { library } = await libraryOn(join(testFolder(), "gone"));
  const { actions } = library.sources;
  await configure(library, { sourceEnabled3000: { fallback: false } });
  // The primary folder was never created, which gives false rather than an error. A place that is
  // switched off is still listed.
  expect(await actions.checkRoots1950({})).toEqual({ availability: { primary: false, fallback: false } });
  await expect(actions.checkRoots1950({ additionalRoot: "/etc" })).rejects.toMatchObject({
    code: "unapproved",
  });
});

test("an index is taken over with its folder, or not at all", async () => {
  const folder = testFolder({ [dataNames.preparedIndex]: "earlier", ".diz-index-import-old/half.gz": "" });
  let picked: { file: string; root?: string } | undefined;
  const library = sourceLibrary(
    { dataPath: folder, userDataPath: join(folder, "settings"), pickIndex1990: async () => picked },
    {
      stageImport6800: async (staging, file) => {
        // The two failures strike at different points: "damaged" fails while staging, whereas
        // "lost" reports success without leaving an index to take over.
        if (file === "damaged") throw new Error("Musikindex ist leer");
        if (file !== "lost") writeFileSync(join(staging, dataNames.preparedIndex), file);
        return { records: 3, issues: 1 };
      },
    },
  );
  const { importIndex1990 } = library.sources.actions;
  const installed = () => readFileSync(join(folder, dataNames.preparedIndex), "utf8");

  // Not awaited, so that the second request meets one still running. Nothing is picked yet, which
  // counts as cancelled.
  const first = importIndex1990({});
  await expect(importIndex1990({})).rejects.toMatchObject({ code: "busy" });
  expect(await first).toEqual({ cancelled: true });

  for (const file of ["damaged", "lost"]) {
    picked = { file, root: "M:\\Index" };
    await expect(importIndex1990({})).rejects.toThrow();
    expect([installed(), library.device.settings.indexed1990Root]).toEqual(["earlier", undefined]);
  }
  // The file is checked as well as the memory, because a root left in it would come back with the
  // next start.
  expect(readFileSync(join(folder, "settings", deviceName), "utf8")).not.toContain('"indexed1990Root"');

  picked = { file: "new", root: "M:\\Index" };
  expect(await importIndex1990({})).toEqual({ records: 3, issues: 1 });
  expect([installed(), library.device.settings.indexed1990Root]).toEqual(["new", "M:\\Index"]);
  // Covers the staging folders of these imports and also the leftover one that was there from the
  // beginning.
  expect(readdirSync(folder).filter((name) => name.startsWith(".diz-index"))).toEqual([]);
});

test("the shared folder is set up where it may be used", async () => {
  const saveSettings = vi.fn(async () => ({ editable: true, configured: true, restartRequired: false }));
  const share = {
    ready: Promise.resolve(),
    enabled: true,
    configured: true,
    verified: true,
    saveSettings,
    checkSettings: async () => ({
      editable: true,
      configured: false,
      restartRequired: false,
      verified: true,
    }),
  } as unknown as OwnedCloud;
  const refreshCloud1990 = vi.fn(async () => {});
  const library = sourceLibrary({ ownedCloud1990: share }, { refreshCloud1990 });
  // Saving the link counts as one change of the sources, hence revision 1. The share is on because
  // no switch was ever stored for it.
  expect(await library.sources.actions.privateSourceSave2001({ link: "link" })).toMatchObject({
    configured: true,
    settings: { sourceEnabled3000: { share1990: true }, sourceRevision3000: 1 },
  });
  expect(saveSettings).toHaveBeenCalledWith("link");
  expect(refreshCloud1990).toHaveBeenCalledWith(true);
  expect(await library.sources.cloudEnabled3000()).toBe(true);

  const without = sourceLibrary().sources;
  expect(await without.actions.privateSourceStatus2001({})).toEqual({
    editable: false,
    configured: false,
    restartRequired: false,
  });
  await expect(without.actions.privateSourceCheck3000({ link: "" })).rejects.toMatchObject({
    code: "source_forbidden",
  });
  expect(await without.cloudEnabled3000()).toBe(false);
});
