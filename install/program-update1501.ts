/** The contract that installer, updater, saved program states and the program itself share. */
export { plainPath1501 } from "../host/files/plain-path";
export * from "./file-proof";
export * from "./package-contract";
export * from "./package-paths";
export * from "./private-startup";
export * from "./versions";
export * from "./zip-entries";
