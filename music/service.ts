/** The library as the rest of the host sees it, from its start to its orderly end. */
import type { MusicLibrary } from "./contract";
import { createDispatch } from "./dispatch";
import { createMusicRequests1970 } from "./lanes";
import type { Library } from "./library";
import { createStartUp, type StartUp } from "./start-up";

/** Starts the library at once; what goes wrong is told to whoever asks for something. */
export function createMusicService(library: Library): MusicLibrary {
  const { playback } = library;
  const requests = createMusicRequests1970();
  const startUp = createStartUp(library);
  const { request } = createDispatch({ library, requests, restart: startUp.begin });
  let closing: Promise<void> | undefined;
  startUp.begin();

  return {
    request,
    handleAudio: playback.handleAudio,
    artworkFile6800: async (name) => library.privateMusic?.imageFile(name),
    async save() {
      if (library.initialized && !library.closed) await library.catalogue.save();
    },
    close() {
      closing ??= closeLibrary(library, startUp, requests.close);
      return closing;
    },
  };
}

async function closeLibrary(library: Library, startUp: StartUp, closeRequests: () => void): Promise<void> {
  const { catalogue, extensions, lists, options, playback, query, ratings, schedule, wishes } = library;
  schedule.stopProbing();
  library.closed = true;
  startUp.release();
  extensions.cancelCloud();
  options.ownedCloud1990?.close();
  closeRequests();
  query.close();
  playback.abort();
  library.job?.controller.abort();
  schedule.stopScans();
  await library.ready.catch(() => undefined);
  await extensions.cloudListed().catch(() => undefined);
  if (library.job) {
    library.job.controller.abort();
    await library.job.ended;
  }
  await library.reviewTasks.settled();
  await library.listTasks.settled();
  playback.dropTokens();
  library.readers.close();

  // One step that fails must not keep the others from saving what they hold.
  const failures: unknown[] = [];
  const attempt = (step: () => Promise<void>) => step().catch((error) => failures.push(error));
  await attempt(wishes.close);
  await attempt(library.alac.close);
  await attempt(library.aiff.close);
  await attempt(library.completeAudio.close);
  // After a failed start the catalogue in memory is none that may take the file's place.
  if (library.initialized) await attempt(catalogue.save);
  if (extensions.listSync.needsFlush) await attempt(extensions.listSync.flush);
  // Another computer wrote at the same moment. What it wrote is known now, so both go together.
  const { error } = extensions.listSync.status();
  if (error === "list_conflict" && extensions.listSync.needsFlush) await attempt(extensions.listSync.flush);
  if (library.initialized && !ratings.fileUnreadable && ratings.changes.size === 0) {
    await lists.dropRatingsFile().catch(() => undefined);
  }
  if (failures.length > 0) throw failures[0];
}
