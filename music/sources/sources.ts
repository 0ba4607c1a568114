/** The music sources: which folders there are, whether they may be used, and whether they are there. */
import { createSerialQueue } from "../../shared/async";
import type { Library, MusicHandlers } from "../library";
import { type Availability, createAvailability } from "./availability";
import { createChangeDevice } from "./changes";
import { createConfigure } from "./configure";
import { createSourceDiscovery1980 } from "./discovery";
import { createFolderRequests } from "./folder-requests";
import { createHomeProbe } from "./home-layout";
import { createIndexRequest } from "./index-request";
import { createRelocation, type Relocation } from "./relocation";
import { createShareRequests } from "./share-requests";
import type { SourceState } from "./state";
import { createSwitches, type Switches } from "./switches";
import { readVolumeSerial, readWindowsVolumes } from "./volumes";

export interface Sources extends Switches, Availability, Pick<Relocation, "refreshVolumes"> {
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
  /** Whether a music index is being taken over. */
  readonly isImportingIndex: boolean;
  /** Looks whether the two network folders of the home layout are there. */
  checkNas6800(force?: boolean): Promise<void>;
}

export function createSources(library: Library): Sources {
  const { sourceDiscovery1980, volumeReader, volumeSerial } = library.options;
  // All modules below get this same object, so a probe result or a running import noted by one is
  // seen by the others. `createSwitches` takes `discovery` out of it at once, so that must be set
  // before. Options win over the built-in readers, and without one `readVolumes` stays undefined
  // outside Windows.
  const state: SourceState = {
    discovery: sourceDiscovery1980 ?? createSourceDiscovery1980(),
    readVolumes: volumeReader ?? (process.platform === "win32" ? readWindowsVolumes : undefined),
    readSerial: volumeSerial ?? readVolumeSerial,
    changes: createSerialQueue(),
  };
  const relocation = createRelocation(library, state);
  // Settings, folder choices and the index import all get this one function, so their changes go
  // the same way.
  const changeDevice = createChangeDevice(library, state, relocation);
  return {
    ...createSwitches(library, state),
    ...createAvailability(library, state),
    refreshVolumes: relocation.refreshVolumes,
    checkNas6800: createHomeProbe(library, state),
    // Has to be a getter: a plain property would keep the value from the moment of creation, when
    // no import is running, and would stay false. Spreading the finished object into another would
    // freeze it in the same way.
    get isImportingIndex() {
      return state.isImportingIndex === true;
    },
    actions: {
      configure: createConfigure(library, changeDevice),
      ...createFolderRequests(library, state.discovery, changeDevice),
      ...createIndexRequest(library, state, changeDevice),
      ...createShareRequests(library),
    },
  };
}
