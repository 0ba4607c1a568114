import { afterEach, expect, test, vi } from "vitest";
import { UnsoundMediumError } from "../../documents/medium-line";
import { normalizePreferences } from "../../records/settings/preferences";
import { REQUEST_CHANNELS } from "../../shared/bridge";
import { FILE_TOO_LARGE } from "../../shared/errors";
import { exchangeFailure } from "../../shared/exchange-failures";
import { createPhoneExchange, type PhoneExchangeOptions } from "./phone-exchange";

afterEach(() => {
  delete window.KFNative;
});

/** The page's end beside a host that gives these answers. */
function openExchange(answers: Readonly<Record<string, object>>) {
  const asked: string[] = [];
  window.KFNative = {
    lanRequest1020(requestId, json) {
      const { op } = JSON.parse(json);
      asked.push(op);
      const detail = { requestId, success: true, result: answers[op] };
      queueMicrotask(() => window.dispatchEvent(new CustomEvent(REQUEST_CHANNELS.lan.answer, { detail })));
    },
  };
  const loadCollection = vi.fn();
  const pickFileContent = vi.fn();
  const root = { store: { loadCollection }, pickFileContent, translateText: (german: string) => german };
  const exchange = createPhoneExchange(() => ({
    lang: "de",
    prefs: normalizePreferences({}),
    root: root as unknown as PhoneExchangeOptions["root"],
    blocked: false,
    canApply: () => true,
    onApplied: async () => {},
    onBusyChange: () => {},
  }));
  return { asked, close: exchange.open(), exchange, loadCollection, pickFileContent };
}

test("looks for a network before it gathers the collection", async () => {
  const { close, exchange, loadCollection } = openExchange({ addresses: { addresses: [] } });
  await exchange.host();
  expect(exchange.tasks.state.get()).toEqual({
    busy: false,
    message: [
      "Vorgang fehlgeschlagen: Keine private WLAN-/LAN-Adresse vorhanden.",
      "Verbinde diesen PC mit demselben WLAN wie das andere Gerät, und versuche es noch einmal.",
    ].join("\n"),
    tone: "danger",
  });
  expect(loadCollection).not.toHaveBeenCalled();
  close();
});

test("shows no code that no longer works", async () => {
  const { close, exchange } = openExchange({ pending: { states: [], pending: [], isLocked: true } });
  const session = { url: "http://192.168.1.2:5000", code: "123456", expiresAt: Date.now() + 600_000 };
  exchange.state.set({ session });
  await expect.poll(() => exchange.state.get().session).toBeUndefined();
  expect(exchange.tasks.state.get().message).toContain("Es kamen zehn falsche Codes.");
  close();
});

test.each([
  [exchangeFailure("damaged", "x"), "Die Austauschdatei ist beschädigt.\nÜbertrage vom anderen Gerät"],
  [exchangeFailure("too-large", "x"), "Datei ist zu groß\nEin Austausch fasst höchstens 256 MiB."],
  [new Error(FILE_TOO_LARGE), "Datei ist zu groß\nEin Austausch fasst höchstens 256 MiB."],
  [
    new UnsoundMediumError("CD · 1/2", "x"),
    "Ein Medium lässt sich nicht austauschen.\nCD · 1/2: Dieses Medium hat Angaben",
  ],
  [new SyntaxError("x"), "Das ist keine Austauschdatei dieser Sammlung."],
])("says what helps: %s", async (failure, message) => {
  const { close, exchange, pickFileContent } = openExchange({ addresses: { addresses: [] } });
  pickFileContent.mockRejectedValue(failure);
  await exchange.openFile();
  expect(exchange.tasks.state.get().message).toContain(`Vorgang fehlgeschlagen: ${message}`);
  close();
});
