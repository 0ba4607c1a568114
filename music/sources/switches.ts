/** Which music sources there are, and whether they may be used: switched on, permitted, approved. */
import { firstSignal } from "../../shared/async";
import { CodedError } from "../../shared/errors";
import {
  MUSIC_ROOT_ROLES,
  type MusicRoot3000,
  type MusicRootRole,
  type MusicSettings1500,
  type MusicSourceId,
  type MusicSourceKind,
} from "../../shared/music";
import type { Library, SourceContext } from "../library";
import { keyPath } from "../paths";
import { idFor } from "../values";
import { allowedInMode6800 } from "./home-layout";
import { folderKey } from "./one-drive-folders";
import type { SourceState } from "./state";
import { renewViews } from "./views";

export interface Switches {
  /** The folder of a place, as long as there is one. */
  rootOf(role: MusicRootRole): string | undefined;
  /** All folders in the order of their places, the share last. */
  roots(): MusicRoot3000[];
  /** The settings as the page gets them. */
  publicSettings(): MusicSettings1500;
  /** The switches of all listed sources. */
  sourceEnabled3000(): Record<string, boolean>;
  kind(path: string): MusicSourceKind;

  isEnabled(source: MusicSourceId): boolean;
  /** Whether a folder may be used in a place, as far as switches and modes tell; it needn't be there yet. */
  isSwitchedOn(source: MusicSourceId, root: string | undefined): boolean;
  isPermitted(source: MusicSourceId): boolean;
  /** In OneDrive only an account's own music folder is valid. */
  isValidRoot(path: string): boolean;
  /** Whether the folder of a place was chosen by the user, and still lies where it was. */
  isApproved(role: MusicRootRole): boolean;
  /** Learns which drives and accounts there are, and asks anew which folders are an account's music folder. */
  loadDiscovery(): Promise<void>;
  cloudEnabled3000(): Promise<boolean>;
  /** Fails unless the source is switched on and permitted. */
  requireEnabled3000(source: MusicSourceId): void;
  /** Does the work under a signal that also fires when the source is switched off. */
  readSource3000<Value>(
    source: MusicSourceId,
    context: SourceContext,
    work: (context: SourceContext) => Promise<Value>,
  ): Promise<Value>;

  /** Stops what no longer may go on after folders or switches changed, and tells the page. */
  changedSources3000(): void;
  /** A folder that only moved keeps its switch. */
  carrySwitch(role: MusicRootRole, from: string | null | undefined, to: string): void;
}

function wrongOneDriveFolder(): CodedError {
  const message = "OneDrive benötigt den Ordner Klangfach direkt im Kontostamm.";
  return new CodedError("onedrive_wrong_folder", message);
}

/** What a folder must be before it becomes a source. */
export function requireValidRoot({ sources }: Library, root: string): void {
  if (!sources.isValidRoot(root)) throw wrongOneDriveFolder();
}

/** Names that are put together each time would cost a search as much as all else that is asked of a file. */
const rootSettings = {
  primary: "primaryRoot",
  fallback: "fallbackRoot",
  additional: "additionalRoot",
  indexed1990: "indexed1990Root",
} as const satisfies Record<MusicRootRole, string>;

