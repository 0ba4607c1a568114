import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { medium } from "../../../records/testing/media";
import type { MusicSettingsRecord } from "../../../shared/music";
import { waitUntil } from "../../../shared/testing/wait";
import { createTranslateText } from "../../../texts/translate";
import { RootContext } from "../../shell/root/context";
import type { Root as ShellRoot } from "../../shell/root/types";
import { MusicDialogs } from "../dialogs";
import { createMusicPage } from "../page/create-page";
import type { MusicPage } from "../page/state";
import { MusicPageContext } from "../screens/context";
import {
  failure,
  installMusicHost,
  type TestMusicHost,
  testSettings,
  testStatus,
} from "../testing/music-host";
import { makeTitles } from "../testing/test-page";
import type { PlayerFacade1500 } from "../use-music-player";
import { MusicManagement } from "./management";

let host: TestMusicHost;
let language: string;
let page: MusicPage;
let root: Root;
let stored: MusicSettingsRecord;
const invalidatePreparedSources = vi.fn();
const exportTextFile = vi.fn();

const status = () => testStatus({ settings: testSettings(stored) });
const field = (id: number) =>
  document.querySelector<HTMLElement>(`[data-field-id1988="${id}"]`) as HTMLElement;

beforeEach(async () => {
  language = "de";
  stored = testSettings();
  host = installMusicHost({
    status,
    configure({ settings }) {
      stored = { ...stored, ...settings };
      return { settings: testSettings(stored) };
    },
    selectRoot({ role }) {
      stored = { ...stored, [`${role}Root`]: "/music" };
      return { settings: testSettings(stored) };
    },
  });
  page = createMusicPage({
    player: { invalidatePreparedSources } as unknown as PlayerFacade1500,
    language: () => language,
    collection: () => [medium("book", { kind: "Buch", title: "Ufer" })],
  });
  page.state.set({ mode: "management", visible: true, status: status() });
  root = createRoot(document.body.appendChild(document.createElement("div")));
  flushSync(() =>
    root.render(
      <RootContext
        value={{ exportTextFile, translateText: createTranslateText(() => language) } as unknown as ShellRoot}
      >
        <MusicPageContext value={page}>
          <MusicManagement />
          <MusicDialogs />
        </MusicPageContext>
      </RootContext>,
    ),
  );
});

afterEach(() => {
  flushSync(() => root.unmount());
  host.remove();
  vi.resetAllMocks();
});

test("without a music folder the folders show by themselves, and the music of a chosen one is looked for", async () => {
  const waiting = { scanId: "earlier", phase: "review", total: 3, running: false } as const;
  host.answers.status = () => testStatus({ settings: testSettings(stored), reviewPending100: waiting });
  host.answers.discardScanFindings = () => ({ scanId: "earlier", discarded: 3 });
  await userEvent.click(field(3529));
  await waitUntil(() => document.querySelector(".folder-row .quiet")?.textContent === "/music");
  const chosen = host.asked.filter(({ action }) => action === "selectRoot");
  expect(chosen).toMatchObject([{ fields: { role: "primary" } }]);
  // What waited for confirmation lay in the earlier folder.
  await waitUntil(() => page.state.get().dialogs.scanReview);
  expect(host.asked.at(-1)).toMatchObject({ action: "discardScanFindings", fields: { scanId: "earlier" } });
});

test("what is typed for the scans outlasts every answer of the library until it is saved", async () => {
  await userEvent.fill(field(3533), "45");
  stored = { ...stored, autoScan: false };
  page.takeSettings(testSettings(stored));
  const { configure } = host.answers;
  host.answers.configure = () => {
    throw failure("io_timeout");
  };
  await userEvent.click(field(3536));
  await waitUntil(() => page.state.get().errorNotice);
  expect(field(3533)).toHaveProperty("value", "45");

  host.answers.configure = configure;
  await userEvent.click(field(3536));
  await waitUntil(() => page.state.get().successNotice);
  expect(stored).toMatchObject({ scanIntervalMinutes: 45, autoScan: false });
  expect(invalidatePreparedSources).toHaveBeenCalledOnce();
});

