/**
 * Holds the program's folders to their order: a folder uses the rows above its own, never its neighbours or a later
 * row. Whoever adds a folder gives it a place here.
 */
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { dirname, join, posix, relative, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { parseSync, Visitor } from "vite";

const repository = resolve(import.meta.dirname, "..");

/** From the ground up. `shared` is the first row of both sides. */
const HOST_ROWS = [
  ["shared"],
  ["host/files", "host/image", "host/http", "host/processes", "desktop"],
  ["audio", "install"],
  ["host/data", "host/windows"],
  ["music"],
  ["install/setup"],
  ["exchange/host", "catalogue/host", "extras/host", "install/updates"],
  ["host"],
];
const PAGE_ROWS = [
  ["shared"],
  ["records"],
  ["texts"],
  ["documents"],
  ["ui/shell/base"],
  ["ui/shell/preferences"],
  ["ui/shell/store"],
  ["ui/shell/root"],
  ["ui/lists", "catalogue", "extras", "ui/shell/help"],
  ["ui/collection", "ui/player", "exchange", "ui/shell/settings", "ui/shell/updates"],
  ["ui/shell/frame"],
];
const folders = new Map(
  [HOST_ROWS, PAGE_ROWS].flatMap((rows, side) =>
    rows.flatMap((row, level) => row.map((folder) => [folder, { side, level }] as const)),
  ),
);
/** What the build and the tests use; the program itself uses nothing of it. */
const BESIDE = ["tools", "e2e", "web", "assets", "windows-tools"];

/** The folder with a row that a file lies in: the innermost one. */
function roomOf(file: string): string | undefined {
  let folder = dirname(file);
  while (folder !== "." && !folders.has(folder)) folder = dirname(folder);
  return folder === "." ? undefined : folder;
}

/** Why one file may not use another; nothing when it may. */
export function layerFault(file: string, used: string): string | undefined {
  const [room, usedRoom] = [roomOf(file), roomOf(used)];
  if (room === undefined) return `${file} lies in no folder of the program`;
  const [own, other] = [folders.get(room), usedRoom === undefined ? undefined : folders.get(usedRoom)];
  if (own === undefined || room === usedRoom) return undefined;
  if (other === undefined) return `${file} uses ${used}, which is no part of the program`;
  if (usedRoom === "shared") return undefined;
  if (room !== "shared" && own.side === other.side && other.level < own.level) return undefined;
  return `${file} uses ${used}: ${room} doesn't stand on ${usedRoom}`;
}

/** What a file imports from the repository, also for its types alone. */
export function importsOf(path: string, source: string): string[] {
  const found: string[] = [];
  const add = (module: { value?: unknown } | null) => {
    if (typeof module?.value === "string" && module.value.startsWith(".")) {
      found.push(posix.join(posix.dirname(path), module.value));
    }
  };
  new Visitor({
    ImportDeclaration: ({ source }) => add(source),
    ExportNamedDeclaration: ({ source }) => add(source),
    ExportAllDeclaration: ({ source }) => add(source),
    ImportExpression: ({ source }) => add(source as { value?: unknown }),
    TSImportType: ({ source }) => add(source),
  }).visit(parseSync(path, source).program);
  return found;
}

/** The program's own sources; tests and their helpers may use what they need. */
function programFiles(): string[] {
  const tops = new Set([...folders.keys()].map((folder) => folder.split("/")[0] ?? folder));
  return [...tops]
    .filter((top) => existsSync(join(repository, top)))
    .flatMap((top) =>
      readdirSync(join(repository, top), { recursive: true, encoding: "utf8" }).map((file) =>
        join(top, file).replaceAll("\\", "/"),
      ),
    )
    .filter((file) => /\.tsx?$/.test(file) && !/\.test\.|\/testing\//.test(file));
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) {
  const known = readdirSync(repository, { withFileTypes: true })
    .filter((entry) => entry.isDirectory() && !/^\.|^(node_modules|out)$/.test(entry.name))
    .map(({ name }) => name);
  const homeless = known.filter(
    (name) => !BESIDE.includes(name) && ![...folders.keys()].some((folder) => folder.split("/")[0] === name),
  );
  const faults = [
    ...homeless.map((name) => `${name}/ has no place in the order of the folders`),
    ...programFiles().flatMap((file) =>
      importsOf(file, readFileSync(join(repository, file), "utf8"))
        .map((used) => layerFault(file, relative(".", used).replaceAll("\\", "/")))
        .filter((fault) => fault !== undefined),
    ),
  ];
  for (const fault of new Set(faults)) console.log(fault);
  process.exitCode = faults.length === 0 ? 0 : 1;
}
