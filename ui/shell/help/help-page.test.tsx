/*
 * Runs the help page in a real browser against a test root, with the host's program information
 * and fetch replaced. Each test starts from a freshly drawn page and then acts through buttons or
 * the root's state. What is checked is the guide, the links, the crest's note, and the saving of
 * manuals with its failures. Tests change the reply by setting the shared answer, and the
 * addresses asked for are collected in order.
 */
import { flushSync } from "react-dom";
import { createRoot, type Root as ReactRoot } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { medium } from "../../../records/testing/media";
import { RootContext } from "../root/context";
import { startTestRoot, type TestRoot } from "../root/testing/start-root";
import { HelpPage } from "./help-page";

let program: TestRoot;
let view: ReactRoot;
/** What the program's manuals hold. */
let answer: () => Promise<Response>;
/**
 * Addresses given to fetch since the test began, in the order of the calls.
 */
let asked: string[];

// The host's information must be in place before the page is drawn, since the release in headings
// and manual names comes from it. It is given as JSON text, not as an object.
beforeEach(async () => {
  program = await startTestRoot();
  const info = { platform: "windows", displayVersion: "DIZ-3.0.0-R1-ID70F" };
  window.KFNative = { appInfo: () => JSON.stringify(info) };
  asked = [];
  answer = async () => new Response("%PDF-1.4");
  // Looks up answer at each call, so a test can replace it after the page is already drawn.
  vi.spyOn(window, "fetch").mockImplementation((address) => {
    asked.push(String(address));
    return answer();
  });
  view = createRoot(document.body.appendChild(document.createElement("div")));
  open();
});
// Unmounts before the root stops, so no drawn component outlives the root it reads from.
afterEach(() => {
  vi.restoreAllMocks();
  flushSync(() => view.unmount());
  program.stop();
});

/**
 * Used for the first drawing and for later ones. The language is the key, so after a change of
 * language React mounts the page anew instead of updating the old one.
 */
function open(): void {
  flushSync(() =>
    view.render(
      <RootContext value={program.root}>
        <HelpPage key={program.root.language()} />
      </RootContext>,
    ),
  );
}

const button = (name: string) => page.getByRole("button", { name });
const sections = () => Array.from(document.querySelectorAll(".help-guide h3"), (title) => title.textContent);
const links = () => Array.from(document.querySelectorAll("a"), (link) => link.getAttribute("href"));

// The counts are running totals: 3 sections at first, 5 more with "Standard", 4 more with
// "Ausführlich".
test("each level adds to the guide, and the chosen one stays", async () => {
  const counts = [sections().length];
  for (const level of ["Standard", "Ausführlich"]) {
    await button(level).click();
    counts.push(sections().length);
  }
  expect(counts).toEqual([3, 8, 12]);
  // Drawing nothing unmounts the page and drops its own state. That 12 sections come back shows
  // that the level is kept in the root.
  flushSync(() => view.render(null));
  open();
  expect(sections()).toHaveLength(12);
  await button("Kurz").click();
  expect(sections()).toEqual([
    "Musik in wenigen Schritten finden",
    "Neues Medium erfassen",
    "Löschen mit zwei Bestätigungen",
  ]);
});

// The first six links carry the release from the host's information, the last three fixed names.
// There are no sample media here, so their guide is missing from the list.
test("manuals and paths are in the language of the interface", async () => {
  program.root.savePreference("lang", "ru");
  open();
  expect(links()).toEqual([
    "/manuals/DIZ-3.0.0-R1-ID70F-Flyer-RU.html",
    "/manuals/DIZ-3.0.0-R1-ID70F-Flyer-RU.pdf",
    "/manuals/DIZ-3.0.0-R1-ID70F-Funktionen-RU.html",
    "/manuals/DIZ-3.0.0-R1-ID70F-Funktionen-RU.pdf",
    "/manuals/DIZ-3.0.0-R1-ID70F-Update-RU.html",
    "/manuals/DIZ-3.0.0-R1-ID70F-Update-RU.pdf",
    "/manuals/KF-1.2.1.0-Neuerungen-RU.html",
    "/manuals/Klangfach-Genres-RU.html",
    "/manuals/Klangfach-Drucken-RU.html",
  ]);
  await expect.element(page.getByRole("link", { name: "Новое в DIZ-3.0.0-R1-ID70F" })).toBeVisible();
  program.root.savePreference("lang", "en");
  open();
  await expect.element(page.getByText("Management → Collection → Add item")).toBeVisible();
});

