/** What people and other programs write for the kind of a medium, such as "2xLP, Album" or "Compact Disc". */
import type { MediaKind } from "../../../records/kinds";
import type { MediaRecord, RecordFormat } from "../../../records/record";
import { listOf } from "./headings";

/** These say the kind wherever they stand. "Kassette" doesn't: it may be a video. */
const telling: Readonly<Record<MediaKind, string>> = {
  CD: "CDs?, CD-?R, SACD, Compact ?Dis[ck]s?, Disque compact, Disco compacto, Компакт-диск",
  Schallplatte: `
    LPs?, Vinyls?, (?:Schall)?platten?, Schellack, Records?, Shellac, Flexi-disc, Lathe Cut,
    Vinyles?, Vinilos?, Vinil, Пластинка, Винил, Βινύλιο`,
  VC: `
    VHS(?:-C)?, Video ?[ck]assettes?, Videokassetten?, Videocass?ete, Cassettes? vid[eé]o,
    Видеокассета, Βιντεοκασέτα`,
  MC: `
    MCs?, (?:Musik|Audio)kassetten?, (?<!video[ -])(?:Muziek)?cassettes?(?! vid[eé]o), Cass, K7,
    Casete, Cassete, Аудиокассета, Κασέτα`,
  TB: `
    Tonb[aä]nd(?:er)?, Reel[- ]to[- ]reel, Open reel, Spoelenband, Bande magnétique,
    Cinta de bobina, Fita de bobina, Магнитная лента, Μαγνητοταινία`,
  MD: "MDs?, Mini-?dis[ck]s?",
  Buch: `
    Buch, Bücher, Books?, Boek(?:en)?, Livres?, Libros?, Livros?, Книг[аи], Βιβλί[οα], Comics?, Manga,
    Hardcover, Paperback, Taschenbuch, Gebunden, Broschiert, Broché, Relié, Tapa (?:dura|blanda)`,
};

const patterns = Object.entries(telling).map(
  ([kind, words]) =>
    [kind as MediaKind, new RegExp(`(?<!\\p{L})(?:${listOf(words).join("|")})(?!\\p{L})`, "iu")] as const,
);

/** Of a record, in inches. */
const SIZE = /(?<!\d)(7|10|12)[ -]?(?:["″”“]|''|inch|zoll)/i;
/** What a number before it doesn't count: sizes, speeds and the tracks of a tape. */
const UNIT =
  "inch|zoll|pouces|pulgadas|polegadas|rpm|u/?min|upm|tours?|t(?!\\p{L})|giri|(?<=33|45|78)er(?!\\p{L})|tra?c?k";
/** Only records are named by how fast they turn. */
const SPEED = /(?<!\d)(?:33|45|78)(?: ?(?:1\/3|⅓))? ?(?:rpm|u\/?min|upm|tours?|t|giri|er)(?!\p{L})/iu;
/** "Box 5 CD" and "CD x2". */
const COUNT_WITHIN =
  /(?<!\d)(\d{1,2}) ?[x×]?[ -]?(?:CDs?|LPs?|MCs?|Dis[ck]s?|Disques)(?!\p{L})|[x×] ?(\d{1,2})\s*$/iu;
/** "2xLP", "2 LP" and "Doppel-LP", but not "12 inch". */
const COUNT = new RegExp(
  `^\\s*(?:(\\d{1,2})(?: ?[x×] ?|[ -]?(?=\\p{L})(?!${UNIT}))|(?:Doppel|Double)[ -]?)`,
  "iu",
);

/** Stands before the medium now and then. */
const BEFORE_MEDIUM = /^\s*(?:Box(?: ?Set)?|Album)\s*[,+]/i;

/** What comes first is the medium; what follows describes it or came along with it. */
export function kindInWords(text: string): MediaKind | undefined {
  const [first = ""] = text
    .replace(BEFORE_MEDIUM, "")
    .replace(COUNT, "")
    .split(/[,;+(]/);
  const kinds = patterns.flatMap(([kind, pattern]) => (pattern.test(first) ? [kind] : []));
  if (kinds.length > 0) return kinds.length === 1 ? kinds[0] : undefined;
  return SIZE.test(first) || SPEED.test(first) || /^\s*(?:Single|EP)s?\s*$/i.test(first)
    ? "Schallplatte"
    : undefined;
}

/** What else such words say of a medium, whether or not its kind is known. */
export function formatInWords(
  text: string,
): Partial<Pick<MediaRecord, "format" | "discs" | "record_format">> {
  const [start, number] = COUNT.exec(text) ?? [];
  const [, before, behind] = (!start && COUNT_WITHIN.exec(text.split(/[,;+(]/)[0] ?? "")) || [];
  const discs = start ? Number(number ?? 2) : Number(before ?? behind ?? 0);
  const size = sizeOfRecord(text);
  return {
    format: text,
    ...(discs > 0 && { discs }),
    ...(size && { record_format: size }),
  };
}

/** Where the words don't name the format, the size does. */
function sizeOfRecord(text: string): RecordFormat | undefined {
  const inches = SIZE.exec(text)?.[1];
  if (!inches || inches === "10" || /\b(?:LP|EP)\b/.test(text)) return undefined;
  if (inches === "7") return "single";
  return /\bAlbum\b/i.test(text) ? "lp" : "maxi";
}
