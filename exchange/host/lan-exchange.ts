/** Hosts one exchange with a phone for the page: what the phone gets, and what it handed in. */
import type { EmitEvent, RequestService } from "../../shared/bridge";
import { exchangeFailure } from "../../shared/exchange-failures";
import { isPlainRecord } from "../../shared/json";
import { isLongText, joinText } from "../../shared/long-text";
import { type LanAddress, lanAddresses, MAX_BYTES } from "./lan-protocol";
import { createLanSession, type LanPacket, type LanSession } from "./lan-session";

export interface LanExchangeOptions {
  readonly emit: EmitEvent;
  /** This computer's addresses in private networks. */
  readonly addresses?: () => LanAddress[];
  readonly allowLoopback?: boolean;
}

export interface LanExchange extends RequestService {
  close(): void;
}

export function createKfLan1020({
  emit,
  addresses = lanAddresses,
  allowLoopback = false,
}: LanExchangeOptions): LanExchange {
  // The session, the text it gives out and the packets it took in belong together: close resets
  // all three, so nothing from one session shows up in the next.
  let session: LanSession | undefined;
  let current = "";
  const received = new Map<string, LanPacket & { payload: string }>();

  function close(): void {
    session?.close();
    session = undefined;
    current = "";
    received.clear();
  }

  async function host({ payload, host: chosen }: Record<string, unknown>) {
    // Comes before the checks, so even a start that fails ends the session before it. Nothing is
    // awaited until the new session is stored, so a second call finds it and can close it while it
    // still starts.
    close();
    const present = addresses();
    if (present.length === 0)
      throw exchangeFailure("no-network", "Keine private WLAN-/LAN-Adresse vorhanden.");
    const address = chosen === undefined ? present[0] : present.find((entry) => entry.address === chosen);
    if (!address) throw new Error("Die gewählte WLAN-Adresse ist nicht mehr vorhanden.");
    current = checkExport(payload);
    session = createLanSession({
      host: address.address,
      family: "KF",
      deviceLabel: "DI-Z",
      allowLoopback,
      readSnapshot: () => current,
      onIncoming(packet) {
        // Keeps the packet as it arrived. Its status stays "pending" here even after a commit; the
        // session's states hold the present one.
        received.set(packet.id, packet);
        emit("kf-lan1020-incoming", { id: packet.id, payload: packet.payload });
      },
      onAcknowledged({ id }) {
        received.delete(id);
        emit("kf-lan1020-acknowledged", { id });
      },
    });
    return session.start();
  }

  function pending() {
    const states = session?.states() ?? [];
    const open = new Set(states.filter(({ status }) => status === "pending").map(({ id }) => id));
    // A committed packet remains in received until the phone acknowledges it, so the session's
    // states decide what is still open.
    const waiting = [...received.values()].filter(({ id }) => open.has(id));
    return {
      states,
      pending: waiting.map(({ id, payload }) => ({ id, payload })),
      ...(session?.isLocked() && { isLocked: true }),
    };
  }

  function commit({ id, payload }: Record<string, unknown>) {
    if (!session || typeof id !== "string" || !received.has(id)) {
      throw exchangeFailure("session-over", "Offene WLAN-Vorschau fehlt.");
    }
    // The phone fetches what the merge made of its packet.
    current = checkExport(payload);
    // The session fetches the text through readSnapshot, which returns current. Setting current
    // afterwards would commit the collection from before the merge.
    return session.commit(id);
  }

  function reject({ id }: Record<string, unknown>) {
    if (!session) throw exchangeFailure("session-over", "WLAN-Sitzung fehlt.");
    session.reject(id);
    // The session throws unless the id belongs to a pending packet, so the id is a string here,
    // and a refused call removes nothing.
    received.delete(id as string);
    return { rejected: true };
  }

  return {
    async request(fields) {
      if (!isPlainRecord(fields)) throw new Error("Ungültige WLAN-Anfrage.");
      switch (fields.op) {
        case "addresses":
          return { addresses: addresses() };
        case "host":
          return host(fields);
        case "pending":
          return pending();
        case "commit":
          return commit(fields);
        case "reject":
          return reject(fields);
        case "close":
          close();
          return { closed: true };
        default:
          throw new Error("Unbekannter WLAN-Vorgang.");
      }
    },
    close,
  };
}

function checkExport(value: unknown): string {
  // What isn't a long text becomes an empty one and gets the same refusal. The limit counts UTF-8
  // bytes, not characters: "ä" takes two.
  const payload = isLongText(value) ? joinText(value) : "";
  if (payload === "" || Buffer.byteLength(payload) > MAX_BYTES) {
    throw new Error("Ungültiges Austauschpaket.");
  }
  return payload;
}