export function createSwitches(library: Library, state: SourceState): Switches {
  const { device, options } = library;
  const { discovery } = state;
  const validRoots = new Map<string, boolean>();
  const profiles = new Map<MusicSourceId, { root: string | undefined; id: string }>();
  const reads = new Set<{ source: MusicSourceId; controller: AbortController }>();

  const rootOf = (role: MusicRootRole) => device.settings[rootSettings[role]] || undefined;
  const rootOfSource = (source: MusicSourceId) => (source === "share1990" ? undefined : rootOf(source));

  /** Every file of a search asks for it, so the last one of each source is kept. */
  function profileId(source: MusicSourceId, root: string | undefined): string {
    const known = profiles.get(source);
    if (known && known.root === root) return known.id;
    const place = source === "share1990" ? "onedrive-share" : keyPath(root ?? "");
    const id = idFor(`source3000|${source}|${place}`);
    profiles.set(source, { root, id });
    return id;
  }

  function isSwitchedOn(source: MusicSourceId, root: string | undefined): boolean {
    const isAllowed =
      !options.personalHome6800 ||
      allowedInMode6800({
        role: source,
        root,
        mode: device.settings.sourceMode6800,
        nas: state.nas,
        sourceKind: source === "additional" && root ? discovery.kind(root) : undefined,
      });
    return isAllowed && device.enabledProfiles3000.get(profileId(source, root)) !== false;
  }

  function isEnabled(source: MusicSourceId): boolean {
    const root = rootOfSource(source);
    const exists = source === "share1990" ? options.ownedCloud1990 !== undefined : root !== undefined;
    return exists && isSwitchedOn(source, root);
  }

  function isValidRoot(path: string): boolean {
    const known = validRoots.get(path);
    if (known !== undefined) return known;
    const isValid = discovery.kind(path) !== "onedrive" || discovery.validOneDriveRoot(path);
    validRoots.set(path, isValid);
    return isValid;
  }

  function isPermitted(source: MusicSourceId): boolean {
    const root = rootOfSource(source);
    return isEnabled(source) && (root === undefined || isValidRoot(root));
  }

  function isApproved(role: MusicRootRole): boolean {
    const root = rootOf(role);
    if (root === undefined || !device.approved.has(keyPath(root))) return false;
    return !device.rootIdentities.has(role) || device.confirmedVolumes.has(role);
  }

  function requireEnabled3000(source: MusicSourceId): void {
    if (!isEnabled(source)) throw new CodedError("source_disabled", "Musikquelle ist ausgeschaltet.");
    if (!isPermitted(source)) throw wrongOneDriveFolder();
  }

  function roots(): MusicRoot3000[] {
    const list = MUSIC_ROOT_ROLES.flatMap((role): MusicRoot3000[] => {
      const path = rootOf(role);
      if (path === undefined) return [];
      return [
        {
          id: role,
          profileId: profileId(role, path),
          role,
          path,
          kind: discovery.kind(path),
          enabled: isEnabled(role),
          approved: isValidRoot(path) && isApproved(role),
        },
      ];
    });
    const share = options.ownedCloud1990;
    if (share?.configured) {
      list.push({
        id: "share1990",
        profileId: profileId("share1990", undefined),
        role: "onedrive",
        path: "OneDrive/Klangfach",
        kind: "onedrive",
        enabled: isEnabled("share1990"),
        approved: share.verified,
        virtual3000: true,
      });
    }
    return list;
  }

  const switchesOf = (list: readonly MusicRoot3000[]): Record<string, boolean> =>
    Object.fromEntries(list.map(({ enabled, id }) => [id, enabled]));

  return {
    rootOf,
    roots,
    sourceEnabled3000: () => switchesOf(roots()),
    kind: discovery.kind,
    isEnabled,
    isSwitchedOn,
    isPermitted,
    isValidRoot,
    isApproved,
    requireEnabled3000,

    publicSettings() {
      const linked = new Set(MUSIC_ROOT_ROLES.map((role) => folderKey(rootOf(role) ?? "")));
      const detected = options.personalHome6800 ? [] : discovery.candidates();
      const list = roots();
      return {
        ...device.settings,
        ...(options.personalHome6800 && { nas6800: state.nas ?? null }),
        sourceEnabled3000: switchesOf(list),
        sourceRevision3000: device.sourceRevision3000,
        windowsMusicPath1980: options.windowsMusicPath1980,
        discoveredHandled1980: device.discoveredHandled1980,
        detectedSources1980: detected.filter(({ path }) => !linked.has(folderKey(path))),
        roots: list,
      };
    },

    async loadDiscovery() {
      await discovery.load();
      validRoots.clear();
    },

    async cloudEnabled3000() {
      const share = options.ownedCloud1990;
      if (!share || !isPermitted("share1990")) return false;
      await share.ready.catch(() => undefined);
      return share.enabled && isPermitted("share1990");
    },

    async readSource3000(source, context, work) {
      requireEnabled3000(source);
      const read = { source, controller: new AbortController() };
      reads.add(read);
      try {
        return await work({ ...context, signal: firstSignal(context.signal, read.controller.signal) });
      } finally {
        reads.delete(read);
      }
    },

    changedSources3000() {
      device.sourceRevision3000++;
      for (const { controller, source } of reads) {
        try {
          requireEnabled3000(source);
        } catch (error) {
          controller.abort(error);
        }
      }
      library.job?.controller.abort();
      library.extensions.cancelCloud();
      library.playback.forgetRootFailures();
      library.statistics.forgetLastStats();
      renewViews(library);
      library.publish();
    },

    carrySwitch(role, from, to) {
      const before = device.enabledProfiles3000.get(profileId(role, from ?? undefined));
      const id = profileId(role, to);
      if (before === undefined) device.enabledProfiles3000.delete(id);
      else device.enabledProfiles3000.set(id, before);
    },
  };
}
