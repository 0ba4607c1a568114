import { errorCode } from "../../shared/errors";
import { secondsToWait } from "./error-text";

/** As long as nobody needs to be told why it takes a moment. */
const SHORT_WAIT_SECONDS = 3;

/** Discogs wants a pause between two calls. A person who clicks sooner waits for it, and needn't click again. */
export async function paced<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  try {
    return await ask();
  } catch (error) {
    const seconds = secondsToWait(error);
    if (errorCode(error) !== "rate_limit" || seconds > SHORT_WAIT_SECONDS) throw error;
    await new Promise((resolve) => setTimeout(resolve, seconds * 1000));
    return ask();
  }
}
