import { type ChildProcessByStdio, spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { constants, setPriority } from "node:os";
import { isAbsolute, join } from "node:path";
import type { Readable } from "node:stream";
import { waitWithin } from "../shared/async";
import { CodedError, errorCode } from "../shared/errors";

export const ALGORITHM = "chromaprint-1.6.2";
const MAX_VALUES = 300_000;
const MAX_OUTPUT = 4 * 1024 * 1024;

const DEFAULT_TIMEOUT_MS = 120_000;
const SHORTEST_TIMEOUT_MS = 1000;
const LONGEST_TIMEOUT_MS = 300_000;
/** How long a tool that was asked to stop may take. */
const STOP_MS = 250;

const CANNOT_START_CODES = ["ENOENT", "EACCES", "ENOEXEC"];

/** What a whole recording sounds like, whatever file holds it. */
export interface AcousticFingerprint1500 {
  /** In time order, about eight a second; each value is 32 bits without sign. */
  readonly fingerprint: readonly number[];
  readonly durationSec: number;
  readonly coverageSec: number;
  readonly algorithm: string;
  readonly complete: boolean;
}

interface FingerprintOptions {
  readonly signal?: AbortSignal | undefined;
  readonly toolPath?: string | undefined;
  readonly timeoutMs?: number | undefined;
}

type Tool = ChildProcessByStdio<null, Readable, Readable>;

/** Runs the fingerprint tool over a local file. */
export async function readAcousticFingerprint1500(
  file: string,
  {
    signal,
    toolPath = join(import.meta.dirname, "assets/tools/fpcalc.exe"),
    timeoutMs = DEFAULT_TIMEOUT_MS,
  }: FingerprintOptions = {},
): Promise<AcousticFingerprint1500> {
  if (signal?.aborted) throw cancelled();
  if (typeof file !== "string" || !isAbsolute(file) || /[\0\r\n]/.test(file)) {
    throw new CodedError("invalid_path", "An approved local audio file is required");
  }
  if (!existsSync(toolPath)) {
    throw new CodedError("acoustic_unavailable", "Offline fingerprint provider is unavailable");
  }
  const tool = spawn(toolPath, ["-json", "-raw", "-algorithm", "2", "-length", "0", file], {
    stdio: ["ignore", "pipe", "pipe"],
    windowsHide: true,
  });
  yieldToOthers(tool);
  try {
    const output = await waitWithin(() => readOutput(tool), {
      signal,
      timeout: {
        milliseconds: allowedTimeout(timeoutMs),
        error: () => new CodedError("acoustic_timeout", "Acoustic comparison timed out"),
      },
    });
    return parseFingerprint(output);
  } catch (error) {
    stop(tool);
    throw signal?.aborted && error === signal.reason ? cancelled() : error;
  }
}

function cancelled(): CodedError {
  const error = new CodedError("aborted", "Acoustic comparison cancelled");
  error.name = "AbortError";
  return error;
}

function allowedTimeout(milliseconds: number): number {
  if (!Number.isFinite(milliseconds)) return DEFAULT_TIMEOUT_MS;
  return Math.min(LONGEST_TIMEOUT_MS, Math.max(SHORTEST_TIMEOUT_MS, milliseconds));
}

/** Nobody waits for a fingerprint, but somebody may hear music meanwhile. */
function yieldToOthers({ pid }: Tool): void {
  try {
    if (pid) setPriority(pid, constants.priority.PRIORITY_BELOW_NORMAL);
  } catch {
    // It has ended already.
  }
}

function readOutput(tool: Tool): Promise<string> {
  return new Promise((resolve, reject) => {
    const fail = (code: string, message: string) => reject(new CodedError(code, message));
    const parts: Buffer[] = [];
    let bytes = 0;
    tool.stdout.on("data", (part: Buffer) => {
      bytes += part.length;
      if (bytes > MAX_OUTPUT) fail("acoustic_limit", "Recording fingerprint is too large");
      else parts.push(part);
    });
    tool.stdout.on("error", () => fail("acoustic_provider", "Fingerprint output could not be read"));
    // Its words would hold file names: they are read, or the tool would stop, and forgotten.
    tool.stderr.resume();
    tool.stderr.on("error", () => fail("acoustic_provider", "Fingerprint diagnostics could not be read"));
    tool.on("error", (error) => {
      const cannotStart = CANNOT_START_CODES.includes(errorCode(error) ?? "");
      fail(
        cannotStart ? "acoustic_unavailable" : "acoustic_provider",
        "Offline fingerprint provider could not start",
      );
    });
    tool.on("close", (exitCode) => {
      if (exitCode === 0) resolve(Buffer.concat(parts).toString());
      else fail("acoustic_decode", "Audio could not be fingerprinted completely");
    });
  });
}

/** Asks the tool to end, and ends it when it doesn't listen. */
function stop(tool: Tool): void {
  if (tool.exitCode !== null || tool.signalCode !== null) return;
  tool.kill();
  const force = setTimeout(() => tool.kill("SIGKILL"), STOP_MS).unref();
  tool.once("close", () => clearTimeout(force));
}

function parseFingerprint(output: string): AcousticFingerprint1500 {
  const { fingerprint, duration } = parseObject(output);
  if (!isValueList(fingerprint) || !isPlausibleDuration(duration, fingerprint.length)) {
    throw new CodedError("acoustic_invalid", "Fingerprint output is invalid or incomplete");
  }
  return {
    fingerprint: fingerprint.map((value) => value >>> 0),
    durationSec: duration,
    coverageSec: duration,
    algorithm: ALGORITHM,
    complete: true,
  };
}

function parseObject(text: string): { fingerprint?: unknown; duration?: unknown } {
  try {
    return JSON.parse(text) ?? {};
  } catch {
    return {};
  }
}

export function isValueList(values: unknown): values is number[] {
  return (
    Array.isArray(values) &&
    values.length >= 1 &&
    values.length <= MAX_VALUES &&
    values.every((value) => Number.isInteger(value) && value >= -(2 ** 31) && value < 2 ** 32)
  );
}

/** Whether so many values can come from the whole of a recording of that length, and not only from its start. */
export function isPlausibleDuration(seconds: unknown, values: number): seconds is number {
  return (
    typeof seconds === "number" &&
    Number.isFinite(seconds) &&
    seconds > 0 &&
    values >= Math.max(1, (seconds - 5) * 7) &&
    values <= seconds * 9 + 16
  );
}
