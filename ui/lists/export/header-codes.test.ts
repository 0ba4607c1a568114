import { expect, test } from "vitest";
import { normalizePrintTemplate1200 } from "../../../records/settings/print-template";
import { headerCodes } from "./header-codes";

function codes(...texts: string[]): string {
  const { lines } = normalizePrintTemplate1200({ version: 3, lines: texts.map((text) => ({ text })) });
  return headerCodes({ lines, title: "Sammlung", hasLeftLogo: false, hasRightLogo: true });
}

test("a header names the collection and its maker where the person wrote nothing", () => {
  expect(codes("")).toBe('&L&G&C&"Calibri,Regular"&12Sammlung\n&"Calibri,Regular"&12Velquor Software&R&G');
});

test("what a person writes never becomes a code", () => {
  expect(codes("Rock & Pop")).toContain("&K172B3ARock && Pop\n");
  // Cut where a sign would be halved, and too long for all lines: the short form begins with a digit.
  const title = `1985 ${"&".repeat(40)}`;
  const long = codes(title, "x".repeat(65), "y".repeat(65), "z".repeat(65));
  expect(long).toBe(`&L&G&C&"Calibri,Bold"&14 1985 ${"&".repeat(60)}\n&10Velquor Software&R&G`);
});
