import { isLanguage } from "../shared/languages";

/** Whether an address is the page of the spectrum window, which may switch full screen and close that window. */
export function isSpectrumUrl1605(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, host, username, password, pathname, searchParams } = new URL(address);
  return (
    protocol === "app:" &&
    host === "klangfach" &&
    username === "" &&
    password === "" &&
    pathname === "/index.html" &&
    searchParams.size === 2 &&
    searchParams.get("spectrum1605") === "1" &&
    isLanguage(searchParams.get("lang"))
  );
}
