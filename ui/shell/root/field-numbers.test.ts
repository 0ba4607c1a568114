/*
 * Parses each HTML sample in a detached element and passes its first child through text extraction
 * and key normalisation together, so a change to either shows up here.
 */
import { expect, test } from "vitest";
import { fieldLabelKey1988 } from "../../../shared/text";
import { fieldLabelText1988, fieldSection } from "./field-numbers";

test.each([
  ['<button aria-label="Favorit · Regen">x</button>', "favorit"],
  ['<input placeholder="Albumtitel">', "albumtitel"],
  ['<label> Laut<b>stärke</b> <input value="5"><output>50 %</output></label>', "lautstärke"],
  ["<button><svg><title>x</title></svg><small>2.1</small></button>", ""],
])("the label of %s is %j", (html, label) => {
  const page = document.createElement("div");
  page.innerHTML = html;
  expect(fieldLabelKey1988(fieldLabelText1988(page.firstElementChild as Element))).toBe(label);
});

test("a page of no section has the last one", () => {
  // The first page has an entry of its own; the second has none and falls back.
  expect([fieldSection("media-overview"), fieldSection("radio1980")]).toEqual(["4.2", "8.1"]);
});
