import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { afterEach, expect, test, vi } from "vitest";
import { startTestPage } from "../testing/test-page";
import { MusicPageContext } from "./context";
import { PageNotices } from "./page-notices";

afterEach(() => vi.useRealTimers());

test("good news leaves what plays free again by itself, a failure stays", () => {
  vi.useFakeTimers();
  const { page, stop } = startTestPage();
  const box = document.body.appendChild(document.createElement("div"));
  const root = createRoot(box);
  flushSync(() =>
    root.render(
      <MusicPageContext value={page}>
        <PageNotices />
      </MusicPageContext>,
    ),
  );
  flushSync(() => page.state.set({ successNotice: "Gespeichert", errorNotice: "Kein Platz" }));
  vi.advanceTimersByTime(5000);
  flushSync(() => page.state.set({ successNotice: "Wieder gespeichert" }));
  vi.advanceTimersByTime(5000);
  expect(box.textContent).toBe("Kein PlatzWieder gespeichert");
  flushSync(() => vi.advanceTimersByTime(5000));
  expect(box.textContent).toBe("Kein Platz");
  flushSync(() => root.unmount());
  stop();
});
