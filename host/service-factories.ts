import { createMusicLibrary1500 } from "../music/create-library";
import type { ServiceFactories } from "./services";
import { createDataBackup } from "./start-data-backup";

/** The services of this program, the same on every desktop. */
export const serviceFactories: ServiceFactories = {
  dataBackup: createDataBackup(),
  music: createMusicLibrary1500,
};
