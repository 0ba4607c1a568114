import { expect, test } from "vitest";
import { importsOf, layerFault } from "./check-layers";

test.each<[file: string, used: string, allowed: boolean]>([
  ["ui/collection/search/result-card.tsx", "ui/shell/root/context", true],
  ["ui/shell/root/search.ts", "ui/collection/search/result-card", false],
  ["ui/shell/root/search.ts", "records/names", true],
  ["ui/collection/editor/save-button.tsx", "ui/player/media-keys", false],
  ["ui/player/media-keys.ts", "host/window", false],
  ["host/start.ts", "music/contract", true],
  ["music/context.ts", "host/services", false],
  ["music/context.ts", "host/files/atomic-write", true],
  ["exchange/host/lan.ts", "catalogue/host/client", false],
  ["shared/text.ts", "ui/shell/base/store", false],
  ["desktop/desktop.ts", "tools/build", false],
  ["ui/shell/lost.ts", "shared/text", false],
])("%s uses %s: %s", (file, used, allowed) => {
  expect(layerFault(file, used) === undefined).toBe(allowed);
});

test("every way to import counts, packages don't", () => {
  const source = `import type { A } from "../a"; export * from "./b"; const c = import("./c");
    let d: import("./d").D; import "react"; export { e } from "../e/f";`;
  expect(importsOf("ui/shell/file.ts", source).sort()).toEqual([
    "ui/a",
    "ui/e/f",
    "ui/shell/b",
    "ui/shell/c",
    "ui/shell/d",
  ]);
});
