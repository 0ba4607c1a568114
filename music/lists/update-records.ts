/** What the user says about recordings: ratings, languages, genres, and the media that hold them. */
import { CodedError } from "../../shared/errors";
import { sameValue } from "../../shared/json";
import type { MusicArguments, MusicRecord1500 } from "../../shared/music";
import { MOST_QUEUED } from "../catalogue/catalogue";
import { checkpoint1970 } from "../lanes";
import { canonicalLanguages1501 } from "../languages";
import type { Library, MusicHandlers } from "../library";
import { arr, sleepTurn, visitInTurns } from "../values";
import { isStage, type Ratings, ratingAfter, ratingOf, setRating } from "./ratings";
import type { SaveChanges } from "./save-changes";
import type { SharedLists } from "./shared-lists";

const MOST_LANGUAGES = 1000;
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
    const record = catalogue.findRecord(id);
    if (!record) throw new CodedError("not_found", "Music record not found");
    if (favouriteStage110 !== undefined && !isStage(favouriteStage110)) {
      throw new CodedError("invalid_update", "Invalid favourite stage");
    }
    const before = ratingOf(record);
    const rating = ratingAfter(before, fields);
    const isRated = !sameValue(rating, before);
    if (languages === undefined && genres === undefined && albumIds === undefined) {
      if (isRated) await saveRating(record.id, rating);
    } else {
      if (isRated) setRating(record, rating);
      const changes = {
        ...(languages !== undefined && languageFields(canonicalLanguages1501(arr(languages)))),
        ...(genres !== undefined && { genres: withUnknown(arr(genres)), userGenres: true }),
        ...(albumIds !== undefined && { albumIds: arr(albumIds) }),
      };
      await saveChanges(takeFields(record, changes) || isRated);
    }
    const current = catalogue.findRecord(id) ?? record;
    if (rating.stage !== before.stage) await rememberStage(current);
    return { record: catalogue.expose(current) };
  }

  return {
    update: (fields) => listTasks.run(() => update(fields as MusicArguments<"update">)),

    async updateMany({ ids, languages }) {
      if (!areTexts(ids, MOST_QUEUED) || !areTexts(languages, MOST_LANGUAGES)) {
        throw new CodedError("invalid_update", "Selected record IDs and languages required");
      }
      const records = new Set<MusicRecord1500>();
      await visitInTurns(ids, checkpoint1970, (id) => {
        const record = catalogue.findRecord(id);
        if (!record) throw new CodedError("not_found", "One or more selected music records are unavailable");
        records.add(record);
      });
      const canonical = canonicalLanguages1501(languages);
      let isChanged = false;
      // From here on a cancelled request would leave half of the records changed, so it is no longer heeded.
      await visitInTurns(records, sleepTurn, (record) => {
        isChanged = takeFields(record, languageFields([...canonical])) || isChanged;
      });
      await saveChanges(isChanged);
      return { updated: records.size };
    },
  };
}

function languageFields(languages: string[]): Partial<MusicRecord1500> {
  return { languages, userLanguages: true, languageAssignment: { source: "user-assigned" } };
}

export function withUnknown(genres: string[]): string[] {
  return genres.length > 0 ? genres : ["unknown"];
}

/** Sets the fields that differ; tells whether there were any. */
function takeFields(record: MusicRecord1500, fields: Partial<MusicRecord1500>): boolean {
  const isChanged = Object.entries(fields).some(
    ([name, value]) => !sameValue(record[name as keyof MusicRecord1500], value),
  );
  if (isChanged) Object.assign(record, fields);
  return isChanged;
}

function areTexts(value: unknown, most: number): value is string[] {
  return (
    Array.isArray(value) &&
    value.length > 0 &&
    value.length <= most &&
    value.every((text) => typeof text === "string" && text.trim() !== "" && text.length <= LONGEST_TEXT)
  );
}
