import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, expect, test, vi } from "vitest";
import { type BridgeAnswer, REQUEST_CHANNELS } from "../../../shared/bridge";
import { UpdateNotice1020 } from "./update-notice";
import { UpdatePanel1020 } from "./update-panel";
import { updateStore1020 } from "./update-store";

const newer = {
  available: true,
  status: "available",
  version: "3.0.1",
  versionCode: 71,
  installedVersionCode: 70,
  bytes: 20_000_000,
};

let view: Root;
afterEach(() => view.unmount());

/** What failed may show a moment before the button wakes up again. */
async function press(field: number): Promise<void> {
  const button = () => document.querySelector<HTMLButtonElement>(`[data-field-id1988='${field}']`);
  await expect.poll(() => button()?.disabled).toBe(false);
  button()?.click();
}

/** A host whose answers the test changes. What it has no answer to stays open until it fails. */
function createHost() {
  const asked: string[] = [];
  const open = new Map<string, string>();
  const tell = (detail: BridgeAnswer) =>
    window.dispatchEvent(new CustomEvent(REQUEST_CHANNELS.update.answer, { detail }));
  const answers: Record<string, unknown> = { preferences: { automatic: true }, check: newer };
  window.KFNative = {
    updateRequest1020(requestId, json) {
      const { op } = JSON.parse(json);
      asked.push(op);
      if (op in answers) setTimeout(() => tell({ requestId, success: true, result: answers[op] }));
      else open.set(op, requestId);
    },
  };
  const fail = (op: string, error: string) => tell({ requestId: open.get(op) ?? "", success: false, error });
  return { asked, answers, fail };
}

test("the program looks for updates once, at the first quiet moment, and offers what fits", async () => {
  const { asked, answers, fail } = createHost();
  view = createRoot(document.body.appendChild(document.createElement("div")));
  const draw = (blocked: boolean) =>
    flushSync(() =>
      view.render(
        <>
          <UpdateNotice1020 lang="de" blocked={blocked} onOpen={() => {}} />
          <UpdatePanel1020 lang="de" blocked={blocked} onBusyChange={vi.fn()} beforeGoingBack={vi.fn()} />
        </>,
      ),
    );
  const text = () => document.body.textContent;
  draw(true);
  await expect.poll(() => updateStore1020.get().preferencesReady).toBe(true);
  expect(asked).toEqual(["preferences"]);
  draw(false);
  await expect.poll(text).toContain("Update verfügbar: 3.0.1Updates öffnen");
  draw(true);
  draw(false);
  expect(asked).toEqual(["preferences", "check"]);
  expect(text()).toContain("Update herunterladen und installieren");

  const cases: [object, string, string | undefined][] = [
    [{ ...newer, bytes: 314_572_801 }, "Vorgang fehlgeschlagen: Ungültige Update-Antwort", undefined],
    [{ ...newer, status: "current" }, "Vorgang fehlgeschlagen: Widersprüchliche Update-Antwort", undefined],
    [
      { ...newer, available: false, status: "server_older", versionCode: 69 },
      "Der Server bietet einen älteren Stand an.",
      undefined,
    ],
    [
      { ...newer, available: false, status: "current", versionCode: 70 },
      "Kein neueres Update verfügbar.",
      "Diesen Stand erneut installieren",
    ],
  ];
  for (const [answer, status, install] of cases) {
    answers.check = answer;
    await press(3880);
    await expect.poll(text).toContain(status);
    expect(text()).not.toContain("Updates öffnen");
    expect(document.querySelector("[data-field-id1988='3882']")?.textContent).toBe(install);
  }

  // The last thing that the page knows of a package may be that it is on its way.
  answers.check = newer;
  answers.progress = { state: "downloading", received: 1, total: 2 };
  await press(3880);
  await expect.poll(text).toContain("Update verfügbar");
  await press(3882);
  await expect.poll(() => updateStore1020.get().progress?.state).toBe("downloading");
  answers.progress = { state: "idle", received: 0, total: 0 };
  fail("install", "Unvollständiger Updatedownload");
  await expect.poll(text).toContain("Vorgang fehlgeschlagen: Unvollständiger Updatedownload");

  // What came too late for its answer needs no second download, and the button says so.
  answers.progress = { state: "staged", received: 2, total: 2 };
  await expect.poll(() => updateStore1020.get().progress).toBeUndefined();
  await press(3882);
  await expect.poll(() => updateStore1020.get().loaded).toBe(true);
  fail("install", "Update ist geladen und geprüft. Bitte erneut installieren.");
  await expect.poll(text).toContain("Bitte erneut installieren.Update installieren");
  expect(text()).not.toContain("Vorgang fehlgeschlagen");
});

test("a search that nobody asked for fails quietly", () => {
  view = createRoot(document.body.appendChild(document.createElement("div")));
  const message = () => document.querySelector("[data-field-id1988='3881']");
  const error = "Updateserver nicht erreichbar. Bitte die Internetverbindung prüfen.";
  const draw = (isErrorQuiet: boolean) =>
    flushSync(() => {
      updateStore1020.set({ checking: false, error, isErrorQuiet });
      view.render(
        <UpdatePanel1020 lang="de" blocked={false} onBusyChange={vi.fn()} beforeGoingBack={vi.fn()} />,
      );
    });
  draw(true);
  expect([message()?.textContent, message()?.className]).toEqual([error, "notice plain"]);
  draw(false);
  expect([message()?.textContent, message()?.className]).toEqual([
    `Vorgang fehlgeschlagen: ${error}`,
    "notice danger",
  ]);
});

test("the data is made ready before an earlier program takes over", async () => {
  const { asked, answers } = createHost();
  const state = { manifestSHA256: "a".repeat(64), label: "3.0.0", current: false };
  const states = [-1, 1].map((steps) => ({ ...state, id: String(steps + 1).repeat(64), steps }));
  Object.assign(answers, { history_status: { states }, history_restore: { state: "restarting" } });
  view = createRoot(document.body.appendChild(document.createElement("div")));
  const beforeGoingBack = async () => void asked.push("make ready");
  flushSync(() =>
    view.render(
      <UpdatePanel1020 lang="de" blocked={false} onBusyChange={vi.fn()} beforeGoingBack={beforeGoingBack} />,
    ),
  );
  await press(3988);
  const buttons = () => [...document.querySelectorAll<HTMLButtonElement>("[data-field-id1988='3989']")];
  for (const place of [0, 1]) {
    await expect.poll(() => buttons()[place]?.disabled).toBe(false);
    buttons()[place]?.click();
  }
  await expect.poll(() => asked.slice(-3)).toEqual(["make ready", "history_restore", "history_restore"]);
});
