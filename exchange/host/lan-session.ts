/**
 * Lets one phone in the private network fetch this computer's collection and hand back its own. Whoever wants to pair
 * needs the code that stands on the screen, and has ten attempts. The connection itself isn't encrypted, because the
 * phone can't speak otherwise; so neither codes, tokens nor payloads are written down anywhere.
 */
import { randomBytes, randomInt, randomUUID, timingSafeEqual } from "node:crypto";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { isWholeNumber } from "../../shared/checks";
import { errorMessage } from "../../shared/errors";
import { exchangeFailure } from "../../shared/exchange-failures";
import { RequestFault, readJsonBody, sendJson } from "./lan-http";
import {
  bodyLimit,
  checkChecksum,
  checkDeviceLabel,
  checkFamily,
  checkPayload,
  hash,
  isPacketId,
  MAX_BYTES,
  MOST_PLAIN_BYTES,
  PREFIX,
  privateIPv4,
} from "./lan-protocol";

/**
 * A packet starts as pending and leaves that state once, because commit, reject and fail accept no
 * other.
 */
type PacketStatus = "pending" | "committed" | "rejected" | "failed";

/** Something that the phone handed in. */
export interface LanPacket {
  /** The id under which both sides speak of its preview. */
  readonly id: string;
  /** The sender's own. */
  readonly packetId: string;
  readonly sha256: string;
  readonly status: PacketStatus;
  readonly acknowledged: boolean;
  /** What became of it here, once committed. */
  readonly result?: { readonly payload: string; readonly sha256: string };
  readonly error?: string;
}

export interface LanHostSession {
  readonly url: string;
  readonly code: string;
  /** Milliseconds since 1970. */
  readonly expiresAt: number;
  readonly family: string;
}

interface LanCommit {
  readonly pendingId: string;
  readonly status: PacketStatus;
  readonly payload: string;
  readonly sha256: string;
}

export interface LanSessionOptions {
  /** This computer's address in the private network. */
  readonly host: string;
  readonly family: string;
  readonly deviceLabel: string;
  /** What the phone gets: at first this computer's collection, after a merge the merged one. */
  readSnapshot(): string;
  /** Takes a new packet; a failure refuses it. */
  onIncoming(packet: LanPacket & { readonly payload: string }): void;
  onAcknowledged?(packet: { id: string; sha256: string; packetId: string; payload: string }): void;
  readonly allowLoopback?: boolean;
  /**
   * Milliseconds until the session ends by itself, ten minutes if left out.
   */
  readonly ttlMs?: number;
  readonly maximum?: number;
}

export interface LanSession {
  start(): Promise<LanHostSession>;
  commit(id: unknown): LanCommit;
  reject(id: unknown): true;
  fail(id: unknown): true;
  states(): Pick<LanPacket, "id" | "packetId" | "status" | "acknowledged">[];
  /** Too many wrong codes came, so even the right one no longer pairs. */
  isLocked(): boolean;
  close(): void;
}

const MOST_ATTEMPTS = 10;
const MOST_PACKETS = 32;
const MOST_HEADERS = 20;
const OVER = "Sitzung wurde bereits gestartet oder geschlossen.";
const PREVIEW_MISSING = "Offene Vorschau fehlt.";

/**
 * Checks the options and draws code and token, but opens no port before start. The object serves a
 * single session: once started or closed, it can't be started again.
 */
