/** For example "3:07"; begun seconds count, and hours stay minutes. */
export function formatMinutesSeconds(milliseconds = 0): string {
  const seconds = Math.max(0, Math.ceil(milliseconds / 1000));
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
}
