import { APP_ORIGIN } from "../../../shared/bridge";

/**
 * The address under which this page loads something of the program's own (`app://klangfach/…`). Where the desktop
 * can't serve that scheme, the page stands on another origin. Stored data and messages keep the `app:` form.
 */
export function loadableAddress(address: string): string {
  return address.startsWith(`${APP_ORIGIN}/`) ? location.origin + address.slice(APP_ORIGIN.length) : address;
}
