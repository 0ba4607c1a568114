/** The same by the music player Strawberry, which keeps its collection in a database. */
import { execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import type { Row } from "./run";
import type { Screen } from "./screen";

export const PEER = "/usr/bin/strawberry";
export const PEER_TOOLS = ["/usr/bin/sqlite3", "/usr/bin/dbus-run-session"];
/** Its list of artists in its first window, below the field for the search. */
const LIST = { x: 86, y: 60, width: 160, height: 560 };
const FIELD = "mousemove 150 40 click 1";
const TITLE = "Strawberry";

export async function* measurePeer(screen: Screen, folder: string, songs: number): AsyncIterable<Row> {
  const home = join(folder, "home");
  const database = join(home, ".local/share/strawberry/strawberry/strawberry.db");
  mkdirSync(home);
  const ask = (question: string) =>
    execFileSync("sqlite3", [database, question], { encoding: "utf8", stdio: "pipe" }).trim();
  const countSongs = () => {
    try {
      return Number(ask("select count(*) from songs"));
    } catch {
      return 0; // It locks its database while it writes.
    }
  };
  const open = () =>
    spawn("dbus-run-session", [PEER], {
      env: { ...process.env, HOME: home, DISPLAY: screen.display, LANG: "C.UTF-8" },
      stdio: "ignore",
      detached: true,
    });
  const end = async (program: ReturnType<typeof open>) => {
    process.kill(-(program.pid as number));
    await once(program, "exit");
    await pause(1000);
  };

  let program = open();
  await pause(15_000);
  await end(program);
  ask(`insert into directories (path, subdirs) values ('${join(folder, "Musik")}', 1)`);
  program = open();
  do await pause(5000);
  while (countSongs() < songs);
  await pause(10_000);
  await end(program);

  const row = (what: string, milliseconds: number) => ({ what: `${TITLE}: ${what}`, milliseconds });
  yield row(
    "start until the list shows",
    await screen.measureChange(LIST, () => {
      program = open();
    }),
  );
  await pause(5000);
  screen.act(FIELD);
  screen.act("type --delay 150 1234");
  await pause(3000);
  yield row(
    "last letter until the one title shows",
    await screen.measureChange(LIST, () => screen.act("key 5")),
  );
  screen.act("key ctrl+a");
  await pause(500);
  yield row(
    "search emptied, until all titles show",
    await screen.measureChange(LIST, () => screen.act("key BackSpace")),
  );
  await end(program);
}
