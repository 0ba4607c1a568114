/** Runs once before the tests that start the program. */
export { build as default } from "../tools/build";
