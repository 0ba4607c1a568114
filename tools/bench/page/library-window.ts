/** Runs in the window of the player's library, which the main window's page draws and runs. */

const field = <Type extends HTMLElement>(id: number) =>
  document.querySelector<Type>(`[data-field-id1988="${id}"]`) as Type;
const frame = () => new Promise<number>(requestAnimationFrame);
const shownTitles = () =>
  Array.from(document.querySelectorAll<HTMLElement>("[data-record-id]"), ({ dataset }) => dataset.recordId)
    .slice(0, 10)
    .join();

/** Notes how long the thread of all the player's windows takes no key and no click, until it is asked. */
export function watchStops(): () => number {
  let longest = 0;
  let last = performance.now();
  let isWatching = true;
  const look = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
    if (isWatching) setTimeout(look);
  };
  look();
  return () => {
    isWatching = false;
    return longest;
  };
}

/** From the library's last answer until the titles that it gave show. */
async function untilShown(act: () => void): Promise<number> {
  const page = window.opener as Window;
  const before = shownTitles();
  let answered = 0;
  const note = () => {
    answered = performance.now();
  };
  page.addEventListener("kf-music1500-result", note, { capture: true });
  act();
  do await frame();
  while (shownTitles() === before || shownTitles() === "");
  page.removeEventListener("kf-music1500-result", note, { capture: true });
  return performance.now() - answered;
}

export async function searchTitles(text: string): Promise<number> {
  const input = field<HTMLInputElement>(3551);
  input.focus();
  input.select();
  for (const letter of text) {
    document.execCommand("insertText", false, letter);
    await frame();
  }
  return untilShown(() => input.form?.requestSubmit());
}

export async function sortTitles(key: string): Promise<number> {
  const order = field<HTMLSelectElement>(3560);
  return untilShown(() => {
    order.value = key;
    order.dispatchEvent(new Event("change", { bubbles: true }));
  });
}
