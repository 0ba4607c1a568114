/** The two addresses that the program asks for updates. It follows nobody to a third one. */

/** The maker's server. The build sets it, to what `package.json` says of the release. */
const ORIGIN = process.env.KLANGFACH_UPDATE_ORIGIN ?? "https://updates.example.invalid";

export const CATALOG_URL1200 = `${ORIGIN}/v-software/service/catalog.php`;
/** As the catalogue names the package. */
export const PROGRAM_PATH1501 = "v-software/updates/diz-program.zip";
export const PROGRAM_URL1501 = `${ORIGIN}/${PROGRAM_PATH1501}`;

/** Without an expected address both are allowed. */
export function checkedDownloadURL1501(value: string, expected?: string): URL {
  const url = URL.canParse(value) ? new URL(value) : undefined;
  // The whole text is compared, so no user, port, query or fragment can stand in it.
  const isAllowed =
    url?.protocol === "https:" &&
    [CATALOG_URL1200, PROGRAM_URL1501].includes(value) &&
    url.href === value &&
    (expected === undefined || value === expected);
  if (!isAllowed) throw new Error("Unzulässige Programmupdateadresse");
  return url;
}
