/** Runs in the program's page, on its own player and search. */

const TYPING_PAUSE = 220;

const field = <Type extends HTMLElement = HTMLElement>(id: number) =>
  document.querySelector<Type>(`[data-field-id1988="${id}"]`) as Type;
const frame = () => new Promise<number>(requestAnimationFrame);

/** From the end of the typing pause until the first title shows. */
export async function searchQuickly(text: string): Promise<number> {
  const input = field<HTMLInputElement>(3724);
  input.focus();
  input.select();
  const start = performance.now();
  document.execCommand("insertText", false, text);
  do await frame();
  while (!field(3726));
  const milliseconds = performance.now() - start - TYPING_PAUSE;
  input.select();
  document.execCommand("delete");
  return milliseconds;
}

/** From the click on a title of the list until it sounds. */
export async function playTitle(place: number): Promise<number> {
  const sound = new Promise((resolve) => {
    const { play } = HTMLMediaElement.prototype;
    HTMLMediaElement.prototype.play = function () {
      this.addEventListener("playing", resolve, { once: true });
      return play.call(this);
    };
  });
  const start = performance.now();
  document.querySelectorAll<HTMLElement>('[data-field-id1988="3592"]')[place]?.click();
  await sound;
  return performance.now() - start;
}
