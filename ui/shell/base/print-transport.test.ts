/*
 * Plays the host's part through a fake `KFNative` and window events, and checks how a print job
 * ends: started, refused, unanswered or printed without a host. Events are matched to jobs by the
 * request id, which the fake host receives with the document. Each test makes its own transport
 * with new busy flags, so no job blocks the next test.
 */
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import type { BridgeEvents, KFNative } from "../../../shared/bridge";
import { createBusyFlags } from "./busy-flags";
import { createPrintTransport } from "./print-transport";

// A host left behind would keep the last test from reaching the hidden frame.
afterEach(() => {
  delete window.KFNative;
});

/** A host that answers each job as the test says. */
function openHost(answer: (id: string) => void = () => {}) {
  // Answers within the call itself, so the transport must be listening before it calls the host.
  const printDocument = vi.fn<KFNative["printDocument"]>((_html, _title, _orientation, id) => answer(id));
  const cancelPrintDocument = vi.fn<KFNative["cancelPrintDocument"]>();
  window.KFNative = { printDocument, cancelPrintDocument };
  return { print: createPrintTransport(createBusyFlags()), printDocument, cancelPrintDocument };
}

function tell<Name extends keyof BridgeEvents>(name: Name, detail: BridgeEvents[Name]): void {
  window.dispatchEvent(new CustomEvent(name, { detail }));
}

test("a list is with the host as soon as the host asks how to print it", async () => {
  // The error for another id must not touch this job, and the abort comes after the start, when
  // the promise is already decided.
  const { print, printDocument } = openHost((requestId) => {
    tell("kf-print-error", { requestId: "another", code: "print" });
    tell("kf-print-started", { requestId, title: "Liste" });
    tell("kf-print-error", { requestId, code: "aborted" });
  });
  await print("<p>", "Liste", "landscape");
  expect(printDocument).toBeCalledWith("<p>", "Liste", "landscape", expect.any(String));
});

test.each([
  ["print-busy", "Ein Druckdialog ist bereits geöffnet."],
  ["new", "Der Druck- oder PDF-Dialog konnte nicht geöffnet werden."],
])("a job that the host refuses as %s says why", async (code, message) => {
  const { print } = openHost((requestId) => tell("kf-print-error", { requestId, code }));
  await expect(print("<p>")).rejects.toMatchObject({ code, message });
});

test("without a document or an operation nothing is asked, and a host that stays silent loses the job", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const { print, printDocument, cancelPrintDocument } = openHost();
  await expect(print(" \n")).rejects.toMatchObject({ code: "print" });
  expect(printDocument).not.toBeCalled();
  // The expectation is attached before the clock moves, so the rejection has a handler when it
  // comes.
  const printing = expect(print("<p>")).rejects.toMatchObject({ code: "print" });
  await vi.advanceTimersByTimeAsync(35_000);
  await printing;
  // The fourth argument of the print call is the request id; the same one must be cancelled.
  expect(cancelPrintDocument).toBeCalledWith(printDocument.mock.calls[0]?.[3]);
  window.KFNative = {};
  await expect(print("<p>")).rejects.toThrow("Drucken ist auf diesem Gerät nicht verfügbar.");
});

test("outside the program a hidden frame without scripts prints, one at a time", async () => {
  const print = createPrintTransport(createBusyFlags());
  const printed = vi.fn();
  // Has to watch before printing starts. It catches the frame as it is added and replaces its
  // `print` on load, so that no real dialog opens.
  new MutationObserver(([change], observer) => {
    const frame = change?.addedNodes[0] as HTMLIFrameElement;
    frame.addEventListener("load", () => Object.assign(frame.contentWindow as Window, { print: printed }));
    observer.disconnect();
  }).observe(document.body, { childList: true });
  // Not awaited yet, so the second job finds this one still running.
  const first = print("<html><head><title>A</title></head><body><script>parent.spoilt = true</script>Liste");
  await expect(print("<p>")).rejects.toMatchObject({ code: "print-busy" });
  await first;
  expect(printed).toBeCalledTimes(1);
  // The script in the document would have set this on the parent window, had it run.
  expect("spoilt" in window).toBe(false);
  const frame = document.querySelector("iframe");
  expect(frame?.contentDocument?.head.firstElementChild?.getAttribute("content")).toMatch(
    /^default-src 'none'/,
  );
  // The frame stays in the page until its window reports the end of printing.
  frame?.contentWindow?.dispatchEvent(new Event("afterprint"));
  expect(document.querySelector("iframe")).toBeNull();
});
