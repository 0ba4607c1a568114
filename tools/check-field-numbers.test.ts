import { expect, test } from "vitest";
import { findUnnumbered, freeFieldNumber } from "./check-field-numbers";

test("finds the controls that nobody could name", () => {
  const source = `
    <form>
      <button type="button">a</button>
      <button data-field-id1988="3001" /><a data-field-code="2.1.8" /><input {...input} />
      <label data-field-id1988={3002}><input /></label>
      <label><select /></label>
      <input />
    </form>`;
  const found = findUnnumbered("ui/screen.tsx", source).map(({ control, line }) => `${line} ${control}`);
  expect(found).toEqual(["3 button", "6 label", "7 input"]);
  const given = ["<CardButton field={3900} />", '<ActionButton id="3901" />', "const fields = [3902, 3903];"];
  expect(freeFieldNumber([source, ...given])).toBe(3904);
});
