import { type ReactNode, useState } from "react";
import { createPortal, flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { dialogTakesBack, Modal, useDialog } from "./dialog";
import { keepFocus } from "./kept-focus";

let root: Root;
beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement("div")));
  document.body.style.overflow = "scroll";
});
afterEach(() => flushSync(() => root.unmount()));

const render = (content: ReactNode) => flushSync(() => root.render(content));
const press = (...keys: string[]) => userEvent.keyboard(keys.join(""));
/** Nothing while the whole page has the focus. */
const focused = () =>
  document.activeElement === document.body ? undefined : document.activeElement?.textContent;
const titles = () =>
  [...document.querySelectorAll("[role=dialog]")].map((box) => box.getAttribute("aria-label"));
const click = (text: string) =>
  userEvent.click(
    [...document.querySelectorAll("button")].find((button) => button.textContent === text) as Element,
  );

/** A page whose dialog opens a second one, as details open a confirmation. */
function TwoDialogs() {
  const [details, setDetails] = useState(false);
  const [question, setQuestion] = useState(false);
  return (
    <>
      <button type="button" onClick={() => setDetails(true)}>
        open
      </button>
      {details && (
        <Modal title="details" onClose={() => setDetails(false)}>
          <button type="button" onClick={() => setQuestion(true)}>
            delete
          </button>
        </Modal>
      )}
      {question && (
        <Modal title="question" onClose={() => setQuestion(false)}>
          <button type="button" disabled>
            busy
          </button>
          <button type="button" onClick={() => setDetails(false)}>
            close details
          </button>
          <button type="button">last</button>
        </Modal>
      )}
    </>
  );
}

test("the upper of two dialogs has the keyboard, and closing leads back step by step", async () => {
  render(<TwoDialogs />);
  await click("open");
  await click("delete");
  const walk: (string | null | undefined)[] = [];
  for (const key of ["{Shift>}{Tab}{/Shift}", "{Tab}", "{Tab}", "{Tab}", "{Tab}"]) {
    await press(key);
    walk.push(focused());
  }
  expect(walk).toEqual(["last", "", "close details", "last", ""]);

  await press("{Escape}");
  expect({ open: titles(), focused: focused() }).toEqual({ open: ["details"], focused: "delete" });
  expect(document.body.style.overflow).toBe("hidden");
  await press("{Escape}");
  expect({ open: titles(), focused: focused() }).toEqual({ open: [], focused: "open" });
  expect(document.body.style.overflow).toBe("scroll");
});

test("a click beside a dialog leaves the keyboard in it", async () => {
  render(<TwoDialogs />);
  await click("open");
  const box = document.querySelector<HTMLElement>("[role=dialog]") as HTMLElement;
  const backdrop = box.parentElement as HTMLElement;
  Object.assign(backdrop.style, { position: "fixed", inset: "0" });
  await userEvent.click(backdrop, { position: { x: 600, y: 700 } });
  expect(box.contains(document.activeElement)).toBe(true);
});

test("a dialog that outlives the one it was opened from leads back to the page", async () => {
  render(<TwoDialogs />);
  await click("open");
  await click("delete");
  await click("close details");
  expect({ open: titles(), focused: focused() }).toEqual({ open: ["question"], focused: "close details" });
  await press("{Escape}");
  expect({ focused: focused(), overflow: document.body.style.overflow }).toEqual({
    focused: "open",
    overflow: "scroll",
  });
});

test("a question over a form whose focused field went away leads back to the page with its form", async () => {
  const page = (state: { form: boolean; field: boolean; question: boolean }) => (
    <>
      <button type="button">edit</button>
      {state.form && <Modal title="form">{state.field && <button type="button">field</button>}</Modal>}
      {state.question && <Modal title="question" />}
    </>
  );
  render(page({ form: false, field: false, question: false }));
  await click("edit");
  render(page({ form: true, field: true, question: false }));
  await click("field");
  render(page({ form: true, field: false, question: false }));
  render(page({ form: true, field: false, question: true }));
  render(page({ form: false, field: false, question: false }));
  await expect.poll(focused).toBe("edit");
});

test("a dialog that closes during a save leads back once its opener can be used again", async () => {
  const page = (state: { open: boolean; saving: boolean }) => (
    <>
      <button type="button" disabled={state.saving}>
        add
      </button>
      {state.open && <Modal title="editor" />}
    </>
  );
  render(page({ open: false, saving: false }));
  await click("add");
  render(page({ open: true, saving: false }));
  render(page({ open: true, saving: true }));
  render(page({ open: false, saving: true }));
  render(page({ open: false, saving: false }));
  await expect.poll(focused).toBe("add");

  // Some open only when work is done that had switched off what opens them.
  const stop = keepFocus(document);
  render(page({ open: false, saving: true }));
  await expect.poll(focused).not.toBe("add");
  render(page({ open: true, saving: true }));
  render(page({ open: true, saving: false }));
  render(page({ open: false, saving: false }));
  expect(focused()).toBe("add");
  stop();
});

