import { setTimeout as pause } from "node:timers/promises";
import type { Rectangle } from "../../desktop/desktop";
import type { Screen } from "./screen";

const NOTCHES = 300;
const NOTCH_MS = 20;
/** A few lines, looked at so often that each picture is seen. */
const SEEN = { width: 160, height: 60 };

/** How long 19 of 20 pictures of a list take to come while the wheel turns, and the longest of them, in milliseconds. */
export async function measureWheel(
  screen: Screen,
  list: Rectangle,
): Promise<[often: number, longest: number]> {
  const middle = { x: list.x + Math.floor(list.width / 4), y: list.y + Math.floor(list.height / 2) };
  screen.act(`mousemove ${middle.x} ${middle.y}`);
  await pause(1000);
  const pictures = await screen.watchChanges({ ...middle, ...SEEN }, async () => {
    screen.act(`click --repeat ${NOTCHES} --delay ${NOTCH_MS} 5`);
    await pause(NOTCHES * NOTCH_MS);
  });
  const waits = pictures.slice(1).map((time, index) => time - (pictures[index] ?? 0));
  waits.sort((a, b) => a - b);
  return [waits[Math.floor(waits.length * 0.95)] ?? 0, waits.at(-1) ?? 0];
}
