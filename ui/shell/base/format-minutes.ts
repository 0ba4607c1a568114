/** For example "3:07"; begun seconds count, and hours stay minutes. */
export function formatMinutesSeconds(milliseconds = 0): string {
  const seconds = Math.max(0, Math.ceil(milliseconds / 1000));
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
}

/** For example "59:07" or "1:01:11"; seconds that aren't over yet don't count. */
export function formatHoursMinutesSeconds(seconds: unknown): string {
  const total = Math.max(0, Math.trunc(Number(seconds)) || 0);
  const two = (number: number) => String(number).padStart(2, "0");
  const minutes = Math.floor(total / 60);
  if (total < 3600) return `${minutes}:${two(total % 60)}`;
  return `${Math.floor(total / 3600)}:${two(minutes % 60)}:${two(total % 60)}`;
}