test("Enter gives a question its main answer, and the keyboard goes on in the page when its opener is gone", async () => {
  const answers: string[] = [];
  const page = (open: boolean, offers: boolean) => (
    <main tabIndex={-1}>
      {offers && <button type="button">offer</button>}
      {open && (
        <Modal title="question" onClose={() => answers.push("closed")}>
          <button type="button" onClick={() => answers.push("other")}>
            other
          </button>
          <button type="button" className="primary" onClick={() => answers.push("main")}>
            main
          </button>
        </Modal>
      )}
    </main>
  );
  render(page(false, true));
  await click("offer");
  render(page(true, true));
  await press("{Enter}", "{Tab}", "{Tab}", "{Enter}");
  expect(answers).toEqual(["main", "other"]);
  render(page(true, false));
  render(page(false, false));
  await expect.poll(() => document.activeElement?.tagName).toBe("MAIN");
});

test("a dialog that takes another one's place keeps its focus", async () => {
  render(<Modal key="question" title="question" />);
  render(
    <Modal key="name" title="name">
      <input />
    </Modal>,
  );
  document.querySelector("input")?.focus();
  await Promise.resolve();
  expect(document.activeElement?.tagName).toBe("INPUT");
});

test("a page that arrives behind a dialog gets the focus only when the dialog closes", async () => {
  const page = (open: boolean) => (
    <>
      <input />
      {open && <Modal title="question" />}
    </>
  );
  render(page(true));
  document.querySelector("input")?.focus();
  expect(document.activeElement?.getAttribute("role")).toBe("dialog");
  render(page(false));
  expect(document.activeElement?.tagName).toBe("INPUT");
});

test("a busy dialog can't be closed, and no key leaves it", async () => {
  let closes = 0;
  const onClose = () => {
    closes++;
  };
  const draw = (busy: boolean) =>
    render(
      <>
        <Modal title="save" onClose={busy ? undefined : onClose}>
          <button type="button" disabled={busy}>
            save
          </button>
          <input />
        </Modal>
        <button type="button">behind</button>
      </>,
    );
  draw(false);
  await click("save");
  draw(true);
  await press("{Escape}", "{Tab}");
  expect({ closes, buttons: titles().length, focused: document.activeElement?.tagName }).toEqual({
    closes: 0,
    buttons: 1,
    focused: "INPUT",
  });
  draw(false);
  await press("{Escape}");
  expect(closes).toBe(1);
});

test("beside a button that went off under the finger the keyboard goes on, not at the dialog's start", async () => {
  const stop = keepFocus(document);
  const draw = (isLastPage: boolean) =>
    render(
      <Modal title="pages">
        <button type="button">first</button>
        <button type="button">back</button>
        <button type="button" disabled={isLastPage}>
          next
        </button>
        <button type="button">done</button>
      </Modal>,
    );
  for (const [keys, beside] of [
    ["{Tab}", "done"],
    ["{Shift>}{Tab}{/Shift}", "back"],
  ] as const) {
    draw(false);
    await click("next");
    draw(true);
    await expect.poll(() => document.activeElement).toBe(document.body);
    await press(keys);
    expect(focused()).toBe(beside);
  }
  stop();
});

function FirstDialog({ onClose }: { onClose(): void }) {
  const [box, setBox] = useState<HTMLElement | null>(null);
  return (
    <div ref={setBox} tabIndex={-1}>
      {box && <Listening box={box} onClose={onClose} />}
    </div>
  );
}
function Listening({ box, onClose }: { box: HTMLElement; onClose(): void }) {
  useDialog({ current: box }, { onClose, first: true });
  return null;
}

test("a dialog that listens first keeps Escape and the back request from the page", async () => {
  const heard: string[] = [];
  const listening = new AbortController();
  const { signal } = listening;
  window.addEventListener("keydown", () => heard.push("page: key"), { signal });
  window.addEventListener("kf-back", () => dialogTakesBack() || heard.push("page: back"), { signal });
  render(<FirstDialog onClose={() => heard.push("close")} />);
  await press("{Escape}");
  const back = new Event("kf-back", { cancelable: true });
  window.dispatchEvent(back);
  listening.abort();
  expect({ heard, handled: back.defaultPrevented }).toEqual({ heard: ["close", "close"], handled: true });
});

test("a dialog drawn into another window belongs to that window", () => {
  const frame = document.body.appendChild(document.createElement("iframe"));
  const other = frame.contentDocument as Document;
  let closes = 0;
  render(createPortal(<Modal title="there" onClose={() => closes++} />, other.body));
  const escapeKey = () => new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true });
  document.body.dispatchEvent(escapeKey());
  expect(closes).toBe(0);
  other.body.dispatchEvent(escapeKey());
  expect({
    closes,
    overflow: [document.body.style.overflow, other.body.style.overflow],
    focused: other.activeElement?.getAttribute("role"),
  }).toEqual({ closes: 1, overflow: ["scroll", "hidden"], focused: "dialog" });
  frame.remove();
});
