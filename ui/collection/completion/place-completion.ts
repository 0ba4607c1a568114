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
    // All is read before anything changes, because each look at a changed page works out its styles again.
    const placed = {
      ...Object.fromEntries(TEXT_STYLES.map((name) => [name, style[name]])),
      left: `${input.offsetLeft}px`,
      top: `${input.offsetTop}px`,
      width: `${input.offsetWidth}px`,
      height: `${input.offsetHeight}px`,
      // As the input cuts its own text, so that none lies under a button at its end.
      clipPath: `inset(0 ${style.paddingRight} 0 ${style.paddingLeft})`,
    };
    Object.assign(greyed.style, placed);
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
