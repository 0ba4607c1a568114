/*
 * Pins the rules for music folders and for paths below them: in what form a folder is kept, which
 * values are refused with which message, and how a joined path takes its separators from the
 * folder. Cases that need the rules of Linux itself run through `linuxTest`.
 */
import { expect, test } from "vitest";
import { linuxTest } from "../host/testing/linux-test";
import { absolute, isInside, joinPath, pathKey, relative } from "./paths";

const invalid = "Invalid music folder";
const special = "An absolute ordinary folder is required";

// The last separator goes unless it belongs to the root, as in "M:\" or a share's own
// "\\server\music\".
test.each([
  ["M:\\", "M:\\"],
  ["M:\\Musik\\", "M:\\Musik"],
  ["m:/Musik//Pop/", "m:\\Musik\\Pop"],
  ["\\\\server\\music\\", "\\\\server\\music\\"],
  ["\\\\server\\music\\Pop\\", "\\\\server\\music\\Pop"],
])("the folder %s is kept as %s", (given, folder) => {
  expect(absolute(given)).toBe(folder);
});

linuxTest("folders of Linux keep their form, too", () => {
  expect([absolute("/"), absolute("/home/a/Musik/")]).toEqual(["/", "/home/a/Musik"]);
});

// A slash and 32,760 letters are one character above the limit.
test.each([
  ["", invalid],
  [null, invalid],
  ["/music\n", invalid],
  [`/${"a".repeat(32760)}`, invalid],
  ["M:\\Musik\\..\\Windows", invalid],
  ["Musik", special],
  ["M:", special],
  ["\\\\?\\C:\\Musik", special],
  ["\\\\.\\C:\\Musik", special],
])("%j is no music folder", (given, message) => {
  expect(() => absolute(given)).toThrow(message);
});

test.each([
  "",
  "/a.mp3",
  "\\a.mp3",
  "c:a.mp3",
  "a//b.mp3",
  "a\\/b.mp3",
  "./a.mp3",
  "a/../b.mp3",
  "a/b.mp3/",
  "a\0.mp3",
])("%j is no path below a music folder", (given) => {
  expect(() => relative(given)).toThrow("Invalid relative music path");
});

linuxTest("a file's path follows the rules of its folder", () => {
  expect(joinPath("M:\\", "Pop/ABBA\\a.mp3")).toBe("M:\\Pop\\ABBA\\a.mp3");
  expect(joinPath("/music", "Pop\\a.mp3")).toBe("/music/Pop/a.mp3");
  expect(pathKey("primary", "Pop\\a.mp3")).toBe(pathKey("primary", "Pop/a.mp3"));
  // "Musik2" merely begins like the folder, and "..a" is a name, not a step up.
  expect([
    isInside("M:\\Musik", "m:\\musik\\a.mp3"),
    isInside("M:\\Musik", "M:\\Musik"),
    isInside("M:\\Musik", "M:\\Musik2\\a.mp3"),
    isInside("/music", "/music/..a/b.mp3"),
    isInside("/music", "/other"),
  ]).toEqual([true, false, false, true, false]);
});
