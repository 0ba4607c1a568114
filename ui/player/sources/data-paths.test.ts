import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { MusicRoot3000, MusicSettings1500 } from "../../../shared/music";
import {
  failure,
  installMusicHost,
  type TestMusicHost,
  testSettings,
  testStatus,
} from "../testing/music-host";
import { createDataPaths, type DataPaths } from "./data-paths";

let host: TestMusicHost;
let paths: DataPaths;
let settings: MusicSettings1500;
const askedPaths: Record<string, unknown>[] = [];
const onMusicChanged = vi.fn();

const root = {
  id: "fallback",
  role: "fallback",
  path: "/old",
  kind: "local",
  enabled: true,
} as MusicRoot3000;

beforeEach(async () => {
  settings = testSettings({ fallbackRoot: "/old", additionalRoot: "/usb", roots: [root] });
  host = installMusicHost({
    status: () => testStatus({ settings }),
    configure: ({ settings: changes }) => {
      const { sourceEnabled3000, ...stored } = changes;
      settings = {
        ...settings,
        ...stored,
        roots: settings.roots.map((each) => ({
          ...each,
          enabled: sourceEnabled3000?.[each.id] ?? each.enabled,
        })),
      };
      return { settings };
    },
    selectRoot: ({ role = "primary" }) => ({ settings, selected: { role, path: "/new" } }),
    checkRoots1950: (fields) => ({ availability: { fallback: fields.fallbackRoot === "/new" } }),
  });
  Object.assign(window.KFNative ?? {}, {
    pathRequest1950(requestId: string, json: string) {
      const { action, ...fields } = JSON.parse(json);
      askedPaths.push({ action, ...fields });
      const folders = { dataPath: "/data", backup: "/documents", export: "/documents" };
      const result = { choose: { path: "/copies" }, check: { availability: { backup: true } } }[
        action as string
      ];
      const detail = { requestId, success: true, result: result ?? { ...folders, ...fields } };
      queueMicrotask(() => window.dispatchEvent(new CustomEvent("kf-paths1950-result", { detail })));
    },
  });
  paths = createDataPaths(onMusicChanged);
  await paths.load();
});

afterEach(() => {
  delete window.KFNative;
  askedPaths.length = 0;
  vi.resetAllMocks();
});

const asked = (action: string) => host.asked.filter((request) => request.action === action);

test("chosen folders are checked and count once they are saved, also without a main source", async () => {
  await paths.chooseMusic("fallback");
  await paths.chooseOutput("backup");
  // Another source was set up meanwhile.
  await paths.shareChanged();
  onMusicChanged.mockClear();
  paths.deselectAdditional();
  await paths.check();
  expect(paths.state.get()).toMatchObject({
    availability: { backup: true, fallback: true },
    unsaved: true,
  });
  expect(asked("configure")).toEqual([]);

  await paths.save();
  expect(askedPaths.at(-1)).toEqual({ action: "save", backup: "/copies", export: "/documents" });
  expect(asked("configure").map(({ fields }) => fields.settings)).toEqual([
    { fallbackRoot: "/new", additionalRoot: null },
  ]);
  expect(paths.state.get()).toMatchObject({ saved: true, unsaved: false, busy: false });
  expect(onMusicChanged).toHaveBeenCalledOnce();
  await paths.save();
  expect(asked("scan")).toHaveLength(1);
});

test("a switch works at once and keeps folders that are not saved", async () => {
  await paths.chooseMusic("fallback");
  await paths.switchSource("fallback", false);
  expect(paths.state.get().settings).toMatchObject({ fallbackRoot: "/new", roots: [{ enabled: false }] });
});

test("one operation runs at a time, and a failed one leaves everything as it was", async () => {
  const before = paths.state.get();
  host.answers.configure = () => {
    throw failure("unapproved");
  };
  await Promise.all([paths.setMode("travel"), paths.chooseMusic("fallback")]);
  expect(paths.state.get()).toEqual({ ...before, failure: "requestError" });
  host.answers.selectRoot = () => {
    throw failure("onedrive_wrong_folder");
  };
  await paths.chooseMusic("fallback");
  expect(paths.state.get()).toEqual({ ...before, failure: "wrongOneDriveFolder" });
});
