import { CURRENT_QUEUE_ID, type MusicRecord1500 } from "../../shared/music";
import type { Library } from "../library";
import { sleepTurn, visitInTurns } from "../values";

/** Those of the records that the user rated, described, listed or wished for. The others lose nothing with their ids. */
export async function findTreasured(
  { catalogue: { albumChoices, canonical, playlists }, wishes }: Library,
  records: Iterable<MusicRecord1500>,
): Promise<Set<MusicRecord1500>> {
  const listed = new Set<string>();
  const lists = playlists.filter(({ id }) => id !== CURRENT_QUEUE_ID).map(({ recordIds }) => recordIds);
  const chosen = [...albumChoices.values()].map(({ recordId }) => recordId);
  for (const ids of [...lists, chosen, await wishes.recordIds()]) {
    await visitInTurns(ids, sleepTurn, (id) => listed.add(canonical(id)));
  }
  const treasured = new Set<MusicRecord1500>();
  await visitInTurns(records, sleepTurn, (record) => {
    const { albumIds, disliked, favourite, id, userGenres, userLanguages } = record;
    const isOwn = favourite || disliked || userGenres || userLanguages || albumIds.length > 0;
    if (isOwn || listed.has(id)) treasured.add(record);
  });
  return treasured;
}
