import { beforeEach, expect, test } from "vitest";
import { showFieldNumbers } from "../root/field-numbers-run";
import { fieldPhraseNumbers1988 } from "../root/field-phrases";
import "../base/theme/theme.css";
import "./field-numbers.css";

const STORE = "kf-field-number-identities1988";

beforeEach(() => {
  localStorage.removeItem(STORE);
  document.documentElement.dataset.fieldNumbers = "true";
  return () => document.body.replaceChildren();
});

const codes = () =>
  [...document.body.querySelectorAll<HTMLElement>("[id]")].map(
    ({ dataset, id }) => `${id} ${dataset.fieldCode ?? `(${dataset.fieldCovered1988})`}`,
  );

test("the numbers of the labels are the ones that people wrote down", () => {
  const phrases = [...fieldPhraseNumbers1988.keys()];
  const first = phrases.slice(0, 663);
  expect(first).toEqual([...first].sort());
  const known = Object.entries({
    Abbrechen: 4,
    Album: 20,
    "A–Z": 64,
    Entwicklungshistorie: 179,
    Fach: 196,
    "Feldnummern und Feldhilfe": 204,
    Interpret: 271,
    "Lesbare Quellen öffnen": 323,
    Medium: 361,
    Rückseite: 480,
    Speichern: 519,
    Suchen: 552,
    Titel: 567,
    Zurück: 649,
    Zählwerkformat: 654,
    Überspringen: 663,
    Katalogeinträge: 666,
  });
  expect(known.map(([phrase]) => [phrase, fieldPhraseNumbers1988.get(phrase)])).toEqual(known);
});

test("controls keep their numbers in every language and after a restart", () => {
  const back = { de: "Zurück", en: "Back", el: "Πίσω" };
  const kind = { de: "Medium", en: "Format", el: "Μέσο" };
  const seen = (["de", "en", "el"] as const).map((language) => {
    document.body.innerHTML = `
      <button id="phone" data-field-id1988="3368" data-field-key1988="kf">KF · Android</button>
      <button id="desktop" data-field-id1988="3368" data-field-key1988="diz">DI-Z · Windows</button>
      <button id="back">${back[language]}</button>
      <label id="kind" data-field-id1988="3132">${kind[language]}</label>
      <button id="entry" data-field-id1988="3070">x<span class="menu-entry-number1203">2.1.1</span></button>
      <label id="fixed" data-field-code="2.1.8"><input id="box" type="checkbox" data-field-id1988="3068"></label>
      <fieldset id="group" data-field-id1988="3180">
        <input id="one" data-field-id1988="3182"><input id="two" data-field-id1988="3182" data-field-key1988="two">
      </fieldset>`;
    if (language === "en") document.body.prepend(document.getElementById("desktop") as HTMLElement);
    const end = showFieldNumbers({ language, section: "6.2", pages: [document] });
    const found = codes().sort();
    end();
    const left = "[data-field-auto1950], .field-badge1988, [style]:not([style=''])";
    expect(document.querySelectorAll(left)).toHaveLength(0);
    return found;
  });
  expect(seen[0]).toEqual([
    "back 6.2.749",
    "box (2.1.8)",
    "desktop 6.2.3368.1",
    "entry 2.1.1",
    "fixed 2.1.8",
    "group 6.2.3180",
    "kind 6.2.461",
    "one 6.2.3182",
    "phone 6.2.3368",
    "two 6.2.3182.1",
  ]);
  expect(seen).toEqual([seen[0], seen[0], seen[0]]);
});

test("what was stored and is no number is given anew", () => {
  localStorage.setItem(STORE, '{"8.1.3000":{"3000|a|":-1,"3000|b|":0,"3000|c|":"1"},"8.1.3001":[]}');
  document.body.innerHTML = [..."abc"]
    .map((key) => `<button id="${key}" data-field-id1988="3000" data-field-key1988="${key}"></button>`)
    .join("");
  const end = showFieldNumbers({ language: "de", section: "8.1", pages: [document] });
  expect(codes()).toEqual(["a 8.1.3000.1", "b 8.1.3000", "c 8.1.3000.2"]);
  end();
});

test("numbers come with the controls, and nothing moves for them", async () => {
  document.body.innerHTML = `<div style="display: flex; width: 200px; overflow: auto">
    <button class="icon" data-field-id1988="3000">x</button><input data-field-id1988="3001">
    <label class="choice" data-field-id1988="3002"><input type="checkbox">y</label></div>`;
  const places = () =>
    [...document.querySelectorAll("div, button, input, label")].map((element) => {
      const { height, width, x, y } = element.getBoundingClientRect();
      return [x, y, width, height];
    });
  const line = document.body.firstElementChild as HTMLElement;
  const before = places();
  const end = showFieldNumbers({ language: "de", section: "8.1", pages: [document] });
  expect(places()).toEqual(before);
  expect(line.scrollWidth).toBe(line.clientWidth);
  const field = document.querySelector("input") as HTMLElement;
  const badge = document.querySelector(".field-badge1988") as HTMLElement;
  const distance = () => badge.getBoundingClientRect().x - field.getBoundingClientRect().x;
  expect([badge.textContent, distance()]).toEqual(["8.1.3001", 5]);

  // It stays with its field, also where others come in before it.
  field.parentElement?.insertAdjacentHTML("afterbegin", '<a id="new" data-field-id1988="3003">z</a>');
  await expect.poll(codes).toEqual(["new 8.1.3003"]);
  expect(distance()).toBe(5);
  // A row that shows another record is another row.
  document.getElementById("new")?.setAttribute("data-field-key1988", "other");
  await expect.poll(codes).toEqual(["new 8.1.3003.1"]);
  end();
});
