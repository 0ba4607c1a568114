/**
 * Finds the controls without a field number: nobody could name them in a question. A field within its label needs none,
 * nor does what is seen before there are settings.
 */
import { type ESTree, parseSync, Visitor } from "vite";

const CONTROLS = new Set(["a", "button", "input", "label", "select", "summary", "textarea"]);
const FIELDS = new Set(["input", "select", "textarea"]);
const NUMBERS = new Set(["data-field-id1988", "data-field-code"]);
const WITHOUT_SETTINGS = /^ui\/shell\/(frame\/(first-start\/|start-failure)|base\/theme\/testing\/)/;
/** Lower ones belong to controls that may come back. */
const FIRST_NUMBER = 3900;

interface UnnumberedControl {
  line: number;
  control: string;
}

export function findUnnumbered(path: string, source: string): UnnumberedControl[] {
  if (WITHOUT_SETTINGS.test(path)) return [];
  const found: UnnumberedControl[] = [];
  let labels = 0;
  new Visitor({
    JSXElement({ openingElement, start }) {
      const control = nameOf(openingElement);
      const isCovered = labels > 0 && FIELDS.has(control);
      if (CONTROLS.has(control) && !isCovered && !openingElement.attributes.some(mayNumber)) {
        found.push({ line: source.slice(0, start).split("\n").length, control });
      }
      if (control === "label") labels += 1;
    },
    "JSXElement:exit"({ openingElement }) {
      if (nameOf(openingElement) === "label") labels -= 1;
    },
  }).visit(parseSync(path, source).program);
  return found;
}

const nameOf = ({ name }: ESTree.JSXOpeningElement) => (name.type === "JSXIdentifier" ? name.name : "");

/** What is handed on from outside may hold a number. */
function mayNumber(attribute: ESTree.JSXAttributeItem): boolean {
  if (attribute.type === "JSXSpreadAttribute") return true;
  return attribute.name.type === "JSXIdentifier" && NUMBERS.has(attribute.name.name);
}

/** The first one that stands nowhere yet, whatever the property is called that hands it on. */
export function freeFieldNumber(sources: readonly string[]): number {
  const taken = new Set(sources.flatMap((source) => source.match(/\b\d{4}\b/g) ?? []));
  let number = FIRST_NUMBER;
  while (taken.has(String(number))) number += 1;
  return number;
}
