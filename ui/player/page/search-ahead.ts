/** The library looks for a text while somebody still types: its answer is ready by the time that it is asked for. */
import { queryMusic1500 } from "../request";
import type { MusicPage } from "./state";

/** Longer than between the letters of a fast typist, shorter than the way to the Enter key. */
const REST_MS = 80;

/** Gives the function that hears of each change of the field. */
export function createSearchAhead(page: MusicPage): () => void {
  let resting: ReturnType<typeof setTimeout> | undefined;
  let running: AbortController | undefined;

  async function look(query: string, signal: AbortSignal): Promise<void> {
    for (const matchMode of ["start", "text"] as const) {
      const { filters, searchField } = page.state.get();
      // Answers for media aren't kept, and who has gone on typing wants another one.
      if (searchField.trim() !== query || page.state.get().query === query || filters.media) return;
      // The library keeps what it found, and the page needs none of it yet.
      const question = page.musicQueryArguments1500({ query, matchMode });
      await queryMusic1500({ ...question, offset: 0, limit: 1 }, signal);
    }
  }

  return () => {
    clearTimeout(resting);
    // The library answers one search after another, and turns away those for which it has no room.
    running?.abort();
    const query = page.state.get().searchField.trim();
    if ([...query].length < 2 || !page.isReady() || page.nothingSelected()) return;
    resting = setTimeout(() => {
      running = new AbortController();
      // Whoever asks for the answer hears of a failure.
      look(query, running.signal).catch(() => undefined);
    }, REST_MS);
  };
}
