import { afterEach, expect, test } from "vitest";
import { createRecord } from "../../../records/record";
import { type AppPageId, administrationMenus1500, breadcrumbFor, isMenuPage, parentPage } from "./navigation";
import { startTestRoot, type TestRoot } from "./testing/start-root";

let program: TestRoot | undefined;
afterEach(() => program?.stop());

test("every page knows its way up and what it is called", () => {
  const ways: [AppPageId, AppPageId, string][] = [
    ["home", "home", ""],
    ["player", "home", "Player"],
    ["menu", "home", "Verwaltung"],
    ["collection", "menu-collection", "Verwaltung › Sammlung › Sammlung durchsuchen"],
    ["menu-system", "settings", "Verwaltung › Einstellungen › System"],
    ["music", "menu", "Verwaltung › Musikverwaltung"],
    ["radio1980", "menu", "Verwaltung"],
  ];
  const found = ways.map(([page]) => [
    page,
    parentPage(page),
    breadcrumbFor(page, "de", (german) => german).join(" › "),
  ]);
  expect(found).toEqual(ways);
  const targets = Object.values(administrationMenus1500).flatMap(({ items }) =>
    items.map((item) => item.target),
  );
  expect(new Set(targets).size).toBe(targets.length);
  expect(targets.filter((target) => isMenuPage(target as AppPageId))).toHaveLength(8);
});

test("a page change is refused while it would meet something that runs", async () => {
  program = await startTestRoot();
  const { root } = program;
  root.navigateTo("menu");
  root.editor.openEditor();
  root.navigateTo("sync");
  expect(root.state.get()).toMatchObject({
    page: "menu",
    errorText: "Bitte zuerst die laufende Bearbeitung beenden.",
  });
  root.navigateTo("music");
  expect(root.state.get()).toMatchObject({ page: "music", musicMode: "management" });
  const work = Promise.withResolvers<void>();
  const running = root.runBusyOperation(() => work.promise);
  root.navigateTo("home");
  expect(root.state.get()).toMatchObject({ page: "music", errorText: "" });
  work.resolve();
  await running;
});

test("going back closes what lies on top, then leads to the start page", async () => {
  const record = { ...createRecord(), artist: "ABBA", shelf: "A", position: "1" };
  program = await startTestRoot({ items: [record] });
  const { root } = program;
  root.navigateTo("collection");
  root.editor.openEditor(record);
  root.editor.goToEditorStep(1);
  root.openDetails(record);
  root.state.set({ exitDialog: true, sortDialog: true });

  const seen = Array.from({ length: 9 }, () => {
    const back = new Event("kf-back", { cancelable: true });
    window.dispatchEvent(back);
    const { sortDialog, exitDialog, details, page } = root.state.get();
    const { record: edited, step } = root.editor.state.get();
    if (!back.defaultPrevented) return "left to the host";
    return [sortDialog && "sort", exitDialog && "exit", edited && `step ${step}`, details && "details", page]
      .filter(Boolean)
      .join(", ");
  });
  expect(seen).toEqual([
    "exit, step 1, details, collection",
    "step 1, details, collection",
    "step 0, details, collection",
    "details, collection",
    "collection",
    "menu-collection",
    "menu",
    "home",
    "left to the host",
  ]);
});
