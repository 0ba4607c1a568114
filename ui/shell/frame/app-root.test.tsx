import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { waitUntil } from "../../../shared/testing/wait";
import { startTestPage } from "../../player/testing/test-page";
import { createTestServices } from "../root/testing/start-root";
import { AppRoot } from "./app-root";
import "../base/theme/theme.css";

test("a player without music points out the way to the records", async () => {
  const music = startTestPage({ titles: [] });
  const box = document.body.appendChild(document.createElement("div"));
  const view = createRoot(box);
  flushSync(() => view.render(<AppRoot services={createTestServices().services} />));
  await expect.poll(() => box.querySelector(".music-setup")).not.toBeNull();
  const way = getComputedStyle(box.querySelector(".to-start") as Element);
  await expect.poll(() => way.backgroundColor).not.toBe("rgba(0, 0, 0, 0)");

  // In a small window that takes no room from the player's name, which is long in Greek.
  const [width, height] = [innerWidth, innerHeight];
  await page.viewport(370, 620);
  const name = box.querySelector("h1") as HTMLElement;
  const room = name.clientWidth;
  box.querySelector(".music-setup")?.classList.remove("music-setup");
  expect(name.clientWidth).toBe(room);
  await page.viewport(width, height);
  flushSync(() => view.unmount());
  music.stop();
});

test("the keyboard goes on within each new page, with the way back just before it", async () => {
  const box = document.body.appendChild(document.createElement("div"));
  const view = createRoot(box);
  flushSync(() => view.render(<AppRoot services={createTestServices().services} />));
  await waitUntil(() => !box.querySelector("[role=status]"));

  const home = box.querySelector<HTMLElement>("[data-field-id1988='3036']");
  home?.focus();
  const pages: (string | undefined)[] = [];
  for (const keys of [
    "{Enter}",
    "{Tab}{Tab}{Enter}",
    "{Tab}{Tab}{Tab}{Tab}{Enter}",
    "{Tab}{Enter}",
    "{Shift>}{Tab}{/Shift}{Enter}",
    "{Enter}",
  ]) {
    await userEvent.keyboard(keys);
    pages.push(box.querySelector<HTMLElement>("[data-app-page]")?.dataset.appPage);
  }
  expect(pages).toEqual(["home", "menu", "settings", "appearance", "settings", "menu"]);
  flushSync(() => view.unmount());
});

test("in a small window the bar holds the whole name of a page, however long it is", async () => {
  const box = document.body.appendChild(document.createElement("div"));
  const view = createRoot(box);
  flushSync(() => view.render(<AppRoot services={createTestServices().services} />));
  await waitUntil(() => !box.querySelector("[role=status]"));
  const [width, height] = [innerWidth, innerHeight];
  await page.viewport(370, 620);
  for (const button of [
    ".to-start",
    ".entry-choice button:nth-child(2)",
    "[data-menu-target=settings]",
    "[data-menu-target=service]",
  ]) {
    await waitUntil(() => box.querySelector(button));
    box.querySelector<HTMLElement>(button)?.click();
  }

  await waitUntil(() => box.querySelector("[data-app-page=service]"));
  const way = box.querySelector("[aria-current=page]") as HTMLElement;
  const name = way.querySelector("strong") as HTMLElement;
  expect(name.textContent).toBe("Zählerstände für MC / TB");
  expect(name.scrollWidth).toBeLessThanOrEqual(name.clientWidth);
  expect(name.scrollHeight).toBeLessThanOrEqual(name.clientHeight);
  expect(name.getBoundingClientRect().top).toBeGreaterThanOrEqual(way.getBoundingClientRect().top);
  await page.viewport(width, height);
  flushSync(() => view.unmount());
});
