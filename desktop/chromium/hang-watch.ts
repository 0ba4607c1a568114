const ASK_INTERVAL_MS = 2000;
/** A page that answers nothing for so long is said to hang. */
const HANG_MS = 8000;

/** Asks a page now and then whether it still answers. Gives the action that ends this. */
export function watchForHangs(
  ask: () => Promise<unknown>,
  notify: (notice: "unresponsive" | "responsive") => void,
): () => void {
  let askedAt: number | undefined;
  let isHanging = false;

  async function check(): Promise<void> {
    if (askedAt === undefined) {
      askedAt = Date.now();
      await ask().catch(() => {});
      askedAt = undefined;
      if (isHanging) notify("responsive");
      isHanging = false;
    } else if (!isHanging && Date.now() - askedAt > HANG_MS) {
      isHanging = true;
      notify("unresponsive");
    }
  }

  const timer = setInterval(check, ASK_INTERVAL_MS);
  timer.unref();
  return () => clearInterval(timer);
}
