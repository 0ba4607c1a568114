/** The page's requests to Discogs, which the host passes on. Neither what goes out nor what comes back is trusted. */

import type { ReleaseCredit, ReleaseFormat } from "../../../records/record";
import { type DiscogsRelease, validateDiscogsRelease } from "../../../records/release";
import { isWholeNumber } from "../../../shared/checks";
import { isDiscogsImage, isLocalCover } from "../../../shared/discogs";
import { CodedError } from "../../../shared/errors";
import { isPlainRecord, objectOf } from "../../../shared/json";
import { DISCOGS } from "../../../shared/service-addresses";
import { hasRequestChannel, type RequestFailure, sendRequest } from "./bridge";

/** Its code tells screens what to say. */
export class DiscogsOnlineError extends CodedError {
  constructor(code: string, retryAfterSeconds = 0) {
    super(code, code, { retryAfterSeconds });
  }
}

/** Local addresses of covers by the covers' own. */
export type LocalCovers = Readonly<Record<string, string>>;

export interface DiscogsStatus {
  username: string;
  /** Kept for the next start, too. */
  tokenSaved: boolean;
  tokenActive: boolean;
  covers: LocalCovers;
}

/** One item of somebody's collection on Discogs, where the same release may stand twice. */
export interface DiscogsCollectionRef {
  username: string;
  instanceId: number;
}

interface DiscogsPagination {
  page: number;
  pages: number;
  items?: number;
}

export interface DiscogsSearchResult {
  id: number;
  type: "release";
  title: string;
  format?: string[];
  year?: number | string;
  country?: string;
  cover_image?: string;
  thumb?: string;
}

interface DiscogsCollectionItem {
  instance_id: number;
  basic_information: {
    id: number;
    title: string;
    artists?: ReleaseCredit[];
    formats?: ReleaseFormat[];
  };
}

const ANSWER_TIME_MS = 120_000;
const MOST_RELEASES = 2_147_483_647;
const MOST_PAGES = 10_000;
const MOST_ROWS = 100;
const LONGEST_TOKEN = 2048;
const LONGEST_QUERY = 500;

export function discogsAvailable(): boolean {
  return hasRequestChannel("discogs");
}

export function discogsRequest(op: string, fields: object = {}): Promise<unknown> {
  return sendRequest({
    channel: "discogs",
    id: `discogs-${crypto.randomUUID()}`,
    fields: { ...fields, op },
    timeout: ANSWER_TIME_MS,
    toError,
  });
}

function toError(failure: RequestFailure): DiscogsOnlineError {
  if (failure.reason === "call" || failure.reason === "aborted") return new DiscogsOnlineError("network");
  if (failure.reason !== "answer") return new DiscogsOnlineError(failure.reason);
  const { code, retryAfterSeconds: seconds } = failure.answer;
  const isKnown = typeof seconds === "number" && Number.isFinite(seconds);
  return new DiscogsOnlineError(
    typeof code === "string" ? code : "network",
    isKnown ? Math.max(0, seconds) : 0,
  );
}

export function canonicalDiscogsUser(name: string): string {
  return name.trim().toLowerCase();
}

export function validDiscogsUsername(name: string): boolean {
  return /^[A-Za-z0-9._-]{1,100}$/.test(name.trim());
}

/** The id of a medium that was made from an item of a collection on Discogs. */
export function collectionAlbumId({ username, instanceId }: DiscogsCollectionRef): string {
  return `discogs:${canonicalDiscogsUser(username)}:${instanceId}`;
}

/** The address, or nothing when it is none of Discogs' pictures. */
export function safeDiscogsImage(value: unknown): string {
  return isDiscogsImage(value) ? value : "";
}

export function safeLocalCover(value: unknown): string {
  return isLocalCover(value) ? value : "";
}

/** The number of a release, from what somebody typed or copied out of the browser. */
export function parseDiscogsRelease(text: string): number {
  const typed = text.trim();
  const number = Number(/^[1-9]\d*$/.test(typed) ? typed : releaseInAddress(typed));
  if (!isWholeNumber(number, 1, MOST_RELEASES)) throw new DiscogsOnlineError("invalid_release");
  return number;
}

const API_HOST = new URL(DISCOGS.api).host;
const WEB_HOST = new URL(DISCOGS.web).host;

function releaseInAddress(address: string): string | undefined {
  if (!URL.canParse(address)) return undefined;
  const { protocol, host, username, password, search, pathname } = new URL(address);
  if (protocol !== "https:" || username || password || search) return undefined;
  if (host === API_HOST) return /^\/releases\/([1-9]\d*)\/?$/.exec(pathname)?.[1];
  const isWeb = host === WEB_HOST || `www.${host}` === WEB_HOST;
  return isWeb ? /^(?:\/[a-z]{2})?\/release\/([1-9]\d*)(?:-[^/]*)?\/?$/.exec(pathname)?.[1] : undefined;
}

