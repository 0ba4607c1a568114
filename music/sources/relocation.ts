/** Lets a folder follow its volume when Windows gives the drive another letter. */
import { joinRunning, waitWithin } from "../../shared/async";
import { MUSIC_ROOT_ROLES, type MusicRootRole } from "../../shared/music";
import type { Library } from "../library";
import { keyPath } from "../paths";
import { homeLocation } from "./home-layout";
import type { SourceState } from "./state";
import { renewViews } from "./views";
import { identifyRoot, relocateRoot, type VolumeIdentity, type WindowsVolume } from "./volumes";

export interface Relocation {
  /** Finds folders whose drive got another letter. */
  refreshVolumes(force?: boolean): Promise<void>;
  /** Notes on which volumes newly chosen folders lie. */
  rememberRoots(roles: readonly MusicRootRole[]): Promise<void>;
}

const PAUSE_MS = 10_000;
/** Windows may need long for its first answer: a cold disk, a virus scanner that looks into every script. */
const RETRY_PAUSES_MS = [10_000, 30_000, 60_000];
const SERIAL_TIMEOUT = { milliseconds: 5000, error: () => new Error("The drive doesn't answer") };

export function createRelocation(library: Library, state: SourceState): Relocation {
  const { device } = library;
  const { changes, readVolumes } = state;
  let lastStart = Number.NEGATIVE_INFINITY;
  let failures = 0;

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

  const serialOf = (root: string) =>
    waitWithin(() => state.readSerial(root), { timeout: SERIAL_TIMEOUT }).catch(() => undefined);

  /** What the drives of the music folders hold now. Reading it takes no time and no other program. */
  async function lookAtDrives(): Promise<{ unmoved: Set<VolumeIdentity>; isKnown: boolean }> {
    const unmoved = new Set<VolumeIdentity>();
    let isKnown = true;
    const look = async (role: MusicRootRole) => {
      const [root, identity] = [library.sources.rootOf(role), device.rootIdentities.get(role)];
      if (root === undefined || isFixed(role, root) || !/^[a-z]:/i.test(root)) return;
      const serial = await serialOf(root);
      if (serial !== undefined && serial === identity?.serial) unmoved.add(identity);
      else if (identity || serial !== undefined) isKnown = false;
    };
    await Promise.all(MUSIC_ROOT_ROLES.map(look));
    return { unmoved, isKnown };
  }

  /** Notes by what the confirmed folders are known again; tells whether the device file has to be written. */
  async function noteSerials(): Promise<boolean> {
    let isChanged = false;
    for (const role of device.confirmedVolumes) {
      const [root, identity] = [library.sources.rootOf(role), device.rootIdentities.get(role)];
      const serial = root && (await serialOf(root));
      if (!identity || !serial || identity.serial === serial) continue;
      device.rootIdentities.set(role, { ...identity, serial });
      isChanged = true;
    }
    return isChanged;
  }

  function askLater(): void {
    const pause = RETRY_PAUSES_MS[failures];
    failures++;
    if (pause !== undefined) setTimeout(() => void refreshVolumes(true).catch(() => {}), pause).unref();
  }

  const check = joinRunning(async () => {
    lastStart = performance.now();
    const { unmoved, isKnown } = await lookAtDrives();
    // Windows needs seconds for its answer.
    const inventory = isKnown ? undefined : await readVolumes?.().catch(() => undefined);
    if (inventory || isKnown) failures = 0;
    else askLater();
    await changes.run(async () => {
      if (library.closed) return;
      const before = [...device.confirmedVolumes].join();
      device.confirmedVolumes.clear();
      for (const [role, identity] of device.rootIdentities) {
        if (!inventory && unmoved.has(identity)) device.confirmedVolumes.add(role);
      }
      let isChanged = inventory !== undefined && confirm(inventory);
      if (inventory && (await noteSerials())) isChanged = true;
      if (isChanged || before !== [...device.confirmedVolumes].join()) renewViews(library);
      if (isChanged) await library.saveDevice();
    });
  });

  async function refreshVolumes(force = false): Promise<void> {
    if (!readVolumes || library.closed) return;
    if (library.isOwnerLibrary && hasNothingToFind()) return;
    if (force || performance.now() - lastStart >= PAUSE_MS) await check();
  }

  return {
    refreshVolumes,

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
