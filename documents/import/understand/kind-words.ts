/** What people and other programs write for the kind of a medium, such as "2xLP, Album" or "Compact Disc". */
import type { MediaKind } from "../../../records/kinds";
import type { MediaRecord, RecordFormat } from "../../../records/record";
import { foldText } from "../../../shared/text";
import { kindWords } from "../../../texts/list-words";

/** Folded, with blanks around each word and number. */
function bareWords(text: string): string {
  const apart = text
    .replace(/["″”“]|''/g, " inch ")
    .replace(/\d+/g, " $& ")
    .replace(/(?<=\d +)[x×]/gi, " ");
  return ` ${foldText(apart)} `;
}

/** The longest first: a "Video cassette" is no cassette. */
const kindsByWord = Object.entries(kindWords satisfies Record<MediaKind, readonly string[]>)
  .flatMap(([kind, words]) => words.map((word) => [bareWords(word), kind as MediaKind] as const))
  .sort(([one], [other]) => other.length - one.length);

/** Stands before the medium now and then. */
const BEFORE_MEDIUM = /^\s*(?:Box(?: ?Set)?|Album)\s*[,+]/i;

/** What comes first is the medium; what follows describes it or came along with it. */
export function parseKindName(text: string): MediaKind | undefined {
  const [first = ""] = text.replace(BEFORE_MEDIUM, "").split(/[,;+(]/);
  let rest = bareWords(first);
  // There are such CDs as well: only alone do these words mean a record.
  if (/^ (?:single|ep)s? $/.test(rest)) return "Schallplatte";
  const kinds = new Set<MediaKind>();
  for (const [word, kind] of kindsByWord) {
    if (!rest.includes(word)) continue;
    kinds.add(kind);
    rest = rest.replaceAll(word, " ");
  }
  return kinds.size === 1 ? [...kinds][0] : undefined;
}

/** "2xLP", "Box 5 CD" and "CD x2", but not "12 inch" or "45 RPM". */
const COUNT =
  /(?<!\d)(\d{1,2})(?:er)? ?(?:[x×]|-?(?:(?:SA)?CD|LP|MC|Dis[ckq]|Vinyl|Platte|Kassette|Cass))|[x×] ?(\d{1,2})\s*$/i;

/** What else such words say of a medium, whether or not its kind is known. */
export function formatInWords(
  text: string,
): Partial<Pick<MediaRecord, "format" | "discs" | "record_format">> {
  const [, before, behind] = COUNT.exec(text) ?? [];
  const discs = Number(before ?? behind ?? (/^(?:Doppel|Double)/i.test(text) ? 2 : 0));
  const size = sizeOfRecord(text);
  return { format: text, ...(discs > 0 && { discs }), ...(size && { record_format: size }) };
}

/** Where the words don't name the format, the size does. */
function sizeOfRecord(text: string): RecordFormat | undefined {
  const inches = / (7|12) (?:inch|zoll) /.exec(bareWords(text))?.[1];
  if (!inches || /\b(?:LP|EP)\b/.test(text)) return undefined;
  if (inches === "7") return "single";
  return /\bAlbum\b/i.test(text) ? "lp" : "maxi";
}
