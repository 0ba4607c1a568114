/** How the parts of a workbook point to each other. */
import { readXml, type XmlParts } from "./read-xml";

export interface Relationship {
  type: string;
  /** The part that it points to. */
  target: string;
}

/** Programs add properties and drawings to every workbook, also when there is nothing in them; nobody reads them. */
const KNOWN_TYPE =
  /\/(?:officeDocument|worksheet|styles|sharedStrings|core-properties|extended-properties|custom-properties|theme|printerSettings|drawing|vmlDrawing|image|thumbnail|sheetMetadata|workbookmetadata)$/;

/** What people put into a workbook beside its cells. No import takes it, and they may want to take it out. */
const refused: Readonly<Record<string, string>> = {
  calcChain: "Die Mappe enthält Formeln.",
  hyperlink: "Die Mappe enthält Links.",
  comments: "Die Mappe enthält Notizen oder Kommentare zu Zellen.",
  threadedComment: "Die Mappe enthält Notizen oder Kommentare zu Zellen.",
  table: "Die Mappe enthält eine formatierte Tabelle.",
};

/** By their id, in the order of the part; targets are seen from the part that they belong to. */
export function readRelationships(parts: XmlParts, name: string, base: string): Map<string, Relationship> {
  const relationships = new Map<string, Relationship>();
  readXml(parts, name, {
    open(element) {
      if (element.name !== "Relationship") return;
      const [id = "", type = "", target = ""] = ["Id", "Type", "Target"].map(element.attribute);
      const isExternal = element.attribute("TargetMode") === "External";
      if (id === "" || relationships.has(id) || isExternal || target === "" || !KNOWN_TYPE.test(type)) {
        const cause = refused[type.slice(type.lastIndexOf("/") + 1)];
        throw new Error(["Externe oder nicht unterstützte XLSX-Verknüpfung", cause ?? []].flat().join("\n"));
      }
      relationships.set(id, { type, target: resolvePartPath(base, target) });
    },
  });
  return relationships;
}

export function resolvePartPath(base: string, target: string): string {
  if (target.startsWith("/")) return target.slice(1);
  const unsafe = () => new Error("Unsicherer XLSX-Verweis");
  if (/[:\\?#\0]/.test(target)) throw unsafe();
  const path = base.split("/").slice(0, -1);
  for (const segment of target.split("/")) {
    if (segment === "..") {
      if (path.pop() === undefined) throw unsafe();
    } else if (segment !== "" && segment !== ".") {
      path.push(segment);
    }
  }
  return path.join("/");
}
