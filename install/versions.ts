/** Labels and version texts are for people; only the technical version code orders builds. */
import { isWholeNumber } from "../shared/checks";
import { CodedError } from "../shared/errors";

const GREATEST_PART = 2_147_483_647;
const GREATEST_CODE = 9_999_999_999;
/** So many program states are kept. */
export const MOST_STATES = 3;

type VersionParts = [number, number, number, number];
type VersionCode = number | { readonly versionCode: number };

export interface ReleaseState {
  readonly available: boolean;
  readonly repairAvailable: boolean;
  readonly status: "available" | "current" | "server_older";
  /** Only where both builds are saved program states: whether the other one can be switched to. */
  readonly historyAvailable?: boolean;
  /** How many saved states lie between the two; negative means back. */
  readonly historySteps?: number;
}

interface ReleaseOptions {
  /** The codes of the saved program states that were proved. */
  readonly acceptedVersionCodes?: readonly VersionCode[];
}

export function versionParts(value: unknown): VersionParts {
  const isVersion = typeof value === "string" && /^\d+(\.\d+){0,3}$/.test(value);
  const parts = isVersion ? value.split(".").map(Number) : [];
  if (!isVersion || parts.some((part) => part > GREATEST_PART)) {
    throw new CodedError("update_version", "Ungültige Updateversion");
  }
  const [major = 0, minor = 0, patch = 0, build = 0] = parts;
  return [major, minor, patch, build];
}

export function compareVersions(a: unknown, b: unknown): -1 | 0 | 1 {
  const left = versionParts(a);
  const right = versionParts(b);
  for (const [place, part] of left.entries()) {
    const difference = part - (right[place] ?? 0);
    if (difference !== 0) return difference > 0 ? 1 : -1;
  }
  return 0;
}

export function technicalCode1501(value: unknown): number {
  const isObject = typeof value === "object" && value !== null;
  const code = isObject ? (value as { versionCode?: unknown }).versionCode : value;
  if (!isWholeNumber(code, 1, GREATEST_CODE)) {
    throw new CodedError("update_version", "Ungültige technische Programmkennung");
  }
  return code;
}

export function internalId1501(value: unknown): string {
  return `DIZ-${String(technicalCode1501(value)).padStart(10, "0")}`;
}

export function validReleaseLabel1501(meta: {
  readonly label?: unknown;
  readonly version?: unknown;
  readonly revision?: unknown;
}): boolean {
  const { label, version, revision } = meta;
  if (label === `DIZ Pro ${version}` || label === `DIZ-${version}`) return true;
  return isWholeNumber(revision, 1) && label === `DIZ-${version}-R${revision}`;
}

export function releaseState1501(
  installed: VersionCode,
  incoming: VersionCode,
  { acceptedVersionCodes = [] }: ReleaseOptions = {},
): ReleaseState {
  const from = technicalCode1501(installed);
  const to = technicalCode1501(incoming);
  const accepted = savedCodes(acceptedVersionCodes);
  const status = to > from ? "available" : to === from ? "current" : "server_older";
  const state: ReleaseState = { available: to > from, repairAvailable: to === from, status };
  const steps = accepted.indexOf(to) - accepted.indexOf(from);
  const bothSaved = accepted.includes(from) && accepted.includes(to);
  return bothSaved && Math.abs(steps) <= 2
    ? { ...state, historyAvailable: to !== from, historySteps: steps }
    : state;
}

function savedCodes(values: readonly VersionCode[]): number[] {
  const codes = Array.isArray(values) && values.length <= MOST_STATES ? values.map(technicalCode1501) : [];
  if (!Array.isArray(values) || new Set(codes).size !== values.length) {
    throw new CodedError("update_history", "Ungültige geprüfte Programmstandfolge");
  }
  return codes.sort((a, b) => a - b);
}

/** Lets repairs and newer builds through, and an older one only when it is a saved neighbour. */
export function assertInstallOrder1501(
  installed: VersionCode,
  incoming: VersionCode,
  options?: ReleaseOptions,
): ReleaseState {
  const state = releaseState1501(installed, incoming, options);
  if (state.status === "server_older" && !state.historyAvailable) {
    throw new CodedError(
      "update_downgrade",
      "Dieser ältere Programmstand ist nicht in den zwei geprüften gespeicherten Ständen enthalten.",
    );
  }
  return state;
}
