/** `npm run test:windows`: the program's tests as a Windows program, under Wine. Words after it choose host tests. */
import { RELEASE_PACKAGES, setUp } from "./setup.mjs";

if (process.platform !== "linux") throw new Error("On Windows itself `npm test` does all of this.");
setUp([...RELEASE_PACKAGES, "wine", "wine64"]);
(await import("tsx/esm/api")).register();
await import("./windows/run-tests.ts");
