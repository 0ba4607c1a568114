import { buildSync } from "esbuild";
import { expect, test } from "vitest";
import { readBuildMetadata } from "./build-edition";
import { testFolder } from "./files/testing/test-folder";

const BUILD = { edition: "demo", version: "3.0.0", versionCode: 70, label: "DIZ-3.0.0-R1" };

function read(build: unknown) {
  return readBuildMetadata(testFolder({ "build-edition.json": JSON.stringify(build) }), "demo");
}

test.each([
  [{ displayLabel: "DIZ-3.0.0-R1-ID70F" }, "DIZ-3.0.0-R1-ID70F"],
  [{}, "DIZ-3.0.0-R1 · ID70"],
  [{ label: undefined, version: "3.0.0.1" }, "DIZ-3.0.0.1 · ID70"],
])("a build with %j is titled %s", (fields, title) => {
  expect(read({ ...BUILD, ...fields }).mainWindowTitle).toBe(title);
});

test.each([
  ["another edition", { ...BUILD, edition: "private" }],
  ["two numbers", { ...BUILD, version: "3.0" }],
  ["five numbers", { ...BUILD, version: "3.0.0.1.2" }],
  ["no version", { edition: "demo" }],
  ["nothing", null],
])("a description with %s is refused", (_name, build) => {
  expect(() => read(build)).toThrow("Invalid build metadata");
});

test("the built program names its edition once, where an installer can switch it", () => {
  const { outputFiles } = buildSync({
    entryPoints: [`${import.meta.dirname}/main-electron.ts`],
    bundle: true,
    format: "esm",
    packages: "external",
    platform: "node",
    write: false,
  });
  expect(outputFiles[0]?.text.match(/BUILD_EDITION = "(demo|private)"/g)).toEqual(['BUILD_EDITION = "demo"']);
});
