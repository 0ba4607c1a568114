/** Runs in the program's page, on the list of its player. */

const frame = () => new Promise<number>(requestAnimationFrame);
const more = () => document.querySelector<HTMLButtonElement>('[data-field-id1988="3594"]');

/** Lets the list load all that was found. */
export async function loadWholeList(): Promise<void> {
  for (let button = more(); button; button = more()) {
    if (!button.disabled) button.click();
    await frame();
  }
}

/** How long the frames take while somebody scrolls through the list and back, sorted. */
export async function scrollList(steps: number, pixels: number): Promise<number[]> {
  const scroller = document.querySelector(".music-scroller:not([hidden])") as HTMLElement;
  scroller.scrollTop = scroller.scrollHeight / 2;
  await frame();
  const times: number[] = [];
  let last = await frame();
  for (let step = 0; step < 2 * steps; step++) {
    scroller.scrollTop += step < steps ? pixels : -pixels;
    const now = await frame();
    times.push(now - last);
    last = now;
  }
  return times.sort((a, b) => a - b);
}
