/** Gives every control its number, for as long as somebody wants to see the numbers. */
import { fieldLabelKey1988 } from "../../../shared/text";
import { musicTexts } from "../../../texts/music";
import { translateChain, translateKey, translateSettingsText } from "../../../texts/translate";
import { readFieldIdentities } from "./field-identities";
import { fieldLabelText1988 } from "./field-numbers";
import { fieldPhraseNumbers1988 } from "./field-phrases";

/** The music texts that lend their phrase's number to what they are in other languages. */
export const fieldNumberedKeys1988: readonly string[] = [...musicTexts.keys()];

const CONTROLS =
  "[data-field-id1988], button, a, summary, label, legend, input, select, textarea, output, progress, meter";
/** Styles can write nothing into these, so that their number needs an element of its own. */
const FIELDS = "input, select, textarea, progress, meter, img, canvas";
const COVERED = "input, select, textarea, progress, meter, label";
const INPUTS = "input, select, textarea";
/** It is drawn many times a second. */
const RESTLESS = ".audio-spectrum, .field-badge1988";
const MENU_ENTRY = /^\d+(\.\d+)+$/;

/** In some languages their labels are also those of others: the kind of a medium is called like its format. */
const phrasesOfFields: Readonly<Record<string, string>> = {
  3119: "Rückseite",
  3132: "Medium",
  3208: "Medium",
  3250: "Rückseite",
  3387: "Medium",
  "3740/kind": "Medium",
};

/** Which phrase a label stands for in one language. Where two phrases share a translation, the later one has it. */
function fieldLabels(language: string): ReadonlyMap<string, number> {
  const labels = new Map<string, number>();
  for (const [phrase, number] of fieldPhraseNumbers1988) {
    for (const text of [phrase, translateChain(language, phrase), translateSettingsText(language, phrase)]) {
      labels.set(fieldLabelKey1988(text), number);
    }
  }
  for (const key of fieldNumberedKeys1988) {
    const number = fieldPhraseNumbers1988.get(translateKey("de", key));
    if (number !== undefined) labels.set(fieldLabelKey1988(translateKey(language, key)), number);
  }
  return labels;
}

interface Surroundings {
  /** The number of the control that all this lies in. */
  code: string;
  keys: string;
  dialog: string;
}

/** What came since the last frame. */
interface Waiting {
  frame: number;
  parts: Set<Element>;
}

const NOWHERE: Surroundings = { code: "", keys: "", dialog: "" };

interface FieldNumbersOptions {
  language: string;
  section: string;
  /** The main window's page, and those of the windows that it fills. */
  pages: readonly Document[];
}

