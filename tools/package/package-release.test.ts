import { expect, test } from "vitest";
import { requireServer } from "./package-release";

test("a release that could never be updated isn't made", () => {
  expect(() => requireServer("https://updates.example.invalid")).toThrow("updateOrigin");
  requireServer("https://updates.example.org");
});
