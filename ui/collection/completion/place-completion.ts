/** What decides where and how wide a text is drawn inside an input. */
const TEXT_STYLES = [
  "font",
  "letterSpacing",
  "wordSpacing",
  "textTransform",
  "textIndent",
  "direction",
  "padding",
  "borderWidth",
] as const;

/** Lays the greyed text over its input, letter by letter, and keeps it there until the returned function is called. */
export function placeCompletion(input: HTMLInputElement, greyed: HTMLElement): () => void {
  function place(): void {
    const style = getComputedStyle(input);
    for (const name of TEXT_STYLES) greyed.style[name] = style[name];
    greyed.style.left = `${input.offsetLeft}px`;
    greyed.style.top = `${input.offsetTop}px`;
    greyed.style.width = `${input.offsetWidth}px`;
    greyed.style.height = `${input.offsetHeight}px`;
    greyed.scrollLeft = input.scrollLeft;
  }
  place();
  const resized = new ResizeObserver(place);
  resized.observe(input);
  input.addEventListener("scroll", place);
  return () => {
    resized.disconnect();
    input.removeEventListener("scroll", place);
  };
}
