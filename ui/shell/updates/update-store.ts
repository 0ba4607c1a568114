/** What the interface knows of program updates. All screens share it, and whoever asks while something runs joins it. */
import { isWholeNumber } from "../../../shared/checks";
import { errorMessage } from "../../../shared/errors";
import { objectOf } from "../../../shared/json";
import { exchangeRequest } from "../base/exchange-requests";
import { createStore, useStore } from "../base/store";

const LEAST_BYTES = 10_000;
const MOST_BYTES = 314_572_800;
const PROGRESS_MS = 500;

interface UpdateAnswer {
  readonly available: boolean;
  readonly status: "available" | "current" | "server_older";
  readonly version: string;
  readonly versionCode: number;
  readonly installedVersionCode: number;
  readonly bytes: number;
}

export interface PackageProgress {
  readonly state: "idle" | "downloading" | "checking" | "staged";
  readonly received: number;
  readonly total: number;
}

interface UpdateState {
  automatic: boolean;
  /** The preference was read or stored. */
  preferencesReady: boolean;
  checking: boolean;
  result: UpdateAnswer | null;
  error: string;
  /** What failed is the program's own search, which nobody waits for. */
  isErrorQuiet: boolean;
  /** How far the package has come that the host fetches. */
  progress: PackageProgress | undefined;
  /** The host keeps a proven package: to install it again needs no download. */
  loaded: boolean;
}

export const updateStore1020 = createStore<UpdateState>({
  automatic: true,
  preferencesReady: false,
  checking: false,
  result: null,
  error: "",
  isErrorQuiet: false,
  progress: undefined,
  loaded: false,
});

/** Whether the host fetches or proves a package, which it also does while nobody waits for its answer any more. */
export function isLoading({ progress }: Pick<UpdateState, "progress">): boolean {
  return progress?.state === "downloading" || progress?.state === "checking";
}

export function useUpdateStore1020(): UpdateState {
  return useStore(updateStore1020, (state) => state);
}

let preference: Promise<boolean> | undefined;
let running: Promise<UpdateAnswer> | undefined;
let hasCheckedItself = false;

export function readUpdatePreferences1020(): Promise<boolean> {
  preference ??= readPreference();
  return preference;
}

async function readPreference(): Promise<boolean> {
  try {
    const { automatic } = objectOf(await exchangeRequest("update", "preferences"));
    if (typeof automatic !== "boolean") throw new Error("Update-Einstellung konnte nicht gelesen werden");
    updateStore1020.set({ automatic, preferencesReady: true });
    return automatic;
  } catch (error) {
    preference = undefined;
    updateStore1020.set({ preferencesReady: false, error: errorMessage(error) });
    throw error;
  }
}

export async function setAutomaticUpdates1020(enabled: boolean): Promise<void> {
  const { automatic } = objectOf(await exchangeRequest("update", "set_automatic", { enabled }));
  if (automatic !== enabled) throw new Error("Update-Einstellung wurde nicht bestätigt");
  preference = Promise.resolve(enabled);
  updateStore1020.set({ automatic: enabled, preferencesReady: true });
}

export function checkForUpdate1020(): Promise<UpdateAnswer> {
  running ??= check().finally(() => {
    running = undefined;
  });
  return running;
}

async function check(): Promise<UpdateAnswer> {
  updateStore1020.set({ checking: true, error: "", isErrorQuiet: false, result: null, loaded: false });
  try {
    const result = validateUpdateAnswer(await exchangeRequest("update", "check"));
    updateStore1020.set({ result });
    return result;
  } catch (error) {
    updateStore1020.set({ error: errorMessage(error) });
    throw error;
  } finally {
    updateStore1020.set({ checking: false });
  }
}

/** Once in each run of the interface, and only where the user lets it. */
export async function automaticUpdateCheck1020(): Promise<void> {
  try {
    if (!(await readUpdatePreferences1020()) || hasCheckedItself) return;
    hasCheckedItself = true;
    await checkForUpdate1020();
  } catch (error) {
    updateStore1020.set({ error: errorMessage(error), isErrorQuiet: true });
  }
}

export function installUpdate1020(): Promise<unknown> {
  const answer = exchangeRequest("update", "install");
  void followProgress();
  return answer;
}

/** Goes on after the answer is no longer waited for: a slow line may need longer than that. */
async function followProgress(): Promise<void> {
  if (updateStore1020.get().progress) return;
  updateStore1020.set({ progress: { state: "idle", received: 0, total: 0 }, loaded: false });
  let progress: PackageProgress | undefined;
  try {
    do {
      await new Promise((resolve) => setTimeout(resolve, PROGRESS_MS));
      progress = (await exchangeRequest("update", "progress")) as PackageProgress;
      updateStore1020.set({ progress });
    } while (isLoading({ progress }));
  } catch {
    // The program ends, or it doesn't tell.
  }
  updateStore1020.set({ progress: undefined, loaded: progress?.state === "staged" });
}

export function validateUpdateAnswer(answer: unknown): UpdateAnswer {
  const { available, status, version, versionCode, installedVersionCode, bytes } = objectOf(answer);
  const valid =
    typeof available === "boolean" &&
    typeof version === "string" &&
    version.trim() !== "" &&
    isWholeNumber(versionCode, 1) &&
    isWholeNumber(installedVersionCode, 1) &&
    isWholeNumber(bytes, LEAST_BYTES, MOST_BYTES);
  if (!valid) throw new Error("Ungültige Update-Antwort");
  const difference = versionCode - installedVersionCode;
  const expected = difference > 0 ? "available" : difference < 0 ? "server_older" : "current";
  if (status !== expected || available !== (expected === "available")) {
    throw new Error("Widersprüchliche Update-Antwort");
  }
  return { available, status: expected, version, versionCode, installedVersionCode, bytes };
}
