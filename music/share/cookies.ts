/** What the service's answers ask to be told again, kept in memory for one run of the program. */

interface Cookie {
  readonly name: string;
  readonly value: string;
  readonly domain: string;
  /** Only the host that set it gets it back. */
  readonly isHostOnly: boolean;
  readonly path: string;
  /** In milliseconds since 1970. */
  readonly expires: number;
}

interface CookieJar {
  take(address: URL, headers: Headers): void;
  headerFor(address: URL): string | undefined;
}

const MOST_COOKIES = 200;
const LONGEST_COOKIE = 8192;

export function createCookieJar(): CookieJar {
  const cookies = new Map<string, Cookie>();
  return {
    take(address, headers) {
      for (const text of headers.getSetCookie()) {
        const cookie = text.length <= LONGEST_COOKIE ? parseCookie(text, address) : undefined;
        if (!cookie) continue;
        const key = JSON.stringify([cookie.domain, cookie.path, cookie.name]);
        cookies.delete(key);
        if (cookie.expires > Date.now() && cookies.size < MOST_COOKIES) cookies.set(key, cookie);
      }
    },
    headerFor(address) {
      const sent = [...cookies.values()]
        .filter((cookie) => cookie.expires > Date.now() && belongsTo(cookie, address))
        .sort((a, b) => b.path.length - a.path.length);
      return sent.map(({ name, value }) => `${name}=${value}`).join("; ") || undefined;
    },
  };
}

function belongsTo({ domain, isHostOnly, path }: Cookie, { hostname, pathname }: URL): boolean {
  const isHost = hostname === domain || (!isHostOnly && hostname.endsWith(`.${domain}`));
  const isBelow = pathname === path || pathname.startsWith(path.endsWith("/") ? path : `${path}/`);
  return isHost && isBelow;
}

/** Nothing for a cookie of a host that the answer didn't come from. */
function parseCookie(text: string, { hostname, pathname }: URL): Cookie | undefined {
  const [pair = "", ...parts] = text.split(";").map((part) => part.trim());
  const [name, value] = splitPair(pair);
  if (!name) return undefined;
  const attributes = new Map(parts.map(splitPair).map(([key, value]) => [key.toLowerCase(), value]));
  const domain = attributes.get("domain")?.toLowerCase().replace(/^\./, "");
  const isHostOnly = !domain;
  if (domain && !(domain.includes(".") && (hostname === domain || hostname.endsWith(`.${domain}`)))) {
    return undefined;
  }
  const path = attributes.get("path");
  return {
    name,
    value,
    domain: domain || hostname,
    isHostOnly,
    path: path?.startsWith("/") ? path : pathname.slice(0, pathname.lastIndexOf("/")) || "/",
    expires: expiryOf(attributes),
  };
}

function splitPair(text: string): [name: string, value: string] {
  const end = text.indexOf("=");
  return end < 0 ? [text, ""] : [text.slice(0, end).trim(), text.slice(end + 1).trim()];
}

function expiryOf(attributes: ReadonlyMap<string, string>): number {
  const seconds = attributes.get("max-age");
  if (seconds && /^-?\d+$/.test(seconds)) return Date.now() + Number(seconds) * 1000;
  const time = Date.parse(attributes.get("expires") ?? "");
  return Number.isNaN(time) ? Number.POSITIVE_INFINITY : time;
}
