import { afterEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { createRecord, type MediaRecord } from "../../records/record";
import { drawWithRoot } from "../../ui/shell/root/testing/draw-with-root";
import { startTestRoot, type TestRoot } from "../../ui/shell/root/testing/start-root";
import { DiscogsOnlinePage } from "./online-page";
import "../../ui/shell/base/theme/theme.css";

const release = { id: 7, title: "Kreise", formats: [{ name: "CD" }], tracklist: [{ title: "Regen" }] };
const cover = (number: number) => `https://i.discogs.com/${number}.jpg`;
const localUri = `app://klangfach/kf-cover/${"a".repeat(64)}`;

type Fields = Record<string, unknown> & { op: string };
type Answer = object | Promise<object>;

let program: TestRoot;
let clearPage: () => void;
afterEach(() => {
  clearPage();
  program.stop();
});

/** Opens the page over a host that answers as the test says. */
async function open(items: MediaRecord[], answer: (fields: Fields) => Answer): Promise<void> {
  program = await startTestRoot({ items });
  window.KFNative = {
    async discogsRequest(requestId, json) {
      const fields: Fields = JSON.parse(json);
      const status = { username: "me", tokenSaved: true, covers: {} };
      const result = await (fields.op === "status" ? status : answer(fields));
      const detail =
        "code" in result ? { requestId, success: false, ...result } : { requestId, success: true, result };
      window.dispatchEvent(new CustomEvent("kf-discogs-result", { detail }));
    },
  };
  clearPage = drawWithRoot(program.root, <DiscogsOnlinePage />);
  await expect.poll(() => button("Eigene Sammlung laden").disabled).toBe(false);
}

function button(name: string): HTMLButtonElement {
  const found = [...document.querySelectorAll("button")].find(({ textContent }) =>
    textContent.includes(name),
  );
  if (!found) throw new Error(`No button ${name}`);
  return found;
}
const control = (selector: string) => document.querySelector<HTMLInputElement>(selector) as HTMLInputElement;
const alert = () => document.querySelector("[role=alert]")?.textContent;

async function loadRelease(): Promise<void> {
  await userEvent.fill(control("[name=discogs-release]"), "7");
  await userEvent.keyboard("{Enter}");
}

test("while Discogs wants to be left alone nothing can be asked, and then everything again", async () => {
  const waits = [1, 4];
  await open([], () => {
    const retryAfterSeconds = waits.shift();
    return retryAfterSeconds ? { code: "rate_limit", retryAfterSeconds } : release;
  });
  await loadRelease();
  // A second is waited for without a word.
  await expect.poll(alert).toContain("Warte 4 Sekunden");
  expect(control("[name=discogs-release]").disabled).toBe(true);
  expect(program.root.state.get().panelBusy).toBe(false);
  await expect.poll(() => button("Ausgabe laden").disabled).toBe(false);
  await userEvent.click(button("Ausgabe laden"));
  await expect.poll(() => document.querySelector(".discogs-preview h2")?.textContent).toBe("Kreise");
  expect(alert()).toBeUndefined();
});

test("the medium of a release is found by itself when there is only one", async () => {
  const medium = { ...createRecord(), id: "a", title: "Kreise", discogs_id: 7 };
  const sample = { ...medium, id: "kf-demo-v1-001", demoDataset: "klangfach-public-demo", demoVersion: 1 };
  await open([sample as MediaRecord, medium], () => release);
  await loadRelease();
  await expect.poll(() => control("select")?.value).toBe("a");
  expect(document.querySelectorAll("option")).toHaveLength(2);
  await program.root.saveCollectionItems([medium, { ...medium, id: "b" }]);
  await loadRelease();
  await expect
    .poll(() => document.querySelector(".discogs-preview")?.textContent)
    .toContain("bereits mehrfach");
  await expect.poll(() => control("select").value).toBe("");
});

test("covers are kept one after the other, past those that are gone, until somebody stops it", async () => {
  const items = [1, 2, 3, 4, 5].map((number) => ({ ...createRecord(), cover: cover(number) }));
  let third = () => {};
  await open(items, ({ url }) => {
    if (url === cover(1)) return { code: "not_found" };
    const answer = { url: String(url), localUri };
    if (url !== cover(3)) return answer;
    return new Promise((resolve) => {
      third = () => resolve(answer);
    });
  });
  await expect.poll(() => button("Fehlende lokale Cover").textContent).toContain("(5)");
  await userEvent.click(button("Fehlende lokale Cover"));
  await expect.poll(() => document.querySelector(".discogs-covers")?.textContent).toContain("2v5");
  expect(program.root.state.get().coverMap).toEqual({ [cover(2)]: localUri });
  await userEvent.click(button("Nach diesem Cover stoppen"));
  third();
  await expect.poll(() => button("Fehlende lokale Cover").textContent).toContain("(3)");
  expect(Object.keys(program.root.state.get().coverMap)).toEqual([cover(2), cover(3)]);
  await expect.poll(alert).toContain("konnte nicht als gültiges JPEG/PNG geladen werden");
});
