/*
 * Runs the exchange over real HTTP on the loopback address, with a test client in the phone's
 * place. One helper goes through the adapter and collects its events; the other starts a bare
 * session whose limits a test can set. Both hand their close to onTestFinished, so a failed test
 * leaves no open port behind. The tests follow a packet from pairing to acknowledgement, then take
 * up restarts, the lock after wrong codes, refused senders and bodies, missing addresses and the
 * threaded variant.
 */
import { request as sendHttp } from "node:http";
import { expect, onTestFinished, test } from "vitest";
import { createKfLan1020 } from "./lan-exchange";
import { checkedUrl, hash, PREFIX, privateIPv4 } from "./lan-protocol";
import { createLanSession, type LanHostSession, type LanSessionOptions } from "./lan-session";
import { createLanThread } from "./lan-thread";
import { createLanClient } from "./testing/lan-client";

const LOOPBACK = { name: "lo", address: "127.0.0.1" };

async function hostedExchange(payload = "desk") {
  const events: string[] = [];
  const adapter = createKfLan1020({
    emit: (name) => events.push(name),
    // A fixed list in place of the machine's own network interfaces, so the result doesn't depend
    // on where the test runs.
    addresses: () => [LOOPBACK],
    allowLoopback: true,
  });
  onTestFinished(adapter.close);
  const session = (await adapter.request({ op: "host", payload })) as LanHostSession;
  const phone = createLanClient({
    url: session.url,
    family: "KF",
    deviceLabel: "Phone",
    allowLoopback: true,
  });
  return { adapter, session, phone, events };
}

/**
 * Skips the adapter, because that one offers no way to set maximum or ttlMs. The given options
 * come last and so replace the defaults.
 */
async function startSession(options: Partial<LanSessionOptions> = {}): Promise<LanHostSession> {
  const session = createLanSession({
    host: "127.0.0.1",
    family: "KF",
    deviceLabel: "DI-Z",
    readSnapshot: () => "desk",
    onIncoming: () => undefined,
    allowLoopback: true,
    ...options,
  });
  onTestFinished(session.close);
  return session.start();
}

/**
 * Sends raw requests, so a test can leave out, add or falsify fields and headers and read the bare
 * status.
 */
const post = (url: string, route: string, body: unknown, headers: Record<string, string> = {}) =>
  fetch(`${url}${PREFIX}/${route}`, {
    method: "POST",
    headers: { "Content-Type": "application/json", ...headers },
    body: JSON.stringify(body),
  });

test("a phone pairs, takes the collection, hands it back and confirms what became of it", async () => {
  const { adapter, session, phone, events } = await hostedExchange();
  await expect(phone.readSnapshot()).rejects.toThrow("Bitte zuerst koppeln.");
  await phone.pair(session.code);
  await expect(phone.readSnapshot()).resolves.toEqual({ payload: "desk", sha256: hash("desk") });

  const { pendingId } = await phone.submit("phone", "packet-1");
  // The same packet id with the same payload is a repeat: it gets the first preview's id and
  // raises no second event. The same id with another payload is refused, and so is a new packet
  // while this one is open.
  await expect(phone.submit("phone", "packet-1")).resolves.toMatchObject({ pendingId });
  await expect(phone.submit("other", "packet-1")).rejects.toThrow("andere Daten");
  await expect(phone.submit("second")).rejects.toThrow("offene Vorschau");
  await expect(adapter.request({ op: "pending" })).resolves.toMatchObject({
    pending: [{ id: pendingId, payload: "phone" }],
  });

  await adapter.request({ op: "commit", id: pendingId, payload: "merged" });
  const result = await phone.status(String(pendingId));
  expect(result).toMatchObject({ status: "committed", payload: "merged", acknowledged: false });
  await expect(phone.ack(String(pendingId), hash("wrong"))).rejects.toThrow("stimmt nicht");
  await phone.ack(String(pendingId), hash("merged"));
  // Acknowledging twice succeeds both times, yet the events below hold just one
  // kf-lan1020-acknowledged.
  await phone.ack(String(pendingId), hash("merged"));
  expect(events).toEqual(["kf-lan1020-incoming", "kf-lan1020-acknowledged"]);

  const refused = await phone.submit("again");
  await adapter.request({ op: "reject", id: refused.pendingId });
  await expect(phone.status(String(refused.pendingId))).resolves.toMatchObject({ status: "rejected" });
  // The adapter forgot the packet when it was rejected, so the refusal comes from its own check
  // and not from the session's, whose message is worded differently.
  await expect(adapter.request({ op: "commit", id: refused.pendingId, payload: "x" })).rejects.toThrow(
    "Offene WLAN-Vorschau fehlt.",
  );
  await adapter.request({ op: "close" });
  await expect(phone.readSnapshot()).rejects.toThrow();
});