export function normalizeDiscogsStatus(answer: unknown): DiscogsStatus {
  const status = objectOf(answer);
  const { username, tokenSaved, covers } = status;
  const isUser = typeof username === "string" && (username === "" || validDiscogsUsername(username));
  if (!isUser || typeof tokenSaved !== "boolean" || !isPlainRecord(covers)) throw badResponse();
  return {
    username,
    tokenSaved,
    tokenActive: tokenSaved || status.tokenActive === true,
    covers: Object.fromEntries(
      Object.entries(covers).filter((pair): pair is [string, string] => {
        return isDiscogsImage(pair[0]) && isLocalCover(pair[1]);
      }),
    ),
  };
}

export async function discogsStatus(): Promise<DiscogsStatus> {
  return normalizeDiscogsStatus(await discogsRequest("status"));
}

export async function configureDiscogs(
  username: string,
  token: string,
  saveToken: boolean,
): Promise<DiscogsStatus> {
  if (!validDiscogsUsername(username)) throw new DiscogsOnlineError("bad_request");
  if (token.length > LONGEST_TOKEN || /[\r\n]/.test(token)) throw new DiscogsOnlineError("invalid_token");
  const entered = token.trim() && { token: token.trim() };
  const fields = { username: username.trim(), ...(entered || {}), saveToken };
  return normalizeDiscogsStatus(await discogsRequest("configure", fields));
}

export async function forgetDiscogsToken(): Promise<DiscogsStatus> {
  return normalizeDiscogsStatus(await discogsRequest("forgetToken"));
}

export async function fetchDiscogsRelease(release: number | string): Promise<DiscogsRelease> {
  const releaseId = parseDiscogsRelease(String(release));
  const answer = await discogsRequest("release", { releaseId });
  if (validateDiscogsRelease(answer).length > 0 || (answer as DiscogsRelease).id !== releaseId) {
    throw new DiscogsOnlineError("invalid_release");
  }
  return answer as DiscogsRelease;
}

export function checkDiscogsPagination(answer: unknown): DiscogsPagination {
  const pagination = objectOf(objectOf(answer).pagination);
  const { page, pages, items } = pagination;
  if (!isWholeNumber(page, 1, MOST_PAGES) || !isWholeNumber(pages, 0)) throw badResponse();
  // A word such as "Love" has more than anybody may ask for.
  return { page, pages: Math.min(pages, MOST_PAGES), ...(isWholeNumber(items, 0) && { items }) };
}

/** With a barcode, only that counts. */
export async function searchDiscogs(
  query: string,
  page = 1,
  barcode = "",
): Promise<DiscogsPagination & { results: DiscogsSearchResult[] }> {
  const isQuery = query.trim() !== "" && query.length <= LONGEST_QUERY;
  if (!isQuery || !isWholeNumber(page, 1, MOST_PAGES)) throw new DiscogsOnlineError("bad_request");
  const answer = await discogsRequest("search", {
    query: query.trim(),
    page,
    ...(barcode && { barcode }),
  });
  const results = rowsOf(answer, "results").filter(
    (row) =>
      isPlainRecord(row) &&
      row.type === "release" &&
      isWholeNumber(row.id, 1, MOST_RELEASES) &&
      typeof row.title === "string",
  );
  return { ...checkDiscogsPagination(answer), results: results as DiscogsSearchResult[] };
}

export async function fetchDiscogsCollection(
  page = 1,
): Promise<DiscogsPagination & { releases: DiscogsCollectionItem[] }> {
  if (!isWholeNumber(page, 1, MOST_PAGES)) throw new DiscogsOnlineError("bad_request");
  const answer = await discogsRequest("collection", { page });
  const releases = rowsOf(answer, "releases");
  if (!releases.every(isCollectionItem)) throw badResponse();
  return { ...checkDiscogsPagination(answer), releases };
}

function rowsOf(answer: unknown, name: string): unknown[] {
  const rows = isPlainRecord(answer) ? answer[name] : undefined;
  if (!Array.isArray(rows) || rows.length > MOST_ROWS) throw badResponse();
  return rows;
}

function isCollectionItem(row: unknown): row is DiscogsCollectionItem {
  if (!isPlainRecord(row) || !isWholeNumber(row.instance_id, 1)) return false;
  const { basic_information: release } = row;
  return (
    isPlainRecord(release) && isWholeNumber(release.id, 1, MOST_RELEASES) && typeof release.title === "string"
  );
}

export async function downloadDiscogsCover(url: string): Promise<{ url: string; localUri: string }> {
  if (!isDiscogsImage(url)) throw new DiscogsOnlineError("invalid_url");
  const answer = await discogsRequest("downloadCover", { url });
  if (!isPlainRecord(answer) || answer.url !== url || !isLocalCover(answer.localUri)) throw badResponse();
  return { url, localUri: answer.localUri };
}

function badResponse(): DiscogsOnlineError {
  return new DiscogsOnlineError("bad_response");
}
