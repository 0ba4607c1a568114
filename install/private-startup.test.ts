import { expect, test } from "vitest";
import { testFolder } from "../host/files/testing/test-folder";
import { readPrivateStartup1960, startupConfig1501, startupScript1501 } from "./private-startup";

const CONFIG = { id: "owner-1", url: "./data/private-collection.json", albumCount: 100_000 };
const SCRIPT = "resources/app/web/startup-config1501.js";
const SIDECAR = "Daten/private-startup-1501.json";

test("a start configuration has exactly its three fields within their limits", () => {
  const wrong = [
    { ...CONFIG, extra: 1 },
    { ...CONFIG, albumCount: 0 },
    { ...CONFIG, albumCount: 100_001 },
    { ...CONFIG, url: "data/../x.json" },
    { ...CONFIG, url: "https://example.org/data/x.json" },
    { ...CONFIG, id: "-x" },
    { ...CONFIG, id: "x".repeat(129) },
    null,
    "abc",
  ];
  for (const value of wrong) {
    expect(() => startupConfig1501(value)).toThrow("Private Startvorgaben sind ungültig");
  }
});

test("the written script is read back, and the file in the data folder goes before it", () => {
  const script = startupScript1501(CONFIG);
  const folder = testFolder({ [SCRIPT]: script });
  expect(readPrivateStartup1960(folder)).toMatchObject({ relative: SCRIPT, config: CONFIG });

  const both = testFolder({ [SCRIPT]: script, [SIDECAR]: JSON.stringify({ ...CONFIG, id: "first" }) });
  expect(readPrivateStartup1960(both)).toMatchObject({ relative: SIDECAR, config: { id: "first" } });
});

test("the script can't end the element that holds it", () => {
  expect(startupScript1501({ ...CONFIG, id: "</script>\u2028" })).toContain('"\\u003c/script>\\u2028"');
});

test("a public or foreign script is no private start configuration", () => {
  for (const script of ["__KF_PRIVATE_STARTUP_1501__ = null;\n", `alert(1);${startupScript1501(CONFIG)}`]) {
    expect(() => readPrivateStartup1960(testFolder({ [SCRIPT]: script }))).toThrow("nicht eindeutig lesbar");
  }
  expect(() => readPrivateStartup1960(testFolder({ [SIDECAR]: " ".repeat(16_385) }))).toThrow("zu groß");
  expect(() => readPrivateStartup1960(testFolder())).toThrow("ENOENT");
});
