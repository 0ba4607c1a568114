import { win32 } from "node:path";
import { expect, test } from "vitest";
import { relativeMusicRoots, resolveMusicRoots } from "./music-roots";

const PROGRAM = "C:\\Klangfach";

test("only folders inside the program folder get a relative form", () => {
  const settings = {
    primaryRoot: "c:\\KLANGFACH\\Musik\\Rock",
    fallbackRoot: PROGRAM,
    additionalRoot: "C:\\Klangfach\\..Musik",
    indexed1990Root: "Musik",
  };
  expect(relativeMusicRoots(settings, PROGRAM, win32)).toEqual({
    primaryRoot: "Musik/Rock",
    fallbackRoot: ".",
    additionalRoot: "..Musik",
  });
  const outside = { primaryRoot: "D:\\Musik", fallbackRoot: "C:\\", additionalRoot: "C:\\Klangfach2" };
  expect(relativeMusicRoots(outside, PROGRAM, win32)).toEqual({});
});

test("relative folders follow the program folder, and none leads out of it", () => {
  const settings = { portableRoots: { primaryRoot: "Musik/Rock", fallbackRoot: "." } };
  expect(resolveMusicRoots(settings, "E:\\Neu", win32)).toEqual({
    primaryRoot: "E:\\Neu\\Musik\\Rock",
    fallbackRoot: "E:\\Neu",
  });
  for (const way of ["C:/x", "a//b", "a/../b", "./a", "a\\b", "a\nb", "", 7, "x".repeat(32761)]) {
    expect(resolveMusicRoots({ portableRoots: { primaryRoot: way } }, PROGRAM, win32)).toEqual({});
  }
  expect(resolveMusicRoots({}, PROGRAM, win32)).toEqual({});
});
