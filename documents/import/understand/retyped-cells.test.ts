import { expect, test } from "vitest";
import { couldBecome, readTruth } from "./retyped-cells";
import { typedTime } from "./retyped-times";

test.each<[original: string, found: readonly string[]]>([
  ["0047", ["47"]],
  [" 47 ", ["47"]],
  ["1E5", ["100000", "1,00E+05"]],
  ["1,5", ["1.5"]],
  ["4006408123456", ["4,00641E+12"]],
  ["12345678901234567", ["1.23456789012346E+016"]],
  ["3:07", ["03:07", "03:07:00", "03:07:00 AM", "1899-12-31T03:07:00"]],
  ["0:47", ["12:47:00 AM"]],
  ["61:30", ["61:30:00", "1900-01-02T13:30:00"]],
  ["0:00", ["00:00:00", "1899-12-31"]],
  ["24:00", ["24:00:00", "1900-01-01"]],
  ["1-2", ["01. Feb", "2-Jan", "01-févr", "2027-02-01"]],
  ["2-05", ["02. Mai", "5-Feb"]],
  ["19.05", ["19. Mai"]],
  ["1985-03", ["Mrz 85", "Mar-85", "1985-03-01"]],
  ["1985-03-12", ["12.03.1985", "3/12/1985"]],
  ["März 1985", ["Mrz 85", "01.03.1985"]],
  ["True", ["TRUE", "WAHR", "true"]],
  ["a\r\nb\x07\tc", ["a\nbc"]],
])("a program may make of %j what nobody typed", (original, found) => {
  for (const text of found) expect([text, couldBecome(original, text)]).toEqual([text, true]);
});

test.each([
  ["47", "0047"],
  ["47", "48"],
  ["4006408123456", "4006408123457"],
  ["19.05", "19.1"],
  ["3:07", "3:08"],
  ["3:07", "00:03:07"],
  ["12:31", "1899-12-31T03:08:00"],
  ["1:30", "1:30:00"],
  ["3/4", "4/3"],
  ["1-2", "03. Feb"],
  ["12.03.1985", "03.12.1985"],
  ["1985-03", "1985-03-12"],
  ["12.03.1885", "12.03.1985"],
  ["1885-03", "1985-03-01"],
  ["1234567890123456", "1234567890123457"],
  ["true", "FALSE"],
  ["Abba", "ABBA"],
  ["Abba ", "Abba"],
  ["0", ""],
])("who makes %j to %j has changed it", (original, found) => {
  expect(couldBecome(original, found)).toBe(false);
});

test("times are read as they were typed", () => {
  expect(["03:08:00 AM", "04:11", "1899-12-31T00:47:00"].map((text) => typedTime(text, "3:07"))).toEqual([
    "3:08",
    "4:11",
    "0:47",
  ]);
  expect(["02:11:00", "1899-12-31T02:11:00"].map((text) => typedTime(text, "1:30:00"))).toEqual([
    "2:11:00",
    "2:11:00",
  ]);
  expect(typedTime("12:12:40 AM", "00:12:35")).toBe("00:12:40");
});

test("truth values are known in every language", () => {
  const words = ["true", "WAHR", "WAAR", "VRAI", "VERDADERO", "VERDADEIRO", "ИСТИНА", "ΑΛΗΘΗΣ"];
  expect(words.map(readTruth)).toEqual(words.map(() => true));
  expect(["FALSCH", "ЛОЖЬ", "vielleicht"].map(readTruth)).toEqual([false, false, undefined]);
});
