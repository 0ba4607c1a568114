/** Counts how long a title was really heard, however the user seeks. A title counts after a minute. */

const COUNTED_SECONDS = 60;
const ROUNDING = 100 * 2 ** -52;

export interface PlayedTitleCounter {
  /** Time that passes from now on isn't heard, until the next sample. */
  suspend(): void;
  /** True once, with the sample that completes the minute. */
  observe(time: number, position: number, sounds: boolean): boolean;
  /** Credits the last stretch up to the title's end. */
  complete(time: number, duration: number): boolean;
}

export function createPlayedTitleCounter(): PlayedTitleCounter {
  let seconds = 0;
  let position = 0;
  let time = 0;
  let following = false;
  let counted = false;

  function observe(now: number, at: number, sounds: boolean): boolean {
    if (counted) return false;
    if (!sounds) {
      following = false;
      return false;
    }
    const advance = at - position;
    const passed = (now - time) / 1000;
    const isAnchor = !following || advance < 0 || passed < 0;
    if (!isAnchor && advance === 0) return false;
    following = true;
    position = at;
    time = now;
    if (isAnchor) return false;
    seconds += Math.min(advance, passed);
    counted = seconds + ROUNDING >= COUNTED_SECONDS;
    return counted;
  }

  return {
    suspend() {
      following = false;
    },
    observe,
    complete: (now, duration) => observe(now, duration, following),
  };
}
