/**
 * Finds, fetches and proves the next build of the program, and hands it to the installer. That one runs as a process
 * of its own from the proven files, while the program ends.
 */
import { randomUUID } from "node:crypto";
import { tmpdir } from "node:os";
import { basename, dirname } from "node:path";
import { plainPath1501 } from "../../host/files/plain-path";
import type { RequestService } from "../../shared/bridge";
import { UPDATE_LOADED } from "../../shared/errors";
import { isPlainRecord } from "../../shared/json";
import type { Language } from "../../shared/languages";
import { runHistoryWorker3000 } from "../setup/history-tasks";
import { type LaunchPlan, launchPlan1501, ORDER_FORMAT, verifyLaunchPlan1501 } from "../setup/launch-plan";
import { EXECUTABLE } from "../setup/program-files";
import { spawnInstaller1501 } from "../setup/start-program";
import { releaseState1501 } from "../versions";
import { clearWorkFolders, removeFolder } from "../work-folder";
import { MAX_ZIP_BYTES } from "../zip-entries";
import { CATALOG_URL1200, PROGRAM_URL1501 } from "./addresses";
import { parseCatalogue, type Release, validateMetadata1200 } from "./catalogue";
import { type Download, download as downloadFile } from "./download";
import { waitInstaller2100 } from "./handshake";
import { automaticPrefs1200 } from "./preference";
import type { StagedPackage } from "./stage-package";
import { stageInThread, verifyInThread } from "./stage-tasks";

const MOST_CATALOGUE_BYTES = 1024 * 1024;
const LONGEST_SEARCH_MS = 60_000;
const READY_MS = 45_000;
const QUIT_MS = 100;
/** By then the installer has ended that opened this program. */
const CLEAR_MS = 60_000;
/**
 * The page waits five minutes for its answer and then lets the user go on. A program that ended later would take an
 * open editor with it.
 */
const LONGEST_REQUEST_MS = 240_000;

export interface UpdaterOptions {
  readonly dataPath: string;
  readonly userDataPath: string;
  readonly versionCode: number;
  /** In which the installer speaks to the user. */
  readonly language?: () => Language;
  /** Ends the program without asking its page. */
  readonly quit: () => void;
  /** The running program; nothing on a system on which it can't replace itself. */
  readonly executable?: string;
  readonly download?: Download;
  readonly stageParent?: string;
  readonly launch?: typeof spawnInstaller1501;
  readonly readyTimeoutMs?: number;
  readonly now?: () => number;
}

interface UpdateProgress {
  readonly state: "idle" | "downloading" | "checking" | "staged";
  readonly received: number;
  readonly total: number;
}

const IDLE: UpdateProgress = { state: "idle", received: 0, total: 0 };

