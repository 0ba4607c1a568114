/** The program's only way to Discogs. The page asks for one thing at a time, and never sees the token again. */
import { join } from "node:path";
import { coverKey } from "../../host/data/cover-index";
import { fetchOutside } from "../../host/http/fetch-outside";
import type { Fetcher } from "../../host/http/read-body";
import type { ImageInfo } from "../../host/image/info";
import { createSerialQueue } from "../../shared/async";
import type { RequestService } from "../../shared/bridge";
import { isWholeNumber } from "../../shared/checks";
import { dataNames } from "../../shared/data-names";
import { isDiscogsImage, localCoverAddress } from "../../shared/discogs";
import { CodedError } from "../../shared/errors";
import { isPlainRecord } from "../../shared/json";
import { type Cover, createCoverCache } from "./cover-cache";
import { type DiscogsSettings, openSettings } from "./discogs-settings";
import { createDiscogsTransfer } from "./discogs-transfer";

/** The operating system's protection of secrets. */
export interface SecretCodec {
  /**
   * Asked before each use, as the protection can be missing on one computer and present on
   * another.
   */
  available(): Promise<boolean>;
  encrypt(text: string): Promise<Buffer>;
  decrypt(bytes: Buffer): Promise<string>;
}

export interface DiscogsOptions {
  userDataPath: string;
  dataPath?: string;
  codec: SecretCodec;
  decodeImage: (bytes: Uint8Array) => Promise<ImageInfo>;
  fetcher?: Fetcher;
  now?: () => number;
}

export interface DiscogsClient extends RequestService {
  /** The local copy of a cover. */
  cover(key: string): Promise<Cover | undefined>;
  close(): void;
}

interface DiscogsStatus {
  username: string;
  tokenSaved: boolean;
  tokenActive: boolean;
  /** Local addresses by the covers' own. */
  covers: Record<string, string>;
}

/**
 * Counts the running request too, so seven can wait behind it.
 */
const MOST_REQUESTS = 8;
const LONGEST_TOKEN = 2048;
const LONGEST_QUERY = 500;
const MOST_RELEASES = 2_147_483_647;

