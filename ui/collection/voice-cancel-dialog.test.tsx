import { afterEach, beforeEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { RootDialogs } from "../shell/frame/dialogs";
import { drawWithRoot } from "../shell/root/testing/draw-with-root";
import { startTestRoot, type TestRoot } from "../shell/root/testing/start-root";
import "../shell/base/theme/theme.css";

let program: TestRoot;
let clearPage: () => void;
beforeEach(async () => {
  program = await startTestRoot();
  program.root.voice.setVoiceEnabled1010(true);
  window.KFNative = {
    startListeningRequest: (_, requestId) =>
      queueMicrotask(() => {
        const detail = { text: "Abbruch", requestId, final: true };
        window.dispatchEvent(new CustomEvent("kf-speech", { detail }));
      }),
  };
  clearPage = drawWithRoot(program.root, <RootDialogs />);
});
afterEach(() => {
  clearPage();
  program.stop();
});

const question = () => document.querySelector("[role=alertdialog]");

test("the word for stopping ends a dictation after two taps, and nothing else answers its question", async () => {
  const { root } = program;
  root.editor.openEditor();
  await expect.poll(() => document.activeElement?.getAttribute("data-field")).toBe("artist");
  await userEvent.keyboard("Trio");
  await userEvent.click(document.querySelector("[aria-label='Albumtitel diktieren']") as Element);
  await expect.poll(() => question()?.textContent).toContain("Bestätigung 1 / 2");

  await userEvent.keyboard("{Escape}{Tab}");
  await userEvent.click(question()?.parentElement as Element, { position: { x: 5, y: 5 } });
  document.querySelector<HTMLElement>("[data-field=artist]")?.focus();
  await userEvent.keyboard("{Enter>5/}");
  expect(question()?.textContent).toContain("Bestätigung 2 / 2");
  expect(root.state.get().listening).toBe(true);

  await userEvent.keyboard("{Enter}");
  await expect.poll(question).toBeNull();
  await expect.poll(() => root.state.get().listening).toBe(false);
  expect(root.state.get().errorText).toBe("");
  expect(root.editor.state.get().record?.artist).toBe("Trio");
  await expect.poll(() => document.activeElement?.ariaLabel).toBe("Albumtitel diktieren");
});

test("the question goes when the voice module is switched off", async () => {
  const { root } = program;
  void root.dictateText(() => {});
  await expect.poll(question).not.toBeNull();
  root.voice.setVoiceEnabled1010(false);
  await expect.poll(question).toBeNull();
});
