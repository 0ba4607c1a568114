import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { REQUEST_CHANNELS } from "../../../shared/bridge";
import { UpdateNotice1020 } from "./update-notice";
import { UpdatePanel1020 } from "./update-panel";
import { updateStore1020 } from "./update-store";

const newer = {
  ...{ available: true, status: "available", version: "3.0.1" },
  ...{ versionCode: 71, installedVersionCode: 70, bytes: 20_000_000 },
};

/** A host whose answers the test changes. */
function createHost() {
  const asked: string[] = [];
  const answers: Record<string, unknown> = { preferences: { automatic: true }, check: newer };
  window.KFNative = {
    updateRequest1020(requestId, json) {
      const { op } = JSON.parse(json);
      asked.push(op);
      const detail = { requestId, success: true, result: answers[op] };
      setTimeout(() => window.dispatchEvent(new CustomEvent(REQUEST_CHANNELS.update.answer, { detail })));
    },
  };
  return { asked, answers };
}

test("the program looks for updates once, at the first quiet moment, and offers what fits", async () => {
  const { asked, answers } = createHost();
  const view = createRoot(document.body.appendChild(document.createElement("div")));
  const draw = (blocked: boolean) =>
    flushSync(() =>
      view.render(
        <>
          <UpdateNotice1020 lang="de" blocked={blocked} onOpen={() => {}} />
          <UpdatePanel1020 lang="de" blocked={blocked} onBusyChange={vi.fn()} />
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
    document.querySelector<HTMLElement>("[data-field-id1988='3880']")?.click();
    await expect.poll(text).toContain(status);
    expect(text()).not.toContain("Updates öffnen");
    expect(document.querySelector("[data-field-id1988='3882']")?.textContent).toBe(install);
  }
  view.unmount();
});