export function createLanSession(options: LanSessionOptions): LanSession {
  const { host, family, deviceLabel, readSnapshot, onIncoming, onAcknowledged } = options;
  const { allowLoopback = false, ttlMs = 600_000, maximum = MAX_BYTES } = options;
  if (!privateIPv4(host, allowLoopback)) throw new Error("Bitte eine private WLAN-Adresse auswählen.");
  checkFamily(family);
  checkDeviceLabel(deviceLabel);
  if (typeof readSnapshot !== "function" || typeof onIncoming !== "function") {
    throw new Error("Native Daten-/Vorschauadapter fehlen.");
  }
  if (!isWholeNumber(ttlMs, 100, 900_000) || !isWholeNumber(maximum, 1024, MAX_BYTES)) {
    throw new Error("Ungültige Transportgrenze.");
  }

  // Stays text, because leading zeros count: 42 becomes "000042".
  const code = String(randomInt(1_000_000)).padStart(6, "0");
  const token = randomBytes(32).toString("hex");
  const packets = new Map<string, LanPacket>();
  // Zero until start sets it, so isOver holds before then.
  let expiresAt = 0;
  let started = false;
  let closed = false;
  let paired = false;
  let attempts = 0;
  let timer: NodeJS.Timeout | undefined;

  // Node looks for requests that take too long only twice a minute by itself, and silently drops the headers beyond
  // its limit, an origin among them: one more than allowed shows that there were too many.
  const server = createServer(
    { requestTimeout: 30_000, headersTimeout: 10_000, connectionsCheckingInterval: 1000 },
    (request, response) => void handle(request, response),
  );
  server.maxHeadersCount = MOST_HEADERS + 1;

  function isOver(): boolean {
    return closed || Date.now() >= expiresAt;
  }

  // Reads the text anew on each call, so the same route gives the merged collection after a merge.
  // The checksum belongs to exactly this text; the phone must name it to acknowledge a commit.
  function currentPayload(): { payload: string; sha256: string } {
    const payload = readSnapshot();
    if (typeof payload !== "string" || payload === "" || Buffer.byteLength(payload) > maximum) {
      throw new Error("Der native Export ist leer oder zu groß.");
    }
    return { payload, sha256: hash(payload) };
  }

  function pendingPacket(id: unknown): LanPacket {
    const packet = typeof id === "string" ? packets.get(id) : undefined;
    if (packet?.status !== "pending") throw exchangeFailure("session-over", PREVIEW_MISSING);
    return packet;
  }

  // Turns what answer throws into a response, so the phone learns the reason. A RequestFault
  // brings its own status; other errors, such as those from the payload checks, become 400.
  async function handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    try {
      const { status, body } = await answer(request);
      sendJson(request, response, status, body);
    } catch (error) {
      const status = error instanceof RequestFault ? error.status : 400;
      sendJson(request, response, status, { error: errorMessage(error) || "Ungültiges Paket." });
    }
  }

  // The order of the checks is the access rule: info and pair can be reached without the token,
  // everything below them can't. An unknown route therefore gives 401 before pairing and 404 after
  // it.
  async function answer(request: IncomingMessage): Promise<{ status: number; body: object }> {
    const { method, url = "", headers, rawHeaders, socket } = request;
    if (isOver()) throw new RequestFault(410, "Die WLAN-Sitzung ist abgelaufen.");
    const peer = socket.remoteAddress?.replace(/^::ffff:/, "");
    // Browsers put Origin on cross-origin requests, so its presence points to a web page.
    // rawHeaders holds names and values in turn, hence 40 entries for 20 headers.
    const isNative =
      headers.origin === undefined && rawHeaders.length <= MOST_HEADERS * 2 && !url.includes("?");
    if (!privateIPv4(peer, allowLoopback) || !isNative) {
      throw new RequestFault(403, "Nur native Geräte im privaten LAN sind erlaubt.");
    }
    // Method and remaining path form one key: "POST /velquor-lan/v1/pair" becomes "POST pair".
    // Without the prefix the key is empty and matches no route.
    const route = url.startsWith(`${PREFIX}/`) ? `${method} ${url.slice(PREFIX.length + 1)}` : "";
    if (route === "GET info") return { status: 200, body: { protocol: 1, family, deviceLabel, expiresAt } };
    if (route === "POST pair") return pair(request);
    if (!paired || !isSameText(headers.authorization, `Bearer ${token}`)) {
      throw new RequestFault(401, "Bitte zuerst koppeln.");
    }
    if (route === "GET snapshot") return { status: 200, body: currentPayload() };
    if (route === "POST pending") return takePacket(request);
    if (/^GET result\/./.test(route)) return describePacket(route.slice("GET result/".length));
    if (route === "POST ack") return acknowledge(request);
    throw new RequestFault(404, "Unbekannter lokaler Vorgang.");
  }

  async function pair(request: IncomingMessage) {
    const body = await readJsonBody(request, MOST_PLAIN_BYTES, ["code", "family", "deviceLabel"]);
    // Stands after the body was read, with nothing awaited from here to paired = true, so two
    // phones that try at once can't both get through.
    if (paired || attempts >= MOST_ATTEMPTS) {
      throw new RequestFault(423, "Diese Sitzung ist bereits gekoppelt oder gesperrt.");
    }
    // Counted before the comparison, so a right code with a bad label uses up an attempt too. A
    // body that readJsonBody refuses doesn't get this far.
    attempts += 1;
    if (body.family !== family || !isSameText(body.code, code)) {
      throw new RequestFault(403, "Programm oder Verbindungscode stimmt nicht.");
    }
    checkDeviceLabel(body.deviceLabel);
    paired = true;
    return { status: 200, body: { protocol: 1, family, token, expiresAt, deviceLabel } };
  }

  async function takePacket(request: IncomingMessage) {
    const body = await readJsonBody(request, bodyLimit(maximum), ["payload", "sha256", "packetId"]);
    const { payload, packetId } = body;
    checkPayload(payload, maximum);
    checkChecksum(payload, body.sha256);
    // The checksum was just compared strictly with a computed one, so it is a string.
    const sha256 = body.sha256 as string;
    if (!isPacketId(packetId)) throw new Error("Paketkennung fehlt.");
    const held = [...packets.values()];
    const same = held.find((packet) => packet.packetId === packetId);
    // A phone that missed the answer may send its packet again. It gets the first id with the
    // present status, and onIncoming isn't called a second time.
    if (same) {
      if (same.sha256 !== sha256) {
        throw new RequestFault(409, "Dieselbe Paketkennung enthält andere Daten.");
      }
      return { status: 202, body: { pendingId: same.id, status: same.status } };
    }
    // One packet may be open at a time, and 32 fit into a session in all: finished ones stay in
    // the map, where status queries and repeats find them.
    if (held.length >= MOST_PACKETS || held.some(({ status }) => status === "pending")) {
      throw new RequestFault(409, "Bitte die offene Vorschau zuerst abschließen.");
    }
    const id = randomUUID();
    const packet: LanPacket = { id, packetId, sha256, status: "pending", acknowledged: false };
    // Stored before onIncoming runs, so states already lists the packet if the receiver asks. The
    // payload isn't kept here, just its checksum.
    packets.set(id, packet);
    try {
      onIncoming({ ...packet, payload });
    } catch {
      const error = "Der native Import hat das Paket abgelehnt.";
      // Left as pending, it would block the packets that follow.
      packets.set(id, { ...packet, status: "failed", error });
      return { status: 422, body: { pendingId: id, status: "failed", error } };
    }
    return { status: 202, body: { pendingId: id, status: "pending" } };
  }

  function describePacket(id: string) {
    const packet = packets.get(id);
    if (!packet) throw new RequestFault(404, "Vorschau fehlt.");
    const { status, acknowledged, result, error } = packet;
    // Until the commit, result is undefined and adds no members. Afterwards it adds the merged
    // payload with its own checksum, not the one the phone sent.
    return { status: 200, body: { pendingId: id, status, acknowledged, ...result, ...(error && { error }) } };
  }

  async function acknowledge(request: IncomingMessage) {
    const { pendingId, sha256 } = await readJsonBody(request, MOST_PLAIN_BYTES, ["pendingId", "sha256"]);
    const packet = typeof pendingId === "string" ? packets.get(pendingId) : undefined;
    // Only a commit sets a result, so a pending, rejected or failed packet can't be acknowledged.
    if (!packet?.result || packet.result.sha256 !== sha256) {
      throw new RequestFault(409, "Der bestätigte Übernahmestand stimmt nicht.");
    }
    const { id, packetId, status, result } = packet;
    // A repeat gets the same answer without a second call of onAcknowledged. The flag is set after
    // that call, so if it throws, the phone can try again.
    if (!packet.acknowledged) {
      onAcknowledged?.({ id, packetId, ...result });
      packets.set(id, { ...packet, acknowledged: true });
    }
    return { status: 200, body: { pendingId: id, status, acknowledged: true } };
  }

  function close(): void {
    closed = true;
    clearTimeout(timer);
    server.close();
    // Closing the server only stops new connections; this also cuts those still open, even in the
    // middle of a transfer.
    server.closeAllConnections();
  }

  return {
    async start() {
      if (started || closed) throw new Error(OVER);
      started = true;
      // Must be set before the server listens, or the first request would find the session over
      // and get 410.
      expiresAt = Date.now() + ttlMs;
      await new Promise<void>((resolve, reject) => {
        // Stays for later faults of the network, which must not end the program.
        server.on("error", reject);
        // Whoever closes it before it listens would hear nothing else.
        server.once("close", () => reject(new Error(OVER)));
        // Port 0 lets the system choose a free one, which is read back for the url below. Binding
        // to this one address keeps the server off the computer's other networks.
        server.listen(0, host, resolve);
      });
      // The timer alone doesn't keep the program running. If it fires late, isOver still refuses
      // requests by the clock.
      timer = setTimeout(close, expiresAt - Date.now()).unref();
      return { url: `http://${host}:${(server.address() as AddressInfo).port}`, code, expiresAt, family };
    },

    commit(id) {
      const packet = pendingPacket(id);
      // Asked here but not in reject or fail, because after the end the phone could no longer
      // fetch the result.
      if (isOver()) throw exchangeFailure("session-over", PREVIEW_MISSING);
      // May throw on an empty or too large text. The packet hasn't changed by then, so it stays
      // pending and can be committed later.
      const result = currentPayload();
      packets.set(packet.id, { ...packet, status: "committed", result });
      return { pendingId: packet.id, status: "committed", ...result };
    },

    reject(id) {
      const packet = pendingPacket(id);
      packets.set(packet.id, { ...packet, status: "rejected" });
      return true;
    },

    fail(id) {
      const packet = pendingPacket(id);
      const error = "Die native Speicherung wurde nicht bestätigt.";
      // The phone finds this error when it asks for the result, and the way is free for its next
      // packet.
      packets.set(packet.id, { ...packet, status: "failed", error });
      return true;
    },

    // If the tenth attempt is the one that pairs, the session doesn't count as locked.
    isLocked: () => !paired && attempts >= MOST_ATTEMPTS,
    states: () =>
      [...packets.values()].map(({ id, packetId, status, acknowledged }) => ({
        id,
        packetId,
        status,
        acknowledged,
      })),
    close,
  };
}

/** Compares a secret without telling by its time how much of it was right. */
function isSameText(given: unknown, secret: string): boolean {
  // timingSafeEqual throws on buffers of unequal length. Hashes are equally long whatever was
  // given, so a code with five digits is simply wrong.
  return typeof given === "string" && timingSafeEqual(Buffer.from(hash(given)), Buffer.from(hash(secret)));
}
