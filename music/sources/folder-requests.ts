/** The requests that choose, offer and test music folders. */
import { constants } from "node:fs";
import { access, stat } from "node:fs/promises";
import { CodedError } from "../../shared/errors";
import { isPlainRecord } from "../../shared/json";
import { MUSIC_ROOT_ROLES, type MusicRootRole } from "../../shared/music";
import { isRootRole } from "../catalogue/records";
import { checkRequest1970 } from "../lanes";
import type { Library, MusicHandlers } from "../library";
import { absolute, keyPath } from "../paths";
import type { ChangeDevice } from "./changes";
import type { SourceDiscovery } from "./discovery";
import { requireValidRoot } from "./switches";

const TEST_MS = 4000;

type FolderActions = MusicHandlers<
  "selectRoot" | "useWindowsMusic1980" | "linkSources1980" | "checkRoots1950"
>;

export function createFolderRequests(
  library: Library,
  discovery: SourceDiscovery,
  changeDevice: ChangeDevice,
): FolderActions {
  const { device } = library;
  const { personalHome6800, pickFolder, windowsMusicPath1980 } = library.options;

  const roleOf = (value: unknown): MusicRootRole => (isRootRole(value) ? value : "primary");
  const answer = () => ({ settings: library.sources.publicSettings() });

  async function takeFolder(role: MusicRootRole, folder: string): Promise<void> {
    await changeDevice(() => ({ settings: { ...device.settings, [`${role}Root`]: folder } }));
  }

  function startScan(): void {
    library.scan.startScan(false).catch(() => undefined);
  }

  function refuseHomeLayout(): void {
    if (!personalHome6800) return;
    const message = "Die privaten Musikquellen werden im Quellenmodus verwaltet.";
    throw new CodedError("source_forbidden", message);
  }

  async function isReadable(folder: string): Promise<boolean> {
    try {
      const status = await library.deadline(folder, () => stat(folder), TEST_MS);
      await library.deadline(folder, () => access(folder, constants.R_OK), TEST_MS);
      return status.isDirectory();
    } catch {
      return false;
    }
  }

  return {
    async selectRoot({ defer, role: wanted }) {
      const role = roleOf(wanted);
      if (personalHome6800 && (role === "primary" || role === "fallback")) {
        throw new CodedError("source_forbidden", "Die beiden NAS-Musikordner sind fest eingestellt.");
      }
      if (!pickFolder) throw new CodedError("unavailable", "Native music folder picker unavailable");
      const picked = await pickFolder(role);
      // Whoever was told that the choice failed must not find it made.
      checkRequest1970();
      if (!picked) return { cancelled: true };
      const path = absolute(picked);
      requireValidRoot(library, path);
      if (personalHome6800 && role === "additional" && library.sources.kind(path) !== "onedrive") {
        const message = "Als weitere Quelle steht OneDrive/Klangfach zur Verfügung.";
        throw new CodedError("source_forbidden", message);
      }
      device.approved.add(keyPath(path));
      if (defer === true) return { ...answer(), selected: { role, path } };
      await takeFolder(role, path);
      return answer();
    },

    async useWindowsMusic1980({ role }) {
      refuseHomeLayout();
      if (!windowsMusicPath1980) throw new CodedError("unavailable", "Windows music folder unavailable");
      const folder = absolute(windowsMusicPath1980);
      requireValidRoot(library, folder);
      device.approved.add(keyPath(folder));
      await takeFolder(roleOf(role), folder);
      startScan();
      return answer();
    },

    async linkSources1980({ selections }) {
      refuseHomeLayout();
      const hasNewFolders = await changeDevice(() => {
        const settings = { ...device.settings };
        const linked: string[] = [];
        for (const { id, mode } of checkedSelections(selections)) {
          if (mode === "skip") continue;
          const source = discovery.candidates().find((candidate) => candidate.id === id);
          if (!source || (mode !== "add" && mode !== "primary")) throw invalidSelection();
          const path = absolute(source.path);
          requireValidRoot(library, path);
          const role =
            mode === "primary"
              ? mode
              : (["fallback", "additional"] as const).find((place) => !settings[`${place}Root`]);
          if (!role) {
            const message = "Choose an existing source to replace in the music settings";
            throw new CodedError("source_slots_full", message);
          }
          settings[`${role}Root`] = path;
          linked.push(keyPath(path));
        }
        for (const key of linked) device.approved.add(key);
        return { settings, discoveredHandled1980: true };
      });
      if (hasNewFolders) startScan();
      return answer();
    },

    async checkRoots1950(fields) {
      const { sources } = library;
      const tests = MUSIC_ROOT_ROLES.flatMap((role) => {
        const given = fields[`${role}Root`] ?? sources.rootOf(role);
        if (given === undefined) return [];
        const folder = absolute(given);
        const isUsed = sources.isSwitchedOn(role, folder) && sources.isValidRoot(folder);
        if (isUsed && !device.approved.has(keyPath(folder))) {
          throw new CodedError("unapproved", "Choose the music folder first");
        }
        return [async () => [role, isUsed && (await isReadable(folder))] as const];
      });
      return { availability: Object.fromEntries(await Promise.all(tests.map((test) => test()))) };
    },
  };
}

function invalidSelection(): CodedError {
  return new CodedError("invalid_source", "Invalid source selection");
}

function checkedSelections(selections: unknown): Record<string, unknown>[] {
  if (!Array.isArray(selections) || !selections.every(isPlainRecord)) throw invalidSelection();
  return selections;
}