// The click both opens the dialog flag and ends the resting, so the note must go although the
// pointer is still on the crest.
test("who rests on the crest learns whose it is, until a click tells more", async () => {
  const note = page.getByRole("tooltip");
  await button("Velquor-Software · Wappen-Info öffnen").hover();
  await expect.element(note).toHaveTextContent("Alle Rechte vorbehalten.");
  await button("Velquor-Software · Wappen-Info öffnen").click();
  expect(program.root.state.get().crestDialog).toBe(true);
  await expect.element(note).not.toBeInTheDocument();
});

// The state is set inside flushSync, so the page is drawn again before the links are read on the
// next line.
test("the guide to the sample media shows while there are some", () => {
  const sample = { demoDataset: "klangfach-public-demo", demoVersion: 1 };
  flushSync(() => program.root.state.set({ items: [medium("kf-demo-v1-001", sample)] }));
  expect(links()).toContain("/manuals/Klangfach-Demo-Handbuch-DE.html");
});

test("the manual of the chosen level is saved under its own name, one at a time", async () => {
  const { exportBinaryFile } = program.services;
  let finish = () => {};
  // Only the first save waits on this promise; later calls get the mock's usual answer.
  exportBinaryFile.mockReturnValueOnce(
    new Promise((resolve) => {
      // Kept outside the promise so that the test decides when the save ends. Until then both
      // buttons have to stay locked.
      finish = resolve;
    }),
  );
  await button("Ausführlich").click();
  await button("PDF-Handbuch speichern").click();
  await expect.poll(() => exportBinaryFile.mock.calls.length).toBe(1);
  expect(exportBinaryFile).toHaveBeenCalledWith(
    "DI-Z-Ausfuehrlich-DE.pdf",
    new TextEncoder().encode("%PDF-1.4"),
    "application/pdf",
  );
  await expect.element(button("PDF-Handbuch speichern")).toBeDisabled();
  await expect.element(button("PDF-Flyer speichern")).toBeDisabled();
  finish();
  // The click can only succeed once the button is enabled again, so it also shows that the
  // finished save releases the lock.
  await button("PDF-Flyer speichern").click();
  await expect
    .poll(() => asked)
    .toEqual(["/manuals/pdf/DI-Z-Ausfuehrlich-DE.pdf", "/manuals/pdf/DI-Z-Flyer-DE.pdf"]);
});

// Each case breaks one condition. The first has the right beginning but status 404, the second
// never gets a response, and the third has status 200 but begins like a web page. The last begins
// rightly and is padded to 10 * 1024 * 1024 + 1 = 10485761 bytes, one more than 10 MiB.
test.each<[string, () => Promise<Response>]>([
  ["is missing", async () => new Response("%PDF-", { status: 404 })],
  ["can't be read", async () => Promise.reject(new TypeError("Failed to fetch"))],
  ["is no PDF", async () => new Response("<!doctype html>")],
  ["is too large", async () => new Response("%PDF-".padEnd(10 * 1024 * 1024 + 1))],
])("a manual that %s is not saved", async (_, given) => {
  answer = given;
  await button("PDF-Flyer speichern").click();
  await expect.element(page.getByRole("alert")).toHaveTextContent("PDF");
  expect(program.services.exportBinaryFile).not.toHaveBeenCalled();
});

// Each rejection holds for one call only. The message "aborted" counts as a cancelled save: the
// button comes back, and the alert left from the first try is gone as well.
test("a refused save tells why, and a cancelled one says nothing", async () => {
  const { exportBinaryFile } = program.services;
  exportBinaryFile.mockRejectedValueOnce(new Error("Dateiausgabe läuft bereits"));
  await button("PDF-Flyer speichern").click();
  await expect.element(page.getByRole("alert")).toHaveTextContent("Dateiausgabe läuft bereits");
  exportBinaryFile.mockRejectedValueOnce(new Error("aborted"));
  await button("PDF-Flyer speichern").click();
  // Waiting for the enabled button makes sure that the second try is over before the alert is
  // looked for.
  await expect.element(button("PDF-Flyer speichern")).toBeEnabled();
  expect(document.querySelector("[role=alert]")).toBeNull();
});
