import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { afterAll, beforeAll, expect, test } from "vitest";
import { page } from "vitest/browser";
import { waitUntil } from "../../../shared/testing/wait";
import { RootContext } from "../../shell/root/context";
import { startTestRoot } from "../../shell/root/testing/start-root";
import { MusicPageContext } from "../screens/context";
import { makeTitles, startTestPage } from "../testing/test-page";
import { Catalogue } from "./catalogue";
import "../../shell/base/theme/theme.css";
import "./list-head.css";
import "./catalogue.css";

beforeAll(() => page.viewport(370, 620));
afterAll(() => page.viewport(1200, 850));

test.for(["ru", "el"] as const)(
  "the list's order stands in full beside many results: %s",
  async (language) => {
    const shell = await startTestRoot();
    const music = startTestPage({ language, titles: makeTitles(12_000) });
    const endBrowsing = music.page.followBrowsing();
    const view = createRoot(document.body.appendChild(document.createElement("div")));
    flushSync(() =>
      view.render(
        <RootContext value={shell.root}>
          <MusicPageContext value={music.page}>
            <Catalogue />
          </MusicPageContext>
        </RootContext>,
      ),
    );
    await waitUntil(() => document.querySelector(".count")?.textContent?.includes("12"));
    const order = document.querySelector(".list-tools > button > span") as HTMLElement;
    const results = document.querySelector(".count") as HTMLElement;
    expect(order.scrollWidth).toBeLessThanOrEqual(order.clientWidth);
    expect(results.getBoundingClientRect().right).toBeLessThan(order.getBoundingClientRect().left);
    expect(document.documentElement.scrollWidth).toBe(370);
    // While further titles are read the box for all of them can't be ticked, and doesn't turn pale.
    const all = document.querySelector('[data-rows="some"]') as HTMLInputElement;
    all.disabled = true;
    expect(getComputedStyle(all).opacity).toBe("1");
    view.unmount();
    endBrowsing();
    music.stop();
    shell.stop();
    document.body.replaceChildren();
  },
);
