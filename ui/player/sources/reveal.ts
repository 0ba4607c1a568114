/** Brings a notice into view that appears below all that can be seen. */
export function reveal(notice: HTMLElement | null): void {
  notice?.scrollIntoView({ block: "nearest" });
}
