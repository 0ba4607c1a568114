/** `npm run package`: makes a Windows release. `--runtime FOLDER` takes any folder in place of Electron's runtime. */
import { RELEASE_PACKAGES, setUp } from "./setup.mjs";

setUp(RELEASE_PACKAGES);
(await import("tsx/esm/api")).register();
const { packageRelease } = await import("./package/package-release.ts");
await packageRelease(process.argv.slice(2)).catch((error) => {
  console.error(error.message);
  process.exitCode = 1;
});
