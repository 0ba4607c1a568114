/**
 * A plain Chromium takes no private schemes. Its pages see `app://klangfach/…` as `http://klangfach.localhost/…`
 * and `scheme://host/…` as `http://host.scheme.localhost/…`; the program only ever sees its own form.
 */
const MAIN_SCHEME = "app";

export function toPageAddress(address: string): string {
  return address.replace(/^([a-z]+):\/\/([^/?#]+)/, (origin, scheme: string, host: string) => {
    if (/^(https?|file)$/.test(scheme)) return origin;
    return scheme === MAIN_SCHEME ? `http://${host}.localhost` : `http://${host}.${scheme}.localhost`;
  });
}

export function toProgramAddress(address: string): string {
  return address.replace(
    /^http:\/\/([^/?#.:]+)(?:\.([^/?#.:]+))?\.localhost(?=[/?#]|$)/,
    (_origin, host: string, scheme: string = MAIN_SCHEME) => `${scheme}://${host}`,
  );
}
