/** What the user says about recordings: ratings, languages, genres, and the media that hold them. */
import { CodedError } from "../../shared/errors";
import { sameValue } from "../../shared/json";
import type { ManyUpdates, MusicArguments, MusicRecord1500 } from "../../shared/music";
import { MOST_QUEUED } from "../catalogue/catalogue";
import { checkpoint1970 } from "../lanes";
import { canonicalLanguages1501 } from "../languages";
import type { Library, MusicFields, MusicHandlers } from "../library";
import { arr, visitInTurns } from "../values";
import { isStage, type Ratings, ratingAfter, ratingOf, setRating } from "./ratings";
import type { SaveChanges } from "./save-changes";
import type { SharedLists } from "./sharing/shared-lists";

const MOST_VALUES = 1000;
const LONGEST_TEXT = 500;

export function createUpdates(
  library: Library,
  { saveRating }: Ratings,
  saveChanges: SaveChanges,
  { rememberStage }: SharedLists,
): MusicHandlers<"update" | "updateMany"> {
  const { catalogue, listTasks } = library;

  async function update(fields: MusicArguments<"update">) {
    const { albumIds, favouriteStage110, genres, id, languages } = fields;
    const found = catalogue.findRecord(id);
    if (!found) throw new CodedError("not_found", "Music record not found");
    if (favouriteStage110 !== undefined && !isStage(favouriteStage110)) {
      throw new CodedError("invalid_update", "Invalid favourite stage");
    }
    const before = ratingOf(found);
    const rating = ratingAfter(before, fields);
    const isRated = !sameValue(rating, before);
    // After a sudden end between both writes the library follows the shared lists, and not the other way round.
    if (rating.stage !== before.stage) await rememberStage(found, rating.stage);
    // It may have gone into another one meanwhile.
    const record = catalogue.findRecord(id) ?? found;
    if (languages === undefined && genres === undefined && albumIds === undefined) {
      if (isRated) {
        await saveRating(record.id, rating).catch(async (error) => {
          await rememberStage(record, before.stage);
          throw error;
        });
      }
      // After a sudden end the journal alone couldn't rate a title that the file lacks, and a heart that one of two
      // merged titles had would come back.
      if (isRated && catalogue.unsaved.has(catalogue.canonical(record.id))) {
        await saveChanges(true, catalogue.touchLists);
      }
    } else {
      if (isRated) setRating(record, rating);
      const changes = {
        ...(languages !== undefined && languageFields(canonicalLanguages1501(arr(languages)))),
        ...(genres !== undefined && { genres: withUnknown(arr(genres)), userGenres: true }),
        ...(albumIds !== undefined && { albumIds: arr(albumIds) }),
      };
      await saveChanges(takeFields(record, changes) || isRated);
    }
    return { record: catalogue.expose(catalogue.findRecord(id) ?? record) };
  }

  return {
    update: (fields) => listTasks.run(() => update(fields as MusicArguments<"update">)),

    async updateMany(fields) {
      const { ids } = fields;
      const updates = checkedUpdates(fields);
      if (!areTexts(ids, MOST_QUEUED) || !updates) {
        throw new CodedError("invalid_update", "Selected record IDs and languages required");
      }
      for (;;) {
        const { groupRevision } = catalogue;
        const records = new Set<MusicRecord1500>();
        const changes: [MusicRecord1500, Partial<MusicRecord1500>][] = [];
        await visitInTurns(ids, checkpoint1970, (id) => {
          const record = catalogue.findRecord(id);
          if (!record)
            throw new CodedError("not_found", "One or more selected music records are unavailable");
          if (records.has(record)) return;
          records.add(record);
          const changed = changesOf(record, updates);
          if (differs(record, changed)) changes.push([record, changed]);
        });
        // A title that was merged into another one meanwhile would miss what it was to get.
        if (catalogue.groupRevision !== groupRevision) continue;
        // All in one turn, so that neither a cancelled request nor a save that runs leaves half of it.
        for (const [record, changed] of changes) Object.assign(record, changed);
        await saveChanges(changes.length > 0, catalogue.touchTogether);
        return { updated: records.size };
      }
    },
  };
}

/** Nothing when there is no list, or one is no list of texts. */
function checkedUpdates({
  addedAlbumIds,
  genres,
  keepGenres,
  languages,
}: MusicFields): ManyUpdates | undefined {
  const lists = Object.entries({ addedAlbumIds, genres, languages }).filter(([, list]) => list !== undefined);
  if (lists.length === 0 || !lists.every(([, list]) => areTexts(list, MOST_VALUES))) return undefined;
  const updates: ManyUpdates = { ...Object.fromEntries(lists), keepGenres: keepGenres === true };
  return { ...updates, ...(updates.languages && { languages: canonicalLanguages1501(updates.languages) }) };
}

function changesOf(
  { albumIds, genres: own }: MusicRecord1500,
  { addedAlbumIds, genres, keepGenres, languages }: ManyUpdates,
): Partial<MusicRecord1500> {
  const kept = keepGenres ? own : [];
  return {
    ...(languages && languageFields(languages)),
    ...(genres && { genres: withUnknown([...kept, ...arr(genres)]), userGenres: true }),
    ...(addedAlbumIds && { albumIds: arr([...albumIds, ...addedAlbumIds]) }),
  };
}

function languageFields(languages: readonly string[]): Partial<MusicRecord1500> {
  return {
    languages: withUnknown(languages),
    userLanguages: true,
    languageAssignment: { source: "user-assigned" },
  };
}

/** Genres or languages of a title: "unknown" stands there when there are no others, and only then. */
export function withUnknown(values: readonly string[]): string[] {
  const known = values.filter((value) => value !== "unknown");
  return arr(known.length > 0 ? known : ["unknown"]);
}

/** Sets the fields that differ; tells whether there were any. */
function takeFields(record: MusicRecord1500, fields: Partial<MusicRecord1500>): boolean {
  const isChanged = differs(record, fields);
  if (isChanged) Object.assign(record, fields);
  return isChanged;
}

function differs(record: MusicRecord1500, fields: Partial<MusicRecord1500>): boolean {
  return Object.entries(fields).some(
    ([name, value]) => !sameValue(record[name as keyof MusicRecord1500], value),
  );
}

function areTexts(value: unknown, most: number): value is string[] {
  return (
    Array.isArray(value) &&
    value.length > 0 &&
    value.length <= most &&
    value.every((text) => typeof text === "string" && text.trim() !== "" && text.length <= LONGEST_TEXT)
  );
}
