/**
 * The user's ratings. They are frequent and small, so each goes into a journal instead of the large catalogue file,
 * which takes them over whenever it is written for another reason.
 */
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { CodedError, errorCode } from "../../shared/errors";
import { isPlainRecord } from "../../shared/json";
import type { FavouriteStage, MusicArguments, MusicRecord1500 } from "../../shared/music";
import { atomicJson, readJson, removeUnfinishedWrites } from "../catalogue/documents";
import type { Library, RatingChange } from "../library";

interface Rating {
  stage: FavouriteStage;
  disliked: boolean;
}

export interface Ratings {
  /** Stores a record's new rating, and only then takes it over. */
  saveRating(id: string, rating: Rating): Promise<void>;
  /** Takes the ratings that the catalogue file lacks from their journal. */
  readRatings(): Promise<void>;
  /** Deletes the journal when the catalogue file holds all of it. */
  dropRatingsFile(): Promise<void>;
}

const JOURNAL_NAME = "music-ratings-2000.json";
const JOURNAL_LIMIT = 16 * 1024 * 1024;
const stages: readonly unknown[] = [0, 1, 2] satisfies FavouriteStage[];

export function isStage(value: unknown): value is FavouriteStage {
  return stages.includes(value);
}

export function ratingOf({ disliked, favourite, topFavourite110 }: MusicRecord1500): Rating {
  if (!favourite) return { stage: 0, disliked };
  return { stage: topFavourite110 ? 2 : 1, disliked };
}

export function setRating(record: MusicRecord1500, { disliked, stage }: Rating): void {
  record.disliked = disliked;
  record.favourite = stage > 0 && !disliked;
  record.topFavourite110 = record.favourite && stage === 2;
}

/** The rating that a request leaves behind. A favourite is never disliked. */
export function ratingAfter(
  { disliked, stage }: Rating,
  changes: Pick<MusicArguments<"update">, "disliked" | "favourite" | "favouriteStage110">,
): Rating {
  if (changes.favourite !== undefined) {
    stage = changes.favourite ? (stage === 0 ? 1 : stage) : 0;
    disliked &&= stage === 0;
  }
  if (changes.disliked !== undefined) {
    disliked = changes.disliked === true;
    if (disliked) stage = 0;
  }
  if (changes.favouriteStage110 !== undefined) {
    stage = changes.favouriteStage110;
    disliked &&= stage === 0;
  }
  return { stage, disliked };
}

export function createRatings({ catalogue, options, ratings }: Library): Ratings {
  const file = join(options.dataPath, JOURNAL_NAME);

  return {
    async saveRating(id, rating) {
      if (ratings.fileUnreadable) {
        const message = "Die Datei mit den Titelbewertungen kann nicht gelesen werden.";
        throw new CodedError("ratings_unreadable", message);
      }
      const change = { id, ...rating, revision: ratings.revision + 1 };
      const others = [...ratings.changes.values()].filter((other) => other.id !== id);
      await atomicJson(file, [...others, change], JOURNAL_LIMIT);
      const record = catalogue.findRecord(id);
      if (record) setRating(record, rating);
      ratings.changes.set(id, change);
      ratings.revision = change.revision;
      catalogue.touchLists();
    },

    async readRatings() {
      await removeUnfinishedWrites(file);
      try {
        const changes = checkedChanges(await readJson(file, JOURNAL_LIMIT));
        const saved = ratings.revision;
        for (const change of changes.filter(({ revision }) => revision > saved)) {
          const record = catalogue.findRecord(change.id);
          if (record) setRating(record, change);
          ratings.changes.set(change.id, change);
          ratings.revision = change.revision;
        }
      } catch (error) {
        ratings.fileUnreadable = errorCode(error) !== "ENOENT";
      }
    },

    dropRatingsFile: () => rm(file, { force: true }),
  };
}

/** The journal's entries from the oldest to the newest; one bad entry makes all of them doubtful. */
function checkedChanges(value: unknown): RatingChange[] {
  if (!Array.isArray(value) || !value.every(isChange)) throw new Error("No ratings");
  return value
    .map(({ disliked, id, revision, stage }) => ({ id, stage, disliked, revision }))
    .sort((a, b) => a.revision - b.revision);
}

function isChange(value: unknown): value is RatingChange {
  return (
    isPlainRecord(value) &&
    typeof value.id === "string" &&
    Number.isInteger(value.revision) &&
    isStage(value.stage) &&
    typeof value.disliked === "boolean"
  );
}