/** Numbers what is there and what comes, until the returned function is called. */
export function showFieldNumbers({ language, pages, section }: FieldNumbersOptions): () => void {
  const labels = fieldLabels(language);
  const identities = readFieldIdentities();
  const waiting = new Map<Document, Waiting>();
  const raised = new Set<HTMLElement>();
  let badges = 0;

  function scan(parts: Iterable<Element>): void {
    const known = new Map<Element, Surroundings>();
    for (const part of parts) {
      if (!part.isConnected) continue;
      const inside = part.querySelectorAll<HTMLElement>(CONTROLS);
      for (const control of part.matches(CONTROLS) ? [part as HTMLElement, ...inside] : inside) {
        const code = number(control, around(control.parentElement, known));
        if (code && control.matches(FIELDS) && !control.dataset.fieldBadge1988) addBadge(control, code);
      }
    }
    identities.save();
  }

  /** Only what is new is looked at, once for each frame: a list brings some rows with every turn of the wheel. */
  function scanSoon(page: Document, changes: readonly MutationRecord[]): void {
    const parts = changes.flatMap(newParts);
    const view = page.defaultView;
    if (parts.length === 0 || !view) return;
    const known = waiting.get(page);
    if (known) {
      for (const part of parts) known.parts.add(part);
      return;
    }
    const all = new Set(parts);
    const frame = view.requestAnimationFrame(() => {
      waiting.delete(page);
      scan(all);
    });
    waiting.set(page, { frame, parts: all });
  }

  function around(element: Element | null, known: Map<Element, Surroundings>): Surroundings {
    if (!element) return NOWHERE;
    const found = known.get(element);
    if (found) return found;
    const outer = around(element.parentElement, known);
    const { fieldCode, fieldKey1988: key } = (element as HTMLElement).dataset;
    const surroundings = {
      code: (fieldCode && isOneThing(element) && fieldCode) || outer.code,
      keys: key === undefined ? outer.keys : outer.keys ? `${outer.keys}/${key}` : key,
      dialog: element.matches("dialog, [role=dialog]") ? (element.getAttribute("class") ?? "") : outer.dialog,
    };
    known.set(element, surroundings);
    return surroundings;
  }

  /** The control's number, or nothing where it shows none of its own. */
  function number(control: HTMLElement, { code: covering, dialog, keys }: Surroundings): string | undefined {
    const {
      fieldAuto1950,
      fieldCode,
      fieldId1988: id,
      fieldIdentity1988,
      fieldKey1988: key,
    } = control.dataset;
    if (fieldCode && !fieldAuto1950) return fieldCode;
    if (covering && control.matches(COVERED)) {
      control.dataset.fieldCovered1988 = covering;
      return undefined;
    }
    const allKeys = key === undefined ? keys : keys ? `${keys}/${key}` : key;
    const identityOf = (name: string) => `${name}|${allKeys}|${dialog}`;
    // Most are known already, and their label needn't be read again.
    if (id && fieldIdentity1988 === identityOf(id)) return fieldCode;
    const ownPhrase = phrasesOfFields[`${id}/${key}`] ?? phrasesOfFields[`${id}`] ?? "";
    const phrase =
      fieldPhraseNumbers1988.get(ownPhrase) ?? labels.get(fieldLabelKey1988(fieldLabelText1988(control)));
    if (!id && phrase === undefined) return undefined;
    const identity = identityOf(id || `${control.tagName}:${phrase}`);
    if (fieldIdentity1988 === identity) return fieldCode;

    const entry = control.querySelector(".menu-entry-number1203")?.textContent?.trim() ?? "";
    const own = phrase === undefined ? id : 100 + phrase;
    const code = identities.codeOf(MENU_ENTRY.test(entry) ? entry : `${section}.${own}`, identity);
    Object.assign(control.dataset, { fieldIdentity1988: identity, fieldCode: code, fieldAuto1950: "true" });
    return code;
  }

  function addBadge(field: HTMLElement, code: string): void {
    const parent = field.parentElement;
    if (!parent) return;
    if (getComputedStyle(parent).position === "static" && !parent.style.position) {
      parent.style.position = "relative";
      raised.add(parent);
    }
    const badge = field.ownerDocument.createElement("span");
    badge.className = "field-badge1988";
    badge.ariaHidden = "true";
    badge.textContent = code;
    // The styles hold it to its field, wherever that goes.
    badges += 1;
    const anchor = `--field-${badges}`;
    field.style.setProperty("anchor-name", anchor);
    badge.style.setProperty("position-anchor", anchor);
    // At the end, where React looks for none of its own.
    parent.append(badge);
    field.dataset.fieldBadge1988 = "true";
  }

  const observers = pages.map((page) => {
    const observer = new MutationObserver((changes) => scanSoon(page, changes));
    observer.observe(page.documentElement, {
      childList: true,
      subtree: true,
      attributeFilter: ["data-field-id1988", "data-field-key1988"],
    });
    scan([page.documentElement]);
    return observer;
  });

  return () => {
    for (const observer of observers) observer.disconnect();
    for (const [page, { frame }] of waiting) page.defaultView?.cancelAnimationFrame(frame);
    identities.end();
    for (const page of pages) clean(page);
    for (const parent of raised) parent.style.position = "";
  };
}

/** A field and what stands around it. The number of a whole group says nothing of the fields in it. */
function isOneThing(element: Element): boolean {
  return element.matches("label") || element.querySelectorAll(INPUTS).length < 2;
}

/** What came, or stands for something else now. */
function newParts({ addedNodes, target, type }: MutationRecord): Element[] {
  if ((target as Element).closest(RESTLESS)) return [];
  if (type === "attributes") return [target as Element];
  const elements = [...addedNodes].filter((node): node is Element => node.nodeType === Node.ELEMENT_NODE);
  return elements.filter((element) => !element.matches(RESTLESS));
}

function clean(page: Document): void {
  for (const badge of page.querySelectorAll(".field-badge1988")) badge.remove();
  const marked = "[data-field-auto1950], [data-field-covered1988], [data-field-badge1988]";
  for (const { dataset, style } of page.querySelectorAll<HTMLElement>(marked)) {
    if (dataset.fieldBadge1988) style.removeProperty("anchor-name");
    if (dataset.fieldAuto1950) delete dataset.fieldCode;
    delete dataset.fieldAuto1950;
    delete dataset.fieldIdentity1988;
    delete dataset.fieldCovered1988;
    delete dataset.fieldBadge1988;
  }
}
