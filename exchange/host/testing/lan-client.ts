/** The phone's end of an exchange over the local network. */
import { randomUUID } from "node:crypto";
import { readBody } from "../../../host/http/read-body";
import { isSha256Hex } from "../../../shared/checks";
import { errorMessage } from "../../../shared/errors";
import { isPlainRecord } from "../../../shared/json";
import {
  bodyLimit,
  checkChecksum,
  checkDeviceLabel,
  checkedUrl,
  checkFamily,
  checkPayload,
  hash,
  isPacketId,
  MAX_BYTES,
  PREFIX,
} from "../lan-protocol";

interface LanClientOptions {
  readonly url: string;
  readonly family: string;
  readonly deviceLabel: string;
  readonly allowLoopback?: boolean;
  readonly maximum?: number;
}

type Answer = Record<string, unknown>;

interface LanClient {
  info(): Promise<Answer>;
  pair(code: string): Promise<Answer>;
  readSnapshot(): Promise<{ payload: string; sha256: string }>;
  submit(payload: string, packetId?: string): Promise<Answer>;
  status(pendingId: string): Promise<Answer>;
  ack(pendingId: string, sha256: string): Promise<Answer>;
  close(): void;
}

const ANSWER_TIME_MS = 30_000;

export function createLanClient(options: LanClientOptions): LanClient {
  const { family, deviceLabel, allowLoopback = false, maximum = MAX_BYTES } = options;
  const origin = checkedUrl(options.url, allowLoopback);
  checkFamily(family);
  checkDeviceLabel(deviceLabel);
  const closing = new AbortController();
  let pairing: { token: string; expiresAt: number } | undefined;

  async function send(route: string, body?: object): Promise<Answer> {
    const isOpen = route === "info" || route === "pair";
    if (closing.signal.aborted) throw new Error("WLAN-Verbindung wurde beendet.");
    if (!isOpen && (!pairing || Date.now() >= pairing.expiresAt)) throw new Error("Bitte zuerst koppeln.");
    const timeout = AbortSignal.timeout(ANSWER_TIME_MS);
    try {
      const response = await fetch(`${origin}${PREFIX}/${route}`, {
        method: body ? "POST" : "GET",
        redirect: "error",
        signal: AbortSignal.any([timeout, closing.signal]),
        headers: {
          ...(body && { "Content-Type": "application/json" }),
          ...(pairing && { Authorization: `Bearer ${pairing.token}` }),
        },
        ...(body && { body: JSON.stringify(body) }),
      });
      const tooLarge = () => new Error("Antwort ist zu groß.");
      const bytes = await readBody(response, { mostBytes: bodyLimit(maximum), tooLarge });
      const answer: unknown = JSON.parse(bytes.toString());
      if (response.ok && isPlainRecord(answer)) return answer;
      const reason = isPlainRecord(answer) ? errorMessage(answer.error) : "";
      throw new Error(reason || "WLAN-Anfrage fehlgeschlagen.");
    } catch (error) {
      if (closing.signal.aborted) throw new Error("WLAN-Verbindung wurde beendet.");
      if (timeout.aborted) throw new Error("WLAN-Anfrage dauerte zu lange.");
      throw error;
    }
  }

  function checkCarried({ payload, sha256 }: Answer): { payload: string; sha256: string } {
    checkPayload(payload, maximum);
    checkChecksum(payload, sha256);
    return { payload, sha256: sha256 as string };
  }

  return {
    info: () => send("info"),

    async pair(code) {
      const answer = await send("pair", { code, family, deviceLabel });
      const { token, expiresAt } = answer;
      const isPair = answer.protocol === 1 && answer.family === family && typeof expiresAt === "number";
      if (!isPair || !isSha256Hex(token)) throw new Error("Unpassende WLAN-Kopplung.");
      pairing = { token, expiresAt };
      return answer;
    },

    readSnapshot: async () => checkCarried(await send("snapshot")),

    submit: async (payload, packetId = randomUUID()) => {
      checkPayload(payload, maximum);
      return send("pending", { payload, sha256: hash(payload), packetId });
    },

    async status(pendingId) {
      if (!isPacketId(pendingId)) throw new Error("Ungültige Vorschaukennung.");
      const answer = await send(`result/${pendingId}`);
      if (answer.status === "committed") checkCarried(answer);
      return answer;
    },

    ack: (pendingId, sha256) => send("ack", { pendingId, sha256 }),

    close() {
      pairing = undefined;
      closing.abort();
    },
  };
}
