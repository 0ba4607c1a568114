import { expect, test, vi } from "vitest";
import { REQUEST_CHANNELS } from "../../shared/bridge";
import { normalizePreferences } from "../../ui/shell/preferences/preferences";
import { createPhoneExchange, type PhoneExchangeOptions } from "./phone-exchange";

test("looks for a network before it gathers the collection", async () => {
  window.KFNative = {
    lanRequest1020(requestId) {
      const detail = { requestId, success: true, result: { addresses: [] } };
      queueMicrotask(() => window.dispatchEvent(new CustomEvent(REQUEST_CHANNELS.lan.answer, { detail })));
    },
  };
  const loadCollection = vi.fn();
  const root = { store: { loadCollection }, translateText: (german: string) => german };
  const exchange = createPhoneExchange(() => ({
    lang: "de",
    prefs: normalizePreferences({}),
    root: root as unknown as PhoneExchangeOptions["root"],
    blocked: false,
    canApply: () => true,
    onApplied: async () => {},
    onBusyChange: () => {},
  }));
  const close = exchange.open();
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
