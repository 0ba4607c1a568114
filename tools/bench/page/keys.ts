/** Runs in the program's page, while somebody else presses the keys. */

/** Fills with the milliseconds from each key until the next frame was drawn. */
export function watchKeys(): number[] {
  const times: number[] = [];
  window.addEventListener(
    "keydown",
    ({ timeStamp }) =>
      requestAnimationFrame(() => setTimeout(() => times.push(performance.now() - timeStamp))),
    { capture: true },
  );
  return times;
}
