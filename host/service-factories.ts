import { createCoverRequest1200 } from "../catalogue/host/cover-search";
import { createDiscogs } from "../catalogue/host/discogs";
import { createCloud } from "../exchange/host/cloud-folder";
import { createLanThread } from "../exchange/host/lan-thread";
import { createRadio1980 } from "../extras/host/radio-relay";
import { createUpdater1020 } from "../install/updates/updater";
import { createMusicLibrary1500 } from "../music/create-library";
import { createOwnerOneDrive1990 } from "../music/share/owner-onedrive";
import { loadPrivateSources2000 } from "../music/share/prepared-sources";
import { openBundledPdf1604 } from "./bundled-pdf";
import { createPrinting } from "./printing";
import type { ServiceFactories } from "./services";
import { createSpeech } from "./speech";
import { createDataBackup } from "./start-data-backup";
import { createWindowLayout110 } from "./windows/layout";
import { createPlayerWindows } from "./windows/player-windows";
import { attachWindowRecovery100 } from "./windows/recovery";
import { createScreenAwake1800 } from "./windows/screen-awake";
import { createWindowsIntegration } from "./windows/shell-integration";

/** The services of this program, the same on every desktop. */
export const serviceFactories: ServiceFactories = {
  bundledPdf: openBundledPdf1604,
  cloud: createCloud,
  cover: () => ({ request: createCoverRequest1200() }),
  dataBackup: createDataBackup(),
  discogs: createDiscogs,
  lan: createLanThread,
  music: createMusicLibrary1500,
  ownerOneDrive: createOwnerOneDrive1990,
  playerWindows: createPlayerWindows,
  printing: createPrinting,
  privateSources: loadPrivateSources2000,
  radio: createRadio1980,
  screenAwake: createScreenAwake1800,
  speech: createSpeech,
  update: createUpdater1020,
  windowLayout: createWindowLayout110,
  windowRecovery: attachWindowRecovery100,
  windowsIntegration: createWindowsIntegration(),
};
