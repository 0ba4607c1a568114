/** The library looks for a text while somebody still types: its answer is ready by the time that it is asked for. */
import { queryMusic1500 } from "../request";
import type { MusicPage } from "./state";

/** Longer than between the letters of a fast typist, shorter than the way to the Enter key. */
const REST_MS = 80;

/** Gives the function that hears of each change of the field. */
export function createSearchAhead(page: MusicPage): () => void {
  let resting: ReturnType<typeof setTimeout> | undefined;

  async function look(query: string): Promise<void> {
    for (const matchMode of ["start", "text"] as const) {
      const { filters, searchField } = page.state.get();
      // Answers for media aren't kept, and who has gone on typing wants another one.
      if (searchField.trim() !== query || page.state.get().query === query || filters.media) return;
      // The library keeps what it found, and the page needs none of it yet.
      await queryMusic1500({ ...page.musicQueryArguments1500({ query, matchMode }), offset: 0, limit: 1 });
    }
  }

  return () => {
    clearTimeout(resting);
    const query = page.state.get().searchField.trim();
    if ([...query].length < 2 || !page.isReady() || page.nothingSelected()) return;
    // Whoever asks for the answer hears of a failure.
    resting = setTimeout(() => void look(query).catch(() => undefined), REST_MS);
  };
}
