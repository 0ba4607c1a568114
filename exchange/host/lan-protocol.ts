/** What both ends of an exchange over the local network agree on: addresses, names, sizes and checksums. */
import { networkInterfaces } from "node:os";
import { sha256Hex } from "../../host/files/sha256";
import { isSha256Hex } from "../../shared/checks";

export const PREFIX = "/velquor-lan/v1";
/** The largest payload. */
export const MAX_BYTES = 256 * 1024 * 1024;
/** Of a request that carries no payload. */
export const MOST_PLAIN_BYTES = 2048;
const FAMILIES: readonly unknown[] = ["KF"];

/** JSON may double a payload in size. */
export function bodyLimit(maximum: number): number {
  return maximum * 2 + 4096;
}

export function hash(text: string): string {
  return sha256Hex(text);
}

export function privateIPv4(address: unknown, allowLoopback = false): address is string {
  if (typeof address !== "string") return false;
  const parts = address.split(".");
  if (
    parts.length !== 4 ||
    !parts.every((part) => /^(?:0|[1-9]\d{0,2})$/.test(part) && Number(part) <= 255)
  ) {
    return false;
  }
  const [first, second = 0] = parts.map(Number);
  return (
    first === 10 ||
    (first === 172 && second >= 16 && second <= 31) ||
    (first === 192 && second === 168) ||
    (allowLoopback && first === 127)
  );
}

export interface LanAddress {
  /** Of the network interface. */
  readonly name: string;
  readonly address: string;
}

/** This computer's addresses in private networks. */
export function lanAddresses(): LanAddress[] {
  try {
    return Object.entries(networkInterfaces()).flatMap(([name, addresses = []]) =>
      addresses
        .filter(({ internal, family, address }) => !internal && family === "IPv4" && privateIPv4(address))
        .map(({ address }) => ({ name, address })),
    );
  } catch {
    return [];
  }
}

/** The origin of an address that somebody typed, when it lies in the private network. */
export function checkedUrl(text: unknown, allowLoopback = false): string {
  if (typeof text !== "string" || text === "" || text.length > 256) {
    throw new Error("Lokale WLAN-Adresse fehlt.");
  }
  const url = URL.canParse(text) ? new URL(text) : undefined;
  const isPlain =
    url?.protocol === "http:" &&
    !url.username &&
    !url.password &&
    !/[?#]/.test(text) &&
    url.pathname === "/" &&
    privateIPv4(url.hostname, allowLoopback);
  if (!url || !isPlain) {
    throw new Error("Nur eine private IPv4-WLAN-Adresse ohne Umleitung ist erlaubt.");
  }
  if (url.port === "0") throw new Error("Ungültiger lokaler Port.");
  return url.origin;
}

export function checkFamily(family: unknown): void {
  if (!FAMILIES.includes(family)) throw new Error("Unbekannte Programmfamilie.");
}

export function checkDeviceLabel(label: unknown): void {
  const isLabel = typeof label === "string" && label.trim() !== "" && label.length <= 128;
  if (!isLabel || [...label].some((character) => character < " ")) throw new Error("Ungültiger Gerätename.");
}

/** The id of a packet or of its preview. */
export function isPacketId(id: unknown): id is string {
  return typeof id === "string" && /^[A-Za-z0-9_-]{8,128}$/.test(id);
}

export function checkPayload(payload: unknown, maximum: number): asserts payload is string {
  if (typeof payload !== "string" || payload === "" || Buffer.byteLength(payload) > maximum) {
    throw new Error("Das Datenpaket ist leer oder zu groß.");
  }
}

export function checkChecksum(payload: string, sha256: unknown): void {
  if (!isSha256Hex(sha256) || hash(payload) !== sha256) throw new Error("Datenprüfsumme stimmt nicht.");
}
