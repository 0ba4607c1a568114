import { expect, test } from "vitest";
import { findLostClasses, wordsOf } from "./check-styles";

test("finds the styles whose elements have lost their class", () => {
  const words = wordsOf([
    '<ul className={isOpen ? "list is-open" : "list"}>',
    'const names = ["first-row"];',
  ]);
  const styles = `
    .list { gap: 0.5rem;
      > .first-row:not(.is-open, .second-row) { width: 1.5em; } }
    /* Once there was a .third-row { } */
    @media (min-width: 20.5em) { .last-row::after { content: ".none"; } }`;
  expect(findLostClasses(styles, words)).toEqual([
    { line: 3, name: "second-row" },
    { line: 5, name: "last-row" },
  ]);
});
