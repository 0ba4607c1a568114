/** Reads the XML parts of a workbook without keeping them: each element is shown once, as it passes. */
import { SaxesParser, type SaxesTagNS } from "saxes";

interface XmlElement {
  /** Without its prefix. */
  name: string;
  /** The value of an attribute, by its name as it is written. */
  attribute(name: string): string | undefined;
  /** The value of an attribute that belongs to a namespace. */
  attributeIn(namespace: string, name: string): string | undefined;
}

interface XmlVisitor {
  open?(element: XmlElement): void;
  text?(text: string): void;
  close?(name: string): void;
}

export type XmlParts = ReadonlyMap<string, Uint8Array>;

const DAMAGED = "Beschädigtes XLSX-XML";
/** Workbooks have some ten levels. */
const DEEPEST = 100;

/** Fails for anything but plain, well-formed XML. */
export function readXml(parts: XmlParts, name: string, { open, text, close }: XmlVisitor = {}): void {
  const bytes = parts.get(name);
  if (!bytes) throw new Error(`XLSX-Teil fehlt: ${name}`);
  const source = decode(bytes);
  if (/<!\s*(?:DOCTYPE|ENTITY)/i.test(source)) throw new Error("XML-Entitäten sind nicht erlaubt");
  const parser = new SaxesParser({ xmlns: true, position: false });
  let fault: unknown;
  const guarded =
    <Argument>(visit: (argument: Argument) => void) =>
    (argument: Argument) => {
      try {
        visit(argument);
      } catch (error) {
        fault = error;
        throw error;
      }
    };
  let depth = 0;
  parser.on(
    "opentag",
    guarded((tag) => {
      depth += 1;
      // Each level makes all that stand in it slower to read.
      if (depth > DEEPEST) throw new Error(DAMAGED);
      open?.(elementOf(tag));
    }),
  );
  if (text) {
    parser.on("text", text);
    parser.on("cdata", text);
  }
  parser.on(
    "closetag",
    guarded((tag) => {
      depth -= 1;
      close?.(tag.local);
    }),
  );
  try {
    parser.write(source).close();
  } catch {
    throw fault ?? new Error(DAMAGED);
  }
}

function elementOf({ local, attributes }: SaxesTagNS): XmlElement {
  return {
    name: local,
    attribute: (name) => attributes[name]?.value,
    attributeIn: (namespace, name) =>
      Object.values(attributes).find(({ uri, local }) => uri === namespace && local === name)?.value,
  };
}

function decode(bytes: Uint8Array): string {
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    throw new Error(DAMAGED);
  }
}
