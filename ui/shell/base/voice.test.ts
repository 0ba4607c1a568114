import { afterEach, beforeEach, expect, test, vi } from "vitest";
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

function send<Name extends "kf-speech" | "kf-speech-error">(name: Name, detail: Partial<BridgeEvents[Name]>) {
  const requestId = startListeningRequest.mock.lastCall?.[1];
  window.dispatchEvent(new CustomEvent(name, { detail: { requestId, ...detail } }));
}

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
  send("kf-speech", { text: "of an earlier turn", requestId: "0-0" });
  send("kf-speech-error", { code: "tts", source: "tts" });
  act();
  expect(await heard).toBe(expected);
});

test("the word for stopping waits for two taps", async () => {
  const heard = voice.listenOnce("fr-FR").catch((error: Error) => error.message);
  send("kf-speech", { text: "Abbruch!" });
  send("kf-speech", { text: "too late" });
  const { requestId = "" } = voice.pendingVoiceCancel() ?? {};
  const answers = [
    voice.confirmVoiceCancel("0-0"),
    voice.confirmVoiceCancel(requestId),
    voice.confirmVoiceCancel(requestId),
    voice.confirmVoiceCancel(requestId),
  ];
  expect(answers).toEqual(["stale", "armed", "confirmed", "stale"]);
  expect(await heard).toBe("aborted");
});

test("nothing listens or speaks while the module is off, or without a host", async () => {
  delete window.KFNative;
  await expect(voice.listenOnce("de-DE")).rejects.toMatchObject({ code: "unavailable" });
  await expect(voice.speakText("ABBA", "de-DE")).rejects.toMatchObject({ code: "tts-unavailable" });
  await expect(voice.speakText("", "de-DE")).resolves.toBeUndefined();
  voice.setVoiceEnabled1010(false);
  await expect(voice.listenOnce("de-DE")).rejects.toThrow("Das Sprachmodul ist ausgeschaltet.");
});
