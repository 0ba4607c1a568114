/**
 * What a file says of a medium. It may stand in several lines, and people correct only one of them: who edits one line
 * means the whole medium.
 */
import type { BookDetails, MediaRecord, ReleaseIdentifier } from "../../../records/record";
import type { AlbumFields, ImportCandidate } from "../candidate";
import { shownBarcodes } from "../understand/album-cells";
import { withShownAuthor, withShownBarcodes, withStoredFields } from "../understand/edited-cells";
import { sameTextIn } from "../understand/retyped-cells";
import { saysMore } from "./exported-fields";
import { differingDetails, editedPackaging, isOfToday } from "./passed-over";

interface SettledAlbum {
  album: AlbumFields;
  /** Fields with words that aren't understood. */
  unread: readonly string[];
  /** Fields in which lines differ, though nothing that is compared with the medium shows it. */
  uneven: readonly string[];
  /** Those of them of which nobody can tell which line was edited. */
  doubts: readonly Doubt[];
}

/** Only the person knows what a medium really says here. */
export interface Doubt {
  field: string;
  /** Of the details of a book or a video cassette those that differ. */
  details?: readonly string[];
  /** What the lines say, in their order. */
  values: readonly unknown[];
}

/** What lines say of a field, as often as they say it. */
type Same = readonly unknown[];

export function settleAlbum(candidate: ImportCandidate, target: MediaRecord | undefined): SettledAlbum {
  const settled = settleLines(candidate, target);
  const packaging = candidate.packagingWords && editedPackaging(candidate, target);
  if (!packaging) return settled;
  if (packaging === "unknown") return { ...settled, unread: ["packaging"] };
  return { ...settled, album: { ...settled.album, packaging } };
}

function settleLines(candidate: ImportCandidate, target: MediaRecord | undefined): SettledAlbum {
  const { isRetyped, others = [], elsewhere = [], confirmed } = candidate;
  const album = target && isRetyped ? withStoredFields(target, candidate.album) : candidate.album;
  const further = [...others, ...elsewhere].flatMap((other) => Object.entries(other));
  if (further.length === 0) return { album, unread: [], uneven: [], doubts: [] };
  const isSame = sameTextIn(candidate);
  const isOlder = !target || (candidate.identifiersComplete && !isOfToday(target, candidate));
  const settled: Record<string, unknown> = { ...album };
  const uneven: string[] = [];
  const doubts: Doubt[] = [];
  for (const [field, lines] of Map.groupBy(further, ([name]) => name)) {
    const stored = album[field as keyof AlbumFields];
    const first = field === "identifiers" ? shownBarcodes(stored as ReleaseIdentifier[]) : stored;
    const values = [first, ...(confirmed?.has(field) ? [first] : []), ...lines.map(([, value]) => value)];
    const said: Same[] = [...Map.groupBy(values.filter(Boolean), (value) => JSON.stringify(value)).values()];
    const news = new Set(said.filter(([value]) => !target || saysMore(target, field, value, isSame)));
    if (news.size === 0) continue;
    // What a medium says that is as it was when the file was written, nobody has edited.
    const isOriginal = !isOlder && news.size < said.length;
    const found = isOriginal ? [...news] : findEdited(said, news);
    // Whoever goes on with a file that has come in before has the former text in its other lines.
    const isFormer = isOlder && said.length === 2 && news.size === 1 && found.some((same) => news.has(same));
    const asked = target && isFormer ? said : found;
    const unasked = !target || asked.length > 1 ? settleUnasked(field, said) : undefined;
    if (unasked) {
      settled[field] = unasked[0];
      continue;
    }
    // In lists of other people no line is known to be the older one.
    const [edited, ...more] = candidate.isForeign ? said : asked;
    const storedAs = ([value]: Same) =>
      field === "identifiers" ? withShownBarcodes(stored, value as ReleaseIdentifier[], isSame) : value;
    if (more.length > 0) doubts.push(doubtOf(field, said.map(storedAs)));
    else if (edited) settled[field] = storedAs(edited);
    const isCompared = target && edited && more.length === 0 && news.has(edited);
    if (!isCompared) uneven.push(field);
  }
  if (settled.book) settled.book = withShownAuthor(settled, isSame) as BookDetails;
  return { album: settled, unread: [], uneven, doubts };
}

const pictures: ReadonlySet<string> = new Set(["cover", "cover_source", "cover_back", "cover_back_source"]);

/**
 * Who puts two exports together has lines of two ages, and can't say which of these values counts. The first picture does,
 * and what tells the age is that of the newer line.
 */
function settleUnasked(field: string, said: readonly Same[]): Same | undefined {
  if (pictures.has(field)) return said[0];
  if (field !== "version" && field !== "synced_at") return undefined;
  const ageOf = ([value]: Same) => value as string | number;
  return said.reduce((newest, same) => (ageOf(same) > ageOf(newest) ? same : newest));
}

function doubtOf(field: string, values: readonly unknown[]): Doubt {
  if (field !== "book" && field !== "video") return { field, values };
  const [first, ...others] = values as readonly object[];
  const details = new Set(others.flatMap((other) => differingDetails(first, other)));
  return { field, details: [...details], values };
}

/**
 * Of several lines the one was edited that says otherwise than all others. Where more than one does, those that the medium
 * says as well have come in before.
 */
function findEdited(said: readonly Same[], news: ReadonlySet<Same>): readonly Same[] {
  const [usual, ...more] = said.length > 1 ? said.filter((same) => same.length > 1) : [];
  const rare = usual && more.length === 0 ? said.filter((same) => same !== usual) : said;
  return rare.length > 1 ? rare.filter((same) => news.has(same)) : rare;
}