/** Fails when its settings can't be read; the program then runs without it. */
export function createDiscogs({
  userDataPath,
  dataPath = userDataPath,
  codec,
  decodeImage,
  fetcher = fetchOutside,
  now = Date.now,
}: DiscogsOptions): DiscogsClient {
  // Comes first, so that unreadable settings stop the creation before anything else is built.
  const settings = openSettings(userDataPath, dataPath);
  const transfer = createDiscogsTransfer(fetcher, now);
  const covers = createCoverCache({
    folder: join(dataPath, dataNames.covers),
    // A function and not a value, because each save replaces the settings object.
    index: () => settings.get().covers,
    decodeImage,
  });
  // Configuring, forgetting and downloading read the settings, wait, and then save them. One at a
  // time, none can overwrite what another has just stored.
  const queue = createSerialQueue({
    mostTasks: MOST_REQUESTS,
    error: () => new CodedError("busy", "Bitte laufende Discogs-Abfrage abwarten."),
  });
  /** Entered without being stored. */
  let session = { token: "", user: "" };
  let isClosed = false;

  // Without a token only the name changes; with one, Discogs is asked whose it is before anything
  // is stored.
  async function configure(fields: Record<string, unknown>): Promise<void> {
    const entered = usernameOf(fields.username);
    const token = tokenOf(fields.token);
    // Without both token fields, so spreading others can't carry an old token over to a new user.
    const { token: _token, tokenUser: _tokenUser, ...others } = settings.get();
    const isSameUser = sameUser(entered, others.username);
    if (!token) {
      // From "Me" to "ME" the stored token stays; from "Me" to "you" it is dropped. The covers
      // stay in both cases.
      await settings.save({ ...(isSameUser ? settings.get() : others), username: entered });
      if (!isSameUser) session = { token: "", user: "" };
      return;
    }
    // The answer's name goes through the same check as an entered one, since it is stored and
    // later becomes part of a path.
    const username = usernameOf((await transfer.api("/oauth/identity", token)).username);
    if (!sameUser(username, entered)) {
      throw new CodedError("username_mismatch", "Der Token gehört zu einem anderen Benutzer.");
    }
    const isStored = fields.saveToken === true;
    // Protects before saving, so a failure leaves the old settings as they were. When false, the
    // spread below adds nothing.
    const stored = isStored && { token: await protect(token), tokenUser: username };
    await settings.save({ ...others, username, ...stored });
    // Only after the save, so a full disk leaves the former token in use. A stored token empties
    // the session, and currentToken then reads it from the settings.
    session = isStored ? { token: "", user: "" } : { token, user: username };
  }

  async function protect(token: string): Promise<string> {
    if (!(await codec.available())) {
      throw new CodedError("cache_io", "Geschützter Windows-Speicher ist nicht verfügbar.");
    }
    return (await codec.encrypt(token)).toString("base64");
  }

  async function forgetToken(): Promise<void> {
    const { token: _token, tokenUser: _tokenUser, ...others } = settings.get();
    await settings.save(others);
    session = { token: "", user: "" };
  }

  async function currentToken(): Promise<string> {
    const { username } = settings.get();
    // A token from the session goes before a stored one.
    return session.token && sameUser(session.user, username) ? session.token : storedToken();
  }

  /** Empty without one. Fails with one that was protected for somebody else, or on another computer. */
  async function storedToken(): Promise<string> {
    const { username, token, tokenUser }: DiscogsSettings = settings.get();
    // A missing tokenUser equals no name, so a token without an owner isn't used.
    if (!token || !sameUser(tokenUser, username)) return "";
    try {
      const text = (await codec.available()) && (await codec.decrypt(Buffer.from(token, "base64")));
      // What was decrypted must be a token exactly as tokenOf would return it; with spaces around
      // it, or empty, it is refused.
      if (text && tokenOf(text) === text) return text;
    } catch {
      // Told below, without a word of what was found.
    }
    throw new CodedError("invalid_token", "Bitte den geschützten Discogs-Token erneut eingeben.");
  }

  async function readStatus(): Promise<DiscogsStatus> {
    // A token that can't be read counts as none, so it can't make the whole status fail. For the
    // same reason tokenSaved means readable, not merely present.
    const isUsable = (token: Promise<string>) => token.then(Boolean, () => false);
    return {
      username: settings.get().username,
      tokenSaved: await isUsable(storedToken()),
      tokenActive: await isUsable(currentToken()),
      covers: await covers.list(),
    };
  }

  async function downloadCover({ url }: Record<string, unknown>): Promise<{ url: string; localUri: string }> {
    if (!isDiscogsImage(url)) throw new CodedError("invalid_url", "Ungültige Coveradresse.");
    const key = coverKey(url);
    const entry = await covers.add(url, () => transfer.image(url));
    // Without an entry there is nothing new to record, and the settings file isn't written.
    if (entry) {
      const current = settings.get();
      // Builds new settings instead of changing the current ones, which stay valid if the save
      // fails.
      await settings.save({ ...current, covers: { ...current.covers, [key]: entry } });
    }
    return { url, localUri: localCoverAddress(key) };
  }

  async function readRelease({ releaseId }: Record<string, unknown>): Promise<unknown> {
    if (!isWholeNumber(releaseId, 1, MOST_RELEASES)) {
      throw new CodedError("invalid_release", "Ungültige Release-Nummer.");
    }
    // The number was checked above, so it can't bring further parts into the path.
    const release = await transfer.api(`/releases/${releaseId}`, await currentToken());
    if (release.id !== releaseId) throw new CodedError("bad_response", "Falsche Release-Antwort.");
    return release;
  }

  async function readPage({ op, page, query, barcode }: Record<string, unknown>): Promise<unknown> {
    if (!isWholeNumber(page, 1, 10_000)) throw badRequest("Ungültige Seitennummer.");
    if (op === "collection") {
      // Before a name is configured it is empty, which usernameOf refuses, so nothing is sent.
      const user = encodeURIComponent(usernameOf(settings.get().username));
      const list = `/users/${user}/collection/folders/0/releases`;
      const order = "per_page=50&sort=added&sort_order=desc";
      return transfer.api(`${list}?${order}&page=${page}`, await currentToken());
    }
    if (op !== "search") throw badRequest("Unbekannte Discogs-Funktion.");
    // Required even with a barcode. The length is measured before trimming, so spaces count.
    if (typeof query !== "string" || query.trim() === "" || query.length > LONGEST_QUERY) {
      throw badRequest("Ungültige Suche.");
    }
    // Takes 8, 12 or 13 digits; 9 to 11 are refused, as is an empty text.
    if (barcode !== undefined && !(typeof barcode === "string" && /^(?:\d{8}|\d{12,13})$/.test(barcode))) {
      throw badRequest("Ungültiger Barcode.");
    }
    const sought = barcode ? `barcode=${barcode}` : `q=${encodeURIComponent(query.trim())}`;
    const search = `/database/search?type=release&per_page=25&${sought}&page=${page}`;
    return transfer.api(search, await currentToken());
  }

  async function perform(fields: unknown): Promise<unknown> {
    // Asked when a request's turn comes, not when it is made, so those still waiting at the end
    // fail here.
    if (isClosed) throw new CodedError("closed", "Discogs-Zugriff beendet.");
    if (!isPlainRecord(fields)) throw badRequest("Ungültige Anfrage.");
    switch (fields.op) {
      // Undefined makes request answer with the status. Configure and forgetToken end the same
      // way, so the page sees the new state at once.
      case "status":
        return undefined;
      case "configure":
        return configure(fields);
      case "forgetToken":
        return forgetToken();
      case "downloadCover":
        return downloadCover(fields);
      case "release":
        return readRelease(fields);
      default:
        return readPage(fields);
    }
  }

  return {
    async request(fields) {
      // A status request waits its turn too, and so shows what the requests before it have
      // changed.
      const result = await queue.run(() => perform(fields));
      // After a start this proves thousands of covers, so nobody else waits for it.
      return result ?? readStatus();
    },
    cover: covers.read,
    close() {
      // Set before the transfers are aborted, so the next waiting request already finds the client
      // closed.
      isClosed = true;
      session = { token: "", user: "" };
      covers.close();
      transfer.close();
    },
  };
}

function badRequest(message: string): CodedError {
  return new CodedError("bad_request", message);
}

function usernameOf(value: unknown): string {
  // Anything but text becomes empty and fails the check below.
  const name = typeof value === "string" ? value.trim() : "";
  if (!/^[A-Za-z0-9._-]{1,100}$/.test(name)) throw badRequest("Ungültiger Discogs-Benutzername.");
  return name;
}

function sameUser(a: string | undefined, b: string): boolean {
  // An undefined first name equals nothing, not even an empty one.
  return a?.toLowerCase() === b.toLowerCase();
}

/** Empty when none was entered. Other characters can't travel in a request's head. */
function tokenOf(value: unknown = ""): string {
  const isPossible = typeof value === "string" && value.length <= LONGEST_TOKEN;
  // Drops spaces at both ends and allows only visible ASCII between them: " abc " gives "abc",
  // while "a b" or a line break gives undefined.
  const token = isPossible ? /^ *([\x21-\x7e]*) *$/.exec(value)?.[1] : undefined;
  // Compared with undefined because an empty token is allowed and means that none was entered.
  if (token === undefined) throw new CodedError("invalid_token", "Ungültiger Token.");
  return token;
}
