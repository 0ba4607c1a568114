/** The page's requests to the cover search, which the host sends to the public catalogues. */

import { isValidCoverImage } from "../../records/validate";
import { COVERS_TOO_SOON, errorMessage } from "../../shared/errors";
import type { Language } from "../../shared/languages";
import { sendRequest } from "../../ui/shell/base/bridge";

type CoverRequest =
  | { op: "image"; url: string }
  | { op: "film"; entityId: string; language: Language }
  | { op: "wikipedia"; query: string; language: Language }
  | { op: "musicbrainz" | "openlibrary"; query: string };

/** The host gives up earlier, and says why. */
const ANSWER_TIME_MS = 65_000;

/** Fails with a German message. */
export function requestCover1200(request: CoverRequest): Promise<unknown> {
  return sendRequest({
    channel: "cover",
    id: `cover-${crypto.randomUUID()}`,
    fields: request,
    timeout: ANSWER_TIME_MS,
    toError(failure) {
      if (failure.reason === "call") return failure.error;
      if (failure.reason === "answer") {
        return new Error(failure.answer.error || "Die Coversuche ist fehlgeschlagen.");
      }
      if (failure.reason === "timeout") return new Error("Zeitüberschreitung bei der Coversuche.");
      return new Error("Die Coversuche ist in der installierten App verfügbar.");
    },
  });
}

const PAUSE_MS = 1200;

/** Searches a catalogue. These want a pause between two searches; whoever is quicker waits, and needn't ask again. */
export async function searchCatalogue(request: CoverRequest): Promise<unknown> {
  try {
    return await requestCover1200(request);
  } catch (error) {
    if (errorMessage(error) !== COVERS_TOO_SOON) throw error;
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
    return requestCover1200(request);
  }
}

/** The picture behind a web address, small enough for a record. */
export async function loadCover(url: string): Promise<string> {
  const { data } = ((await requestCover1200({ op: "image", url })) ?? {}) as { data?: unknown };
  if (typeof data !== "string" || !data.startsWith("data:") || !isValidCoverImage(data)) {
    throw new Error("Ungültiges Cover");
  }
  return data;
}
