/** Moves files to the person's trash by the rules that Linux desktops share, so that they can be brought back. */
import { lstat, mkdir, realpath, rename, rm, stat, writeFile } from "node:fs/promises";
import { basename, dirname, isAbsolute, join, parse, relative, resolve } from "node:path";
import { errorCode } from "../../shared/errors";

interface TrashOptions {
  home: string;
  environment: NodeJS.ProcessEnv;
}

interface Trash {
  folder: string;
  /** The original place as the trash remembers it: relative to the top of a volume of its own. */
  place: string;
}

export async function moveToTrash(path: string, options: TrashOptions): Promise<void> {
  const named = resolve(path);
  // A link is moved itself, while links in its folder's path are followed.
  const item = join(await realpath(dirname(named)), basename(named));
  const { dev } = await lstat(item);
  const trash = await findTrash(item, dev, options);
  await mkdir(join(trash.folder, "files"), { recursive: true, mode: 0o700 });
  await mkdir(join(trash.folder, "info"), { recursive: true, mode: 0o700 });

  const { name, info } = await reserveName(trash, basename(item));
  try {
    await rename(item, join(trash.folder, "files", name));
  } catch (error) {
    await rm(info, { force: true });
    throw error;
  }
}

async function findTrash(item: string, device: number, options: TrashOptions): Promise<Trash> {
  const data = options.environment.XDG_DATA_HOME;
  const home = join(data && isAbsolute(data) ? data : join(options.home, ".local", "share"), "Trash");
  await mkdir(home, { recursive: true, mode: 0o700 });
  if ((await stat(home)).dev === device) return { folder: home, place: item };

  const top = await volumeTop(item, device);
  const place = relative(top, item);
  const user = String(process.getuid?.() ?? 0);
  const shared = join(top, ".Trash");
  const status = await lstat(shared).catch(() => undefined);
  // The shared folder counts only when nobody can take away or swap what others put there.
  if (status?.isDirectory() && (status.mode & 0o1000) !== 0) return { folder: join(shared, user), place };
  return { folder: join(top, `.Trash-${user}`), place };
}

async function volumeTop(item: string, device: number): Promise<string> {
  let top = dirname(item);
  while (top !== parse(top).root && (await lstat(dirname(top))).dev === device) top = dirname(top);
  return top;
}

/** The note is written first and only where none is: it holds the name against others at the same moment. */
async function reserveName(trash: Trash, wanted: string): Promise<{ name: string; info: string }> {
  const { name: stem, ext } = parse(wanted);
  for (let number = 1; ; number += 1) {
    const name = number === 1 ? wanted : `${stem}.${number}${ext}`;
    const info = join(trash.folder, "info", `${name}.trashinfo`);
    if (await lstat(join(trash.folder, "files", name)).catch(() => undefined)) continue;
    try {
      await writeFile(info, trashNote(trash.place, new Date()), { flag: "wx", mode: 0o600, flush: true });
      return { name, info };
    } catch (error) {
      if (errorCode(error) === "EEXIST") continue;
      await rm(info, { force: true });
      throw error;
    }
  }
}

function trashNote(place: string, now: Date): string {
  const local = new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString().slice(0, 19);
  const address = place.split("/").map(encodeURIComponent).join("/");
  return `[Trash Info]\nPath=${address}\nDeletionDate=${local}\n`;
}
