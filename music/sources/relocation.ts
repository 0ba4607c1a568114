/** Lets a folder follow its volume when Windows gives the drive another letter. */
import { joinRunning } from "../../shared/async";
import { MUSIC_ROOT_ROLES, type MusicRootRole } from "../../shared/music";
import type { Library } from "../library";
import { keyPath } from "../paths";
import { homeLocation } from "./home-layout";
import type { SourceState } from "./state";
import { renewViews } from "./views";
import { identifyRoot, relocateRoot, type WindowsVolume } from "./volumes";

export interface Relocation {
  /** Finds folders whose drive got another letter. */
  refreshVolumes(force?: boolean): Promise<void>;
  /** Notes on which volumes newly chosen folders lie. */
  rememberRoots(roles: readonly MusicRootRole[]): Promise<void>;
}

const PAUSE_MS = 10_000;

export function createRelocation(library: Library, state: SourceState): Relocation {
  const { device } = library;
  const { changes, readVolumes } = state;
  let lastStart = Number.NEGATIVE_INFINITY;

  const isFixed = (role: MusicRootRole, root: string) =>
    library.options.personalHome6800 && homeLocation(role, root);

  /** An owner's network folders have no volume, so there is nothing to ask for. */
  function hasNothingToFind(): boolean {
    const { sources } = library;
    return MUSIC_ROOT_ROLES.every((role) => {
      const root = sources.rootOf(role);
      if (root === undefined) return true;
      return !device.rootIdentities.has(role) && (sources.kind(root) !== "local" || /^[mn]:/i.test(root));
    });
  }

  function moveRoot(role: MusicRootRole, from: string, to: string): void {
    const before = keyPath(from);
    const now = keyPath(to);
    let isMarked = false;
    for (const { location } of library.catalogue.locations.values()) {
      if (location.rootId !== role || location.checkedRoot !== before) continue;
      location.checkedRoot = now;
      isMarked = true;
    }
    if (isMarked) library.catalogue.touch();
    library.sources.carrySwitch(role, from, to);
    device.approved.add(now);
    device.settings = { ...device.settings, [`${role}Root`]: to };
  }

  /** Confirms each folder whose volume is there; tells whether the device file has to be written. */
  function confirm(inventory: readonly WindowsVolume[]): boolean {
    let isChanged = false;
    for (const role of MUSIC_ROOT_ROLES) {
      const root = library.sources.rootOf(role);
      if (root === undefined || isFixed(role, root)) continue;
      if (!device.rootIdentities.has(role)) {
        const found = identifyRoot(root, inventory);
        if (!found) continue;
        device.rootIdentities.set(role, found);
        isChanged = true;
      }
      const place = relocateRoot(device.rootIdentities.get(role), inventory);
      if (place === null) continue;
      device.confirmedVolumes.add(role);
      if (keyPath(place) === keyPath(root)) continue;
      moveRoot(role, root, place);
      isChanged = true;
    }
    return isChanged;
  }

  const check = joinRunning(async () => {
    lastStart = performance.now();
    const inventory = await readVolumes?.().catch(() => undefined);
    await changes.run(async () => {
      if (library.closed) return;
      const before = [...device.confirmedVolumes].join();
      device.confirmedVolumes.clear();
      const isChanged = inventory !== undefined && confirm(inventory);
      if (isChanged || before !== [...device.confirmedVolumes].join()) renewViews(library);
      if (isChanged) await library.saveDevice();
    });
  });

  return {
    async refreshVolumes(force = false) {
      if (!readVolumes || library.closed) return;
      if (library.isOwnerLibrary && hasNothingToFind()) return;
      if (force || performance.now() - lastStart >= PAUSE_MS) await check();
    },

    async rememberRoots(roles) {
      const chosen = roles.flatMap((role) => {
        device.rootIdentities.delete(role);
        device.confirmedVolumes.delete(role);
        const root = library.sources.rootOf(role);
        return root === undefined || isFixed(role, root) ? [] : [{ role, root }];
      });
      if (chosen.length === 0) return;
      const inventory = (await readVolumes?.().catch(() => undefined)) ?? [];
      for (const { role, root } of chosen) {
        const identity = identifyRoot(root, inventory);
        if (!identity) continue;
        device.rootIdentities.set(role, identity);
        device.confirmedVolumes.add(role);
      }
    },
  };
}