test("the catalogue is saved as a file, and a closed dialog is no failure", async () => {
  host.answers.export = () => ({ name: "catalogue.json", mime: "application/json", content: "{}" });
  exportTextFile.mockRejectedValueOnce(new Error("aborted"));
  await userEvent.click(field(3546));
  await waitUntil(() => exportTextFile.mock.calls.length === 1 && !page.state.get().busy);
  expect(page.state.get()).toMatchObject({ errorNotice: "", successNotice: "" });
  exportTextFile.mockRejectedValueOnce(new Error("Datei nicht gespeichert\nClose it."));
  await userEvent.click(field(3546));
  await waitUntil(() => page.state.get().errorNotice === "Datei nicht gespeichert\nClose it.");
  await userEvent.click(field(3546));
  await waitUntil(() => page.state.get().successNotice);
  expect(exportTextFile).toHaveBeenLastCalledWith("catalogue.json", "{}", "application/json");

  const summary = { groups: 2, candidateCopies: 3, logicalBytes: 1_200_000, backupLocations: 0 };
  host.answers.duplicateReport = () => ({
    name: "copies.csv",
    mime: "text/csv",
    content: "",
    summary: { ...summary, deleted: 0, proof: "" },
  });
  await userEvent.click(field(3547));
  await waitUntil(() => page.state.get().successNotice === "Datei erstellt · 3 überzählige Kopien · 1 MB");
});

test("a music index is taken over, and a wrong one is refused with its reason", async () => {
  host.answers.importIndex1990 = () => {
    throw Object.assign(new Error("Ungültige Daten in Musikindex-Zeile 12"), { code: "failed" });
  };
  const button = document.querySelector('[data-field-code="5.2.91"]') as HTMLElement;
  await userEvent.click(button);
  await waitUntil(() => page.state.get().errorNotice === "Ungültige Daten in Musikindex-Zeile 12.");
  host.answers.importIndex1990 = () => ({ records: 2500, issues: 0 });
  await userEvent.click(button);
  await waitUntil(() => page.state.get().dialogs.importedIndex === 2500);
  expect(page.state.get().errorNotice).toBe("");
});

test("a title gets its genre although the library has none yet", async () => {
  host.answers.genres = ({ genres = [] }) => ({
    genres: genres.map((genre) => ({ ...genre, tagAliases: [] })),
    enabledGenreIds: [],
  });
  page.state.set({ selection: new Set(["one"]) });
  flushSync(() => page.openDialog({ titleGenres: true }));
  await userEvent.click(field(3992));
  await waitUntil(() => field(3643));
  await userEvent.fill(field(3643), "Tango");
  await userEvent.keyboard("{Enter}");
  await userEvent.click(field(3646));
  await waitUntil(() => field(3494)?.textContent === "Tango");
});

test("a medium to link titles with says its kind in the chosen language", async () => {
  language = "en";
  page.openDialog({ links: ["t0"] });
  await waitUntil(() => field(3500)?.textContent?.includes("Books / comics"));
});

test("whoever brings excluded titles back one by one keeps the place in their list", async () => {
  let records = makeTitles(3);
  host.answers.query = () => ({ records, total: records.length });
  host.answers.update = ({ id }) => {
    const [record] = records.filter((title) => title.id === id);
    records = records.filter((title) => title !== record);
    return { record: { ...record, disliked: false } as (typeof records)[number] };
  };
  flushSync(() => page.openDialog({ excluded: true }));
  await waitUntil(() => field(3921));
  const focused = () => document.activeElement?.getAttribute("aria-label");
  await userEvent.click(field(3921));
  await waitUntil(() => focused() === "Abwahl aufheben · Titel 1");
  await userEvent.keyboard("{Enter}");
  await waitUntil(() => focused() === "Abwahl aufheben · Titel 2");
});

test("the bar promises no end while a scan still finds files", () => {
  const bar = () => field(3527) as HTMLProgressElement;
  const show = (phase: "deep-scan" | "acoustic") => {
    const progress = { running: true, phase, done: 3267, total: 3526, errors: 0 };
    flushSync(() => page.state.set({ progress }));
    return [bar().position < 0, field(3526).textContent?.includes("3.526")];
  };
  expect(show("deep-scan")).toEqual([true, false]);
  expect(show("acoustic")).toEqual([false, true]);
});

test("a check that could not compare titles by their sound says so, and one that could what it found", () => {
  const progress = { ...status().progress, phase: "complete" as const, acousticMatches: 0 };
  const line = () => field(3526).textContent;
  flushSync(() => page.state.set({ progress }));
  expect(line()).toContain("0 Dubletten am Klang erkannt");
  flushSync(() => page.state.set({ progress: { ...progress, acousticWarning: "acoustic_unavailable" } }));
  expect(line()).toMatch(/Hilfsprogramm dafür fehlt/);
});
