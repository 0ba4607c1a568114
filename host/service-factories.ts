import type { ServiceFactories } from "./services";

/** The services of this program, the same on every desktop. */
export const serviceFactories: ServiceFactories = {};
