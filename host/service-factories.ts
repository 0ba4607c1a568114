import { createMusicLibrary1500 } from "../music/create-library";
import type { ServiceFactories } from "./services";

/** The services of this program, the same on every desktop. */
export const serviceFactories: ServiceFactories = { music: createMusicLibrary1500 };