test("a second start ends the first at once, even before that one listens", async () => {
  const { adapter, session } = await hostedExchange();
  // Both calls run up to their first wait before either server listens. The second therefore
  // closes the first one's session while that is still starting, which rejects it; the session
  // from hostedExchange is already gone by then.
  const both = await Promise.allSettled([
    adapter.request({ op: "host", payload: "one" }),
    adapter.request({ op: "host", payload: "two" }),
  ]);
  expect(both.map(({ status }) => status)).toEqual(["rejected", "fulfilled"]);
  await expect(fetch(`${session.url}${PREFIX}/info`)).rejects.toThrow();
});

test("gives up pairing after ten wrong codes, even for the right one", async () => {
  const { adapter, session } = await hostedExchange();
  const { url, code } = session;
  const pair = (body: object) =>
    post(url, "pair", { code, family: "KF", deviceLabel: "Phone", ...body }).then(({ status }) => status);
  // What isn't an attempt doesn't count as one.
  expect(await pair({ name: "x" })).toBe(400);
  // The code is drawn at random, so the wrong one must give way in the rare case that they are
  // equal.
  const wrong = code === "000000" ? "000001" : "000000";
  // A code one digit short, another family, a blank label and a number instead of text. The blank
  // label gets 400, not 403, because family and code are right and only the later label check
  // fails; it still counts.
  const attempts = [{ code: wrong.slice(1) }, { family: "XX" }, { deviceLabel: " " }, { code: Number(code) }];
  const answers: number[] = [];
  for (const attempt of [...attempts, ...Array(5).fill({ code: wrong })]) answers.push(await pair(attempt));
  // Four odd attempts and five wrong codes make nine, one short of the limit, so the session isn't
  // locked yet.
  expect(await adapter.request({ op: "pending" })).not.toHaveProperty("isLocked");
  answers.push(await pair({ code: wrong }));
  expect(answers).toEqual([403, 403, 400, 403, 403, 403, 403, 403, 403, 403]);
  // The tenth attempt was still answered with 403; from the eleventh on it is 423, although this
  // code is right.
  expect(await pair({})).toBe(423);
  expect(await adapter.request({ op: "pending" })).toMatchObject({ isLocked: true });
});

test("answers nobody but a phone in the private network", async () => {
  const address = `${PREFIX}/info`;
  const { url } = await startSession();
  const statusOf = async (path: string, headers: Record<string, string> = {}) => {
    return new Promise((resolve, reject) => {
      const request = sendHttp(url + path, { headers }, (response) => {
        response.resume();
        resolve(response.statusCode);
      });
      request.on("error", reject).end();
    });
  };
  expect(await statusOf(address)).toBe(200);
  expect(await statusOf(`${address}?x=1`)).toBe(403);
  expect(await statusOf(address, { Origin: "http://example.org" })).toBe(403);
  // A header beyond the limit could be an origin.
  const { host } = new URL(url);
  const many = Object.fromEntries(Array.from({ length: 30 }, (_, index) => [`X-${index}`, "1"]));
  // Host comes first, so it stays within the headers that the server reads. Origin comes last,
  // behind thirty fillers and thus beyond the limit of 21, so the refusal has to come from the
  // number of headers.
  const tooMany = await statusOf(address, { Host: host, ...many, Origin: "http://example.org" });
  // Younger versions of Node refuse them themselves.
  expect([403, 431]).toContain(tooMany);
  expect(await statusOf(`${PREFIX}/snapshot`)).toBe(401);

  // In turn: a public address, one just past 172.31, three parts, a leading zero, loopback without
  // leave, a part above 255, and IPv6.
  const outside = ["8.8.8.8", "172.32.0.1", "192.168.1", "010.0.0.1", "127.0.0.1", "10.0.0.256", "::1"];
  expect(outside.filter((peer) => privateIPv4(peer))).toEqual([]);
  expect(["10.0.0.1", "172.16.0.1", "192.168.255.255"].every((peer) => privateIPv4(peer))).toBe(true);
  expect(checkedUrl("http://192.168.1.2:8080/")).toBe("http://192.168.1.2:8080");
  for (const wrong of [
    "https://10.0.0.1",
    "http://u@10.0.0.1",
    "http://10.0.0.1/x",
    "http://10.0.0.1/?",
    "x",
  ]) {
    expect(() => checkedUrl(wrong)).toThrow();
  }
});

