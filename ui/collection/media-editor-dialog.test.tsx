import { flushSync } from "react-dom";
import { createRoot, type Root as ReactRoot } from "react-dom/client";
import { afterEach, beforeEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { RootContext } from "../shell/root/context";
import { startTestRoot, type TestRoot } from "../shell/root/testing/start-root";
import "../shell/base/theme/theme.css";
import { createRecord, type MediaRecord } from "../../records/record";
import { control } from "../shell/root/testing/control";
import { MediaEditorDialog } from "./media-editor-dialog";

const tape: MediaRecord = {
  ...createRecord(),
  kind: "TB",
  artist: "Νάνα Μούσχουρη",
  title: "Χάρτινο το φεγγαράκι",
  shelf: "A",
  position: "1",
  tape_speed: 12,
};

let program: TestRoot;
let drawn: ReactRoot;
beforeEach(async () => {
  program = await startTestRoot({ items: [tape] });
  drawn = createRoot(document.body.appendChild(document.createElement("div")));
  flushSync(() =>
    drawn.render(
      <RootContext value={program.root}>
        <MediaEditorDialog />
      </RootContext>,
    ),
  );
});
afterEach(() => {
  flushSync(() => drawn.unmount());
  program.stop();
  document.body.replaceChildren();
});

const focused = () => (document.activeElement as HTMLElement).dataset.field;
const edited = () => program.root.editor.state.get().record;

async function open(record?: MediaRecord): Promise<void> {
  program.root.editor.openEditor(record);
  await expect.poll(focused).toBe("artist");
}

test("a medium is entered without a mouse", async () => {
  await open();
  await userEvent.keyboard("Νά");
  await expect.poll(() => document.querySelector(".inline-completion-text")).not.toBeNull();
  await userEvent.keyboard("{ArrowRight}{Enter}Το όνειρο{Enter}{Enter}");
  await expect.poll(focused).toBe("shelf");
  await userEvent.keyboard("B{Control>}s{/Control}");
  await expect.poll(focused).toBe("position");
  expect(document.querySelector("[role=alert]")?.textContent).toBe("Bitte Fach und Nummer im Fach eingeben.");
  await userEvent.keyboard("7{Control>}s{/Control}");
  await expect.poll(() => document.querySelector("[role=dialog]")).toBeNull();
  const [newest] = program.root.state.get().items;
  expect(newest).toMatchObject({ artist: tape.artist, title: "Το όνειρο", shelf: "B", position: "7" });
});

test("Tab takes the name that is offered, and nothing is offered behind a name that is known", async () => {
  await program.root.saveCollectionItems([tape, { ...tape, id: "2", artist: "Νάνα", position: "2" }]);
  await open();
  for (const [typed, stored] of [
    ["Νάνα ", tape.artist],
    ["Νάνα", "Νάνα"],
  ] as const) {
    const input = document.querySelector("[data-field=artist]") as HTMLInputElement;
    await userEvent.fill(input, "");
    await userEvent.keyboard(typed);
    const isOffered = stored !== typed;
    await expect.poll(() => document.querySelector(".inline-completion-text") !== null).toBe(isOffered);
    await userEvent.keyboard("{Tab}");
    expect(edited()?.artist).toBe(stored);
  }
});

test("the shelf that was used last is offered first, and a place that is taken is told at once", async () => {
  const newer = { ...tape, id: "2", shelf: "Regal 2", position: "3" };
  await program.root.saveCollectionItems([newer, { ...tape, shelf: "Regal 1" }]);
  await open({ ...tape, id: "3", shelf: "", position: "" });
  program.root.editor.goToEditorStep(1);
  await expect.poll(focused).toBe("shelf");
  await userEvent.keyboard("reg{Tab}3");
  expect(edited()).toMatchObject({ shelf: "Regal 2", position: "3" });
  await expect.poll(() => document.querySelector(".taken-place")?.textContent).toContain(tape.title);
});

test.each([
  ["σ", "KeyS"],
  ["S", "KeyS"],
  ["s", "Semicolon"],
])("the key for saving works as %s of %s, on a button too", async (key, code) => {
  await open({ ...tape, title: "Neu" });
  const button = document.querySelector(".editor-steps button") as HTMLElement;
  button.dispatchEvent(new KeyboardEvent("keydown", { key, code, ctrlKey: true, bubbles: true }));
  await expect.poll(() => program.root.state.get().items[0]?.title).toBe("Neu");
});

test("choices store what they say, and automatic ones store nothing", async () => {
  await open(tape);
  const speed = control<HTMLSelectElement>(3139);
  expect([speed.value, control(3141).value]).toEqual(["custom", "12"]);
  await userEvent.selectOptions(speed, "9.5");
  expect([edited()?.tape_speed, control(3141)]).toEqual([9.5, undefined]);
  await userEvent.selectOptions(speed, "custom");
  expect(control(3141).value).toBe("9,5");
  for (const typed of ["9,53", "9.53", "9,53 cm/s"]) {
    await userEvent.fill(control(3141), typed);
    expect([edited()?.tape_speed, control(3141).value]).toEqual([9.53, typed.slice(0, 4)]);
  }
  await userEvent.selectOptions(speed, "");
  expect(edited()?.tape_speed).toBeNull();

  program.root.editor.goToEditorStep(2);
  await expect.poll(() => control(3151)).toBeDefined();
  const sampler = control<HTMLSelectElement>(3151);
  await userEvent.selectOptions(sampler, "no");
  expect(edited()?.compilation).toBe(false);
  await userEvent.selectOptions(sampler, "auto");
  expect(edited()).not.toHaveProperty("compilation");
  expect(edited()).not.toHaveProperty("series");
  await userEvent.fill(control(3147), "Hits");
  await userEvent.clear(control(3147));
  expect(edited()?.series).toBe("");
});

test("a medium of a hidden kind keeps its kind", async () => {
  program.root.savePreference("visibleKinds", ["CD"]);
  await open(tape);
  const kinds = control<HTMLSelectElement>(3133);
  expect([kinds.value, kinds.options.length]).toEqual(["TB", 2]);
});

test("lists are written with semicolons, and what is being typed stays", async () => {
  await open(tape);
  program.root.editor.goToEditorStep(2);
  await expect.poll(() => document.querySelector("[aria-label=Genre]")).not.toBeNull();
  const genres = document.querySelector("[aria-label=Genre]") as HTMLInputElement;
  await userEvent.fill(genres, "Folk, World, & Country; Pop; ");
  expect([genres.value, edited()?.genres]).toEqual([
    "Folk, World, & Country; Pop; ",
    ["Folk, World, & Country", "Pop"],
  ]);
  program.root.editor.setEditorField("genres", ["Jazz"]);
  await expect.poll(() => genres.value).toBe("Jazz");
});

test("a dictated count takes the digits, and refuses what is no count", async () => {
  program.root.voice.setVoiceEnabled1010(true);
  await open(tape);
  const microphone = document.querySelector("[aria-label='Anzahl Tonbänder diktieren']") as HTMLElement;
  const heard: (number | null | undefined)[] = [];
  for (const text of ["es sind 12 Bänder", "1000", "viele"]) {
    window.KFNative = {
      startListeningRequest: (_, requestId) =>
        queueMicrotask(() => {
          window.dispatchEvent(new CustomEvent("kf-speech", { detail: { text, requestId, final: true } }));
        }),
    };
    await userEvent.click(microphone);
    await expect.poll(() => program.root.state.get().listening).toBe(false);
    heard.push(edited()?.discs);
  }
  expect(heard).toEqual([12, 12, 12]);
  expect(program.root.state.get().errorText).toBe("Bitte eine Zahl zwischen 1 und 999 nennen.");
  await expect.poll(() => document.activeElement).toBe(microphone);
});
