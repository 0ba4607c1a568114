/** Takes new folders, switches and settings into use, whole or not at all. */
import { sameValue } from "../../shared/json";
import { MUSIC_ROOT_ROLES, type MusicRootRole } from "../../shared/music";
import type { DeviceState, Library } from "../library";
import { keyPath } from "../paths";
import type { Relocation } from "./relocation";
import type { SourceState } from "./state";

export type DeviceChange = Partial<
  Pick<DeviceState, "discoveredHandled1980" | "enabledProfiles3000" | "settings">
>;

/**
 * Stores what `prepare` gives. When that fails, or what has to follow the storing, everything is as it was before and
 * the failure goes on. Tells whether folders changed.
 */
export type ChangeDevice = (prepare: () => DeviceChange, follow?: () => Promise<void>) => Promise<boolean>;

export function createChangeDevice(
  library: Library,
  { changes }: SourceState,
  { rememberRoots }: Relocation,
): ChangeDevice {
  const { device } = library;

  return (prepare, follow) =>
    changes.run(async () => {
      const before = {
        settings: device.settings,
        enabledProfiles3000: device.enabledProfiles3000,
        discoveredHandled1980: device.discoveredHandled1980,
        rootIdentities: new Map(device.rootIdentities),
      };
      const confirmed = [...device.confirmedVolumes];
      Object.assign(device, prepare());
      const { settings } = device;
      const roles = MUSIC_ROOT_ROLES.filter(
        (role) => (settings[`${role}Root`] || null) !== (before.settings[`${role}Root`] || null),
      );
      for (const role of roles) invalidateRoot(library, role, before.settings[`${role}Root`]);
      const isOtherUse =
        roles.length > 0 ||
        settings.sourceMode6800 !== before.settings.sourceMode6800 ||
        !sameValue([...device.enabledProfiles3000], [...before.enabledProfiles3000]);
      // At once: a scan that went on in the earlier folder would note its files as seen in the new one.
      if (isOtherUse) library.job?.controller.abort();
      try {
        await rememberRoots(roles);
        await library.saveDevice();
        await follow?.();
      } catch (error) {
        Object.assign(device, before);
        device.confirmedVolumes.clear();
        for (const role of confirmed) device.confirmedVolumes.add(role);
        if (follow) await library.saveDevice().catch(() => undefined);
        throw error;
      } finally {
        // After a failure too: searches and scans may have begun with what was taken back.
        if (isOtherUse) library.sources.changedSources3000();
      }
      return roles.length > 0;
    });
}

/** Files last seen under the earlier folder don't count as seen under the new one. */
function invalidateRoot(
  { catalogue }: Library,
  role: MusicRootRole,
  previous: string | null | undefined,
): void {
  if (!previous) return;
  const key = keyPath(previous);
  let isMarked = false;
  for (const { location } of catalogue.locations.values()) {
    if (location.rootId !== role || location.checkedRoot) continue;
    location.checkedRoot = key;
    isMarked = true;
  }
  if (isMarked) catalogue.touch();
}
