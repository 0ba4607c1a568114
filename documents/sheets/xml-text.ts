const ESCAPES: Readonly<Record<string, string>> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&apos;",
  // Readers take the plain character for a line feed.
  "\r": "&#13;",
};
const SPECIAL = /[&<>"'\0-\x08\x0b-\x1f\ufffe\uffff]/;
const ALL_SPECIAL = /[&<>"'\0-\x08\x0b-\x1f\ufffe\uffff]/g;

/** A text for the inside of XML; characters that XML can't hold are left out. */
export function escapeXlsxText(text: string): string {
  return SPECIAL.test(text) ? text.replace(ALL_SPECIAL, (character) => ESCAPES[character] ?? "") : text;
}

/** In texts of cells characters may stand as their codes, and so must what only looks like that. */
const CODED = /_x([\dA-Fa-f]{4})_/g;

/** One code may end with the line that the next one begins with. */
const LIKE_A_CODE = /_(?=x[0-9A-Fa-f]{4}_)/g;

export function decodeCellText(text: string): string {
  return text.includes("_x")
    ? text.replace(CODED, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)))
    : text;
}

export function escapeCellText(text: string): string {
  return escapeXlsxText(text.replace(LIKE_A_CODE, "_x005F_"));
}

/** The attributes of an element, each with a space in front; absent ones are left out. */
export function attributes(values: Readonly<Record<string, string | number | undefined>>): string {
  return Object.entries(values)
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => ` ${name}="${escapeXlsxText(String(value))}"`)
    .join("");
}

export function element(
  name: string,
  values: Readonly<Record<string, string | number | undefined>> = {},
  content = "",
): string {
  const start = `<${name}${attributes(values)}`;
  return content === "" ? `${start}/>` : `${start}>${content}</${name}>`;
}

/** "A" for 0, "Z" for 25, "AA" for 26. */
export function columnLetters(column: number): string {
  const last = String.fromCharCode(65 + (column % 26));
  return column < 26 ? last : columnLetters(Math.floor(column / 26) - 1) + last;
}

const OPEN_XML = "http://schemas.openxmlformats.org";
export const MAIN = `${OPEN_XML}/spreadsheetml/2006/main`;
export const RELATIONS = `${OPEN_XML}/officeDocument/2006/relationships`;
export const PACKAGE_RELATIONS = `${OPEN_XML}/package/2006/relationships`;
export const CONTENT_TYPES = `${OPEN_XML}/package/2006/content-types`;

export interface Relation {
  id: string;
  type: "officeDocument" | "worksheet" | "styles" | "vmlDrawing" | "image";
  target: string;
}

export function relationships(relations: readonly Relation[]): string {
  const entries = relations.map(({ id, type, target }) =>
    element("Relationship", { Id: id, Type: `${RELATIONS}/${type}`, Target: target }),
  );
  return element("Relationships", { xmlns: PACKAGE_RELATIONS }, entries.join(""));
}
