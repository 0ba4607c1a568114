/** The program with all that its host does on Windows alone, for tests on other systems. */
import { electronDesktop } from "../desktop/electron";
import { programDirectoryOf } from "../host/run-program";
import { serviceFactories } from "../host/service-factories";
import { startHost } from "../host/start";
import { createMusicLibrary1500 } from "../music/create-library";
import { createSourceDiscovery1980 } from "../music/sources/discovery";
import { classifySource1980, isOneDriveMusicFolder3000 } from "../music/sources/one-drive-folders";

const hostDirectory = import.meta.dirname;
const { OneDrive = "" } = process.env;

startHost({
  desktop: electronDesktop,
  hostDirectory,
  programDirectory: programDirectoryOf(hostDirectory),
  platform: "win32",
  services: {
    ...serviceFactories,
    music: (options) =>
      createMusicLibrary1500({
        ...options,
        // Here an account's folder lies on no drive with a letter.
        sourceDiscovery1980: {
          ...createSourceDiscovery1980(),
          kind: (path) => classifySource1980(path, { oneDrivePaths: [OneDrive], drives: [] }),
          validOneDriveRoot: (path) => isOneDriveMusicFolder3000(path, [OneDrive]),
        },
      }),
  },
});