test("refuses payloads that are too large, forged or no JSON, and tells why", async () => {
  const { url, code } = await startSession({ maximum: 2048 });
  const phone = createLanClient({ url, family: "KF", deviceLabel: "Phone", allowLoopback: true });
  const { token } = await phone.pair(code);
  const submit = async (body: object, headers = {}) => {
    const bearer = { Authorization: `Bearer ${token}`, ...headers };
    const response = await post(url, "pending", { packetId: "packet-1", ...body }, bearer);
    return [response.status, ((await response.json()) as { error: string }).error];
  };
  // One byte over the maximum of 2048, but well within the body limit of 2048 * 2 + 4096 = 8192.
  // It is read in full and fails at the payload check, while the 20000 characters below already
  // fail by their Content-Length.
  const large = "x".repeat(2049);
  expect(await submit({ payload: large, sha256: hash(large) })).toEqual([
    400,
    "Das Datenpaket ist leer oder zu groß.",
  ]);
  expect(await submit({ payload: "x".repeat(20_000) })).toEqual([400, "Datenpaket ist zu groß."]);
  expect(await submit({ payload: "a", sha256: hash("b") })).toEqual([400, "Datenprüfsumme stimmt nicht."]);
  expect(await submit({}, { "Content-Type": "text/plain" })).toEqual([400, "JSON-Daten erwartet."]);

  // A body without an end, sent without telling its length.
  const endless = new Promise<number | undefined>((resolve) => {
    const request = sendHttp(
      `${url}${PREFIX}/pending`,
      { method: "POST", headers: { "Content-Type": "application/json", Authorization: `Bearer ${token}` } },
      (response) => resolve(response.statusCode),
    );
    // Writes the next block once the last one is out, and through setImmediate, so that the server
    // in the same process gets its turn to count and refuse.
    const send = () => {
      if (!request.destroyed) request.write("x".repeat(1000), () => setImmediate(send));
    };
    request.on("error", () => resolve(undefined));
    send();
  });
  // The server answers 400 and then cuts the connection; if the cut reaches the client before the
  // answer does, there is no status.
  expect([400, undefined]).toContain(await endless);
});

test("needs a private address, and one that is still there", async () => {
  const adapter = createKfLan1020({ emit: () => undefined, addresses: () => [] });
  const host = { op: "host", payload: "desk" };
  await expect(adapter.request(host)).rejects.toThrow("Keine private WLAN-/LAN-Adresse vorhanden.");
  // The failed start left no session behind, so the adapter answers as if none had been asked for.
  await expect(adapter.request({ op: "pending" })).resolves.toEqual({ states: [], pending: [] });
  const other = createKfLan1020({ emit: () => undefined, addresses: () => [LOOPBACK] });
  await expect(other.request({ ...host, host: "10.0.0.1" })).rejects.toThrow("nicht mehr vorhanden");
  // Without leave, no session ever listens on the loopback address.
  await expect(other.request(host)).rejects.toThrow("private WLAN-Adresse auswählen");
});

test("the host's thread answers as the exchange does, with a session and without", async () => {
  const exchange = createLanThread({ emit: () => {} });
  onTestFinished(exchange.close);
  const nothing = { states: [], pending: [] };
  await expect(exchange.request({ op: "pending" })).resolves.toEqual(nothing);
  // Whether this machine has a private address or not.
  await expect(exchange.request({ op: "host", payload: "" })).rejects.toThrow(/Austauschpaket|Adresse/);
  await expect(exchange.request({ op: "pending" })).resolves.toEqual(nothing);
  await expect(exchange.request({ op: "commit", id: "x" })).rejects.toThrow("Offene WLAN-Vorschau fehlt.");
  await expect(exchange.request({ op: "close" })).resolves.toEqual({ closed: true });
  await expect(exchange.request(null)).rejects.toThrow("Ungültige WLAN-Anfrage.");
});
