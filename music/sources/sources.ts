import type {
  MusicLocation1500,
  MusicRecord1500,
  MusicRoot3000,
  MusicRootRole,
  MusicSettings1500,
  MusicSourceId,
  MusicSourceKind,
} from "../../shared/music";
import type { MusicHandlers, SourceContext } from "../library";

export interface Sources {
  readonly actions: MusicHandlers<
    | "configure"
    | "selectRoot"
    | "useWindowsMusic1980"
    | "linkSources1980"
    | "checkRoots1950"
    | "importIndex1990"
    | "privateSourceStatus2001"
    | "privateSourceCheck3000"
    | "privateSourceSave2001"
  >;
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
  isPermitted(source: MusicSourceId): boolean;
  isValidRoot(path: string): boolean;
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
  rememberRoot(role: MusicRootRole, root: string | null | undefined): Promise<void>;
  /** Files last seen under the earlier folder don't count as seen under the new one. */
  invalidateRoot(role: MusicRootRole, previous: string | null | undefined): void;
  /** A folder that only moved keeps its switch. */
  carrySwitch(role: MusicRootRole, from: string | null | undefined, to: string): void;

  /** Looks whether the two network folders of the home layout are there. */
  checkNas6800(force?: boolean): Promise<void>;
  /** Finds folders whose drive got another letter. */
  refreshVolumes(force?: boolean): Promise<void>;
  /** The test whether a file is there now; made anew for each use. */
  sourceAvailability(): (location: MusicLocation1500) => boolean;
  usable(record: MusicRecord1500, isAvailable: (location: MusicLocation1500) => boolean): boolean;
}
