/*
 * Runs the voice object against a fake host in `window.KFNative` whose calls are mocks, so an
 * answer comes only when a test dispatches the host's event itself. Before each test a fresh voice
 * is made and switched on; afterwards it is switched off, which ends any turn still running.
 * `send` takes the request id from the latest `startListeningRequest` call, so a dictation has to
 * be started before it is used. The browser test removes the host and drives a fake recogniser and
 * a mocked `speak` instead.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { BridgeEvents } from "../../../shared/bridge";
import { createVoice, type Voice } from "./voice";

let voice: Voice;
const startListeningRequest = vi.fn();
const speakRequest = vi.fn();
beforeEach(() => {
  window.KFNative = { startListeningRequest, speakRequest };
  voice = createVoice();
  voice.setVoiceEnabled1010(true);
});
afterEach(() => {
  voice.setVoiceEnabled1010(false);
  delete window.KFNative;
  localStorage.clear();
});

/**
 * `detail` is spread last, so a test can replace the running turn's id with a foreign one such as
 * "0-0".
 */
function send<Name extends "kf-speech" | "kf-speech-error">(name: Name, detail: Partial<BridgeEvents[Name]>) {
  const requestId = startListeningRequest.mock.lastCall?.[1];
  window.dispatchEvent(new CustomEvent(name, { detail: { requestId, ...detail } }));
}

/**
 * Each row holds a name, the act that ends the dictation, and the heard text or error message that
 * must come of it.
 */
const outcomes: [string, () => void, string][] = [
  ["an answer", () => send("kf-speech", { text: " ABBA " }), " ABBA "],
  ["silence", () => send("kf-speech", { text: "" }), "Keine Sprache erkannt. Bitte erneut versuchen."],
  [
    "a host without speech",
    () => send("kf-speech-error", { code: "unavailable", source: "recognition" }),
    "Spracherkennung ist auf diesem Gerät nicht verfügbar.",
  ],
  [
    "an unknown fault",
    () => send("kf-speech-error", { code: "odd", source: "recognition" }),
    "Die Spracherkennung ist fehlgeschlagen.",
  ],
  ["a stop", () => voice.stopVoiceInput(), "aborted"],
  ["the switch", () => voice.setVoiceEnabled1010(false), "aborted"],
  ["a spoken text", () => void voice.speakText("ABBA", "de-DE").catch(() => {}), "aborted"],
];

test.each(outcomes)("a dictation ends with %s", async (_, act, expected) => {
  const heard = voice.listenOnce("de-DE").catch((error: Error) => error.message);
  // Neither event may end the turn: the first has a foreign id, the second has the right id but
  // comes from speech output.
  send("kf-speech", { text: "of an earlier turn", requestId: "0-0" });
  send("kf-speech-error", { code: "tts", source: "tts" });
  act();
  expect(await heard).toBe(expected);
});

test("the word for stopping waits for two taps", async () => {
  const heard = voice.listenOnce("fr-FR").catch((error: Error) => error.message);
  send("kf-speech", { text: "Abbruch!" });
  // Once the word for stopping was heard, a further result is dropped; otherwise the dictation
  // would resolve with this text.
  send("kf-speech", { text: "too late" });
  const { requestId = "" } = voice.pendingVoiceCancel() ?? {};
  const answers = [
    voice.confirmVoiceCancel("0-0"),
    voice.confirmVoiceCancel(requestId),
    voice.confirmVoiceCancel(requestId),
    voice.confirmVoiceCancel(requestId),
  ];
  // A foreign id changes nothing, the first tap arms, the second ends the turn and clears the
  // request, so the third finds none.
  expect(answers).toEqual(["stale", "armed", "confirmed", "stale"]);
  expect(await heard).toBe("aborted");
});

test("nothing listens or speaks while the module is off, or where the system can't", async () => {
  await expect(voice.speakText("", "de-DE")).resolves.toBeUndefined();
  voice.setVoiceEnabled1010(false);
  await expect(voice.listenOnce("de-DE")).rejects.toThrow("Das Sprachmodul ist ausgeschaltet.");
  // A voice reads this once, when it is created, so only the voices made below are unavailable,
  // although the stored switch is on.
  window.KFNative = { appInfo: () => '{"speech":false}' };
  voice.setVoiceEnabled1010(true);
  expect(createVoice()).toMatchObject({ available: false });
  expect(createVoice().isVoiceEnabled1010()).toBe(false);
});

class FakeRecognition extends EventTarget {
  static last: FakeRecognition;
  lang = "";
  abort = vi.fn();
  start(): void {
    FakeRecognition.last = this;
  }
  /**
   * Copies the detail onto the event itself, because the listeners read `results` and `error`
   * directly from it.
   */
  tell(name: string, detail: object): void {
    this.dispatchEvent(Object.assign(new Event(name), detail));
  }
}

test("without the program around it, the page listens and speaks with its browser", async () => {
  // The voice looks for the host at each call, so removing it after `createVoice` is enough.
  delete window.KFNative;
  vi.stubGlobal("SpeechRecognition", FakeRecognition);
  const speak = vi.spyOn(speechSynthesis, "speak").mockImplementation(() => {});
  onTestFinished(() => {
    vi.unstubAllGlobals();
    vi.restoreAllMocks();
  });

  const heard = voice.listenOnce("el-GR");
  expect(FakeRecognition.last.lang).toBe("el-GR");
  FakeRecognition.last.tell("result", { results: [[{ transcript: "Ρωμιοσύνη" }]] });
  // The end also follows a successful result; the turn is over by then and must keep its answer.
  FakeRecognition.last.tell("end", {});
  expect(await heard).toBe("Ρωμιοσύνη");

  // The first two browser codes are translated, while "network" passes through unchanged.
  for (const [error, code] of [
    ["not-allowed", "permission"],
    ["no-speech", "no-match"],
    ["network", "network"],
  ]) {
    const refused = voice.listenOnce("de-DE");
    FakeRecognition.last.tell("error", { error });
    await expect(refused).rejects.toMatchObject({ code });
  }

  const spoken = voice.speakText("ABBA", "de-DE");
  const utterance = speak.mock.lastCall?.[0];
  expect(utterance).toMatchObject({ text: "ABBA", lang: "de-DE" });
  utterance?.dispatchEvent(new Event("end"));
  await spoken;
  const stopped = voice.speakText("ABBA", "de-DE");
  voice.stopVoiceOutput();
  await expect(stopped).rejects.toThrow("aborted");
});
