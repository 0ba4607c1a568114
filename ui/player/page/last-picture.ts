/** Draws the next start's first picture: the player with its list, as it stands there before anything was done. */
import type { MusicRecord1500 } from "../../../shared/music";
import { hasPicture, keepPicture } from "../../shell/base/last-picture";
import { SOURCE_DISPLAY_KEY } from "../../shell/preferences/source-display";
import { PREFERENCES_KEY } from "../../shell/preferences/stored-preferences";
import { LIST_PREFERENCES_KEY } from "./list-preferences";

const PLAYER = ".app-shell[data-app-page='player']";
const ROWS = ".music-scroller:not([hidden]) [data-record-id]";
/** What plays, and where it comes from, shows once the program knows it. */
const UNKNOWN = ".player-dock > *, .source-host, .segments";
const MARKS = ["data-current", "data-playing", "data-selected"];

/** What somebody has opened, and what the program has to say, is for this once only. */
const FOR_ONCE = ".backdrop, .notice, :popover-open";

/** Does nothing while other things show than this list, or when the last picture still holds. */
export function keepPlayerPicture(records: readonly MusicRecord1500[], listKey: string): void {
  const player = document.querySelector(PLAYER);
  const rows = [...(player?.querySelectorAll<HTMLElement>(ROWS) ?? [])];
  const showsList =
    rows.length > 0 && rows.every(({ dataset }, row) => dataset.recordId === records[row]?.id);
  if (!player || !showsList || document.querySelector(FOR_ONCE) || hasPicture()) return;
  const picture = player.cloneNode(true) as HTMLElement;
  picture.inert = true;
  for (const part of picture.querySelectorAll<HTMLElement>(UNKNOWN)) part.style.visibility = "hidden";
  for (const mark of MARKS) {
    for (const row of picture.querySelectorAll(`.music-row[${mark}]`)) {
      row.removeAttribute(mark);
      row.querySelector(".row-title > .badge")?.remove();
    }
  }
  for (const field of picture.querySelectorAll("input")) field.removeAttribute("value");
  keepPicture(picture, [listKey, LIST_PREFERENCES_KEY, PREFERENCES_KEY, SOURCE_DISPLAY_KEY]);
}
