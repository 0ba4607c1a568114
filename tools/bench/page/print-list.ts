/** Runs in the program's page, on its own print list. */

const find = (selector: string) => document.querySelector<HTMLElement>(selector);
const status = () => find('[data-field-id1988="3454"]')?.textContent;
const firstTitle = () => find(".print-media strong")?.textContent;
const tab = (name: string) => find(`[data-field-id1988="3729"][data-field-key1988="${name}"]`)?.click();

/** What a person waits for, in milliseconds. */
export async function usePrintList(): Promise<
  Record<"type" | "tick" | "sort" | "preview" | "pause", number>
> {
  find('[data-field-id1988="3446"]')?.focus();
  let type = 0;
  for (const letter of "in") {
    type = Math.max(type, await waitFor(() => document.execCommand("insertText", false, letter), status));
  }
  find('[data-field-id1988="3453"]')?.click();
  await idle();
  const tick = await waitFor(() => find('[data-field-id1988="3458"]')?.click(), status);

  const title = firstTitle();
  tab("list");
  await idle();
  const sort = await waitFor(
    () => {
      const choice = find('[data-field-id1988="3792"]') as HTMLSelectElement;
      choice.value = "title";
      choice.dispatchEvent(new Event("change", { bubbles: true }));
      tab("selection");
    },
    () => firstTitle() ?? title,
  );
  await idle();
  const pauses = watchPauses();
  const preview = await waitFor(
    () => tab("preview"),
    () => find(".paper-view") !== null,
  );
  while (find('[data-field-id1988="3774"]')?.matches(":disabled")) await paint();
  return { type, tick, sort, preview, pause: pauses() };
}

const PATIENCE = 20_000;

/** How long it takes until something else is read, and painted. */
async function waitFor(act: () => void, read: () => unknown): Promise<number> {
  const before = read();
  const start = performance.now();
  act();
  do await paint();
  while (read() === before && performance.now() < start + PATIENCE);
  return performance.now() - start;
}

/** Gives the longest time that the page didn't answer. */
function watchPauses(): () => number {
  let longest = 0;
  let last = performance.now();
  const timer = setInterval(() => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
  });
  return () => {
    clearInterval(timer);
    return longest;
  };
}

const paint = () => new Promise<void>((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
const idle = () => new Promise<void>((resolve) => setTimeout(resolve, 1000));