export function createUpdater1020({
  dataPath,
  userDataPath,
  versionCode,
  language = () => "de",
  quit,
  executable,
  download = downloadFile,
  stageParent = tmpdir(),
  launch = spawnInstaller1501,
  readyTimeoutMs = READY_MS,
  now = () => performance.now(),
}: UpdaterOptions): RequestService {
  const preference = automaticPrefs1200(dataPath);
  let offered: Release | undefined;
  let staged: StagedPackage | undefined;
  let progress = IDLE;
  let isBusy = false;
  setTimeout(() => clearWorkFolders(stageParent).catch(() => undefined), CLEAR_MS).unref();

  async function check() {
    offered = undefined;
    staged = undefined;
    progress = IDLE;
    const answer = await download({
      url: CATALOG_URL1200,
      max: MOST_CATALOGUE_BYTES,
      longestMs: LONGEST_SEARCH_MS,
    });
    const release = validateMetadata1200(parseCatalogue(answer));
    const state = releaseState1501(versionCode, release.versionCode);
    if (state.available || state.repairAvailable) offered = release;
    return { ...release, installedVersionCode: versionCode, ...state };
  }

  /** The program folder, where the program runs as people start it. */
  function programFolder(noWindows: string, otherName: string): string {
    if (!executable) throw new Error(noWindows);
    const folder = plainPath1501(dirname(executable));
    if (basename(executable).toLowerCase() !== EXECUTABLE.toLowerCase()) throw new Error(otherName);
    return folder;
  }

  async function fetchPackage(release: Release): Promise<StagedPackage> {
    const total = release.bytes;
    try {
      progress = { state: "downloading", received: 0, total };
      const bytes = await download({
        url: PROGRAM_URL1501,
        max: MAX_ZIP_BYTES,
        onBytes: (received) => {
          progress = { state: "downloading", received, total };
        },
      });
      progress = { state: "checking", received: total, total };
      return await stageInThread({ bytes, release, installedCode: versionCode, parent: stageParent });
    } finally {
      progress = IDLE;
    }
  }

  async function install() {
    const start = now();
    if (!offered) throw new Error("Bitte zuerst ein neueres Update suchen");
    // Asked first: nobody should wait for a package that can't be installed.
    const target = programFolder(
      "Der Windows-Updater benötigt Windows",
      "Das Update muss aus der regulären Klangfach.exe gestartet werden",
    );
    staged ??= await fetchPackage(offered);
    const { base, manifestSHA256, stage, version } = staged;
    progress = { state: "staged", received: offered.bytes, total: offered.bytes };
    await verifyInThread(staged);
    if (now() - start > LONGEST_REQUEST_MS) {
      throw new Error(UPDATE_LOADED);
    }
    const plan = await launchPlan1501({
      format: ORDER_FORMAT,
      pid: process.pid,
      target,
      base,
      stage,
      userData: userDataPath,
      guardToken: randomUUID(),
      manifestSHA256,
    });
    await handOver(plan);
    return { state: "restarting", version };
  }

  async function restore({ id, manifestSHA256 }: Record<string, unknown>) {
    const start = now();
    const target = programFolder(
      "Der Programmstandwechsel benötigt Windows.",
      "Der Programmstandwechsel muss aus Klangfach.exe gestartet werden.",
    );
    const { plan, version } = await runHistoryWorker3000({
      op: "prepare",
      target,
      id: String(id),
      manifestSHA256: String(manifestSHA256),
      stageParent,
      userData: userDataPath,
      pid: process.pid,
    });
    try {
      if (now() - start > LONGEST_REQUEST_MS) {
        throw new Error("Die Vorbereitung dauerte zu lange. Bitte erneut versuchen.");
      }
      await handOver(plan);
    } catch (error) {
      removeFolder(plan.order.stage);
      throw error;
    }
    return { state: "restarting", version };
  }

  async function handOver(plan: LaunchPlan): Promise<void> {
    await verifyLaunchPlan1501(plan);
    await runHistoryWorker3000({ op: "verify_launch", plan });
    await waitInstaller2100(plan, await launch(plan, language()), readyTimeoutMs);
    setTimeout(quit, QUIT_MS);
  }

  async function runAlone(input: Record<string, unknown>): Promise<unknown> {
    switch (input.op) {
      case "check":
        return check();
      case "install":
        return install();
      case "history_status":
        return runHistoryWorker3000({
          op: "status",
          target: programFolder(
            "Der Programmstandwechsel benötigt Windows.",
            "Der Programmstandwechsel muss aus Klangfach.exe gestartet werden.",
          ),
        });
      case "history_restore":
        return restore(input);
      default:
        throw new Error("Unbekannter Updatevorgang");
    }
  }

  return {
    async request(input) {
      if (!isPlainRecord(input)) throw new Error("Ungültiger Updatevorgang");
      if (input.op === "preferences") return preference.read();
      if (input.op === "set_automatic") return preference.write(input.enabled);
      if (input.op === "progress") return progress;
      if (isBusy) throw new Error("Updatesuche läuft bereits");
      isBusy = true;
      try {
        return await runAlone(input);
      } finally {
        isBusy = false;
      }
    },
  };
}
