/** Dictation and speech output, which Windows does for the program. One of each may run at a time. */
import { execFile } from "node:child_process";
import { existsSync } from "node:fs";
import { isText } from "../shared/checks";
import { powerShellProgram } from "./processes/powershell";
import type { Host, Speech, VoiceKind } from "./services";
import { speechScript } from "./speech-script";

/** How a kind of request fails, and under which name the page hears of it. */
const KINDS = {
  listen: { source: "recognition", unavailable: "unavailable", refused: "language", late: "timeout" },
  speak: { source: "tts", unavailable: "tts-unavailable", refused: "tts-language", late: "tts-timeout" },
} as const satisfies Record<VoiceKind, object>;

const LISTEN_LIMIT = 65_000;
const MOST_TEXT = 10_000;
const MOST_REQUEST_ID = 160;
const MOST_OUTPUT = 65_536;

const shellArguments = [
  "-NoLogo",
  "-NoProfile",
  "-NonInteractive",
  "-EncodedCommand",
  Buffer.from(speechScript, "utf16le").toString("base64"),
];

export function createSpeech({ emit }: Pick<Host, "emit">, env: NodeJS.ProcessEnv = process.env): Speech {
  /** Each ends its request without a word. */
  const stops = new Map<VoiceKind, AbortController>();

  /** Only Windows has the shell, and with it the facilities. */
  const isAvailable = () => existsSync(powerShellProgram(env));

  function stopVoice(kind: VoiceKind): void {
    stops.get(kind)?.abort();
  }

  async function voice(kind: VoiceKind, language: unknown, requestId: unknown, text: unknown): Promise<void> {
    stopVoice(kind);
    const { source, unavailable, refused, late } = KINDS[kind];
    const fail = (code: string) => emit("kf-speech-error", { code, source, requestId });
    if (!isAvailable()) return fail(unavailable);
    if (!isLocale(language) || !isText(requestId, MOST_REQUEST_ID) || !isText(text, MOST_TEXT)) {
      return fail(refused);
    }

    const stop = new AbortController();
    const { signal } = stop;
    stops.set(kind, stop);
    const limit = kind === "listen" ? LISTEN_LIMIT : Math.max(15_000, Math.min(120_000, 150 * text.length));
    const timer = setTimeout(() => {
      stop.abort();
      fail(late);
    }, limit);

    function answer(output: string): void {
      clearTimeout(timer);
      if (signal.aborted) return;
      const result = parseAnswer(output);
      if (!result?.success) fail(result?.code || unavailable);
      else if (kind === "listen") emit("kf-speech", { text: result.text ?? "", final: true, requestId });
      else emit("kf-speech-end", { requestId });
    }
    const options = { env, maxBuffer: MOST_OUTPUT, signal, windowsHide: true };
    try {
      const { stdin } = execFile(powerShellProgram(env), shellArguments, options, (_, output) =>
        answer(output),
      );
      // A shell that ends early breaks the pipe, and its end says all there is to say.
      stdin?.on("error", () => {}).end(toAscii(JSON.stringify({ mode: kind, language, text })));
    } catch {
      // Windows may forbid the shell.
      answer("");
    }
  }

  return { isAvailable, voice, stopVoice };
}

interface Answer {
  success: boolean;
  text?: string;
  code?: string;
}

function parseAnswer(output: string): Answer | undefined {
  try {
    return JSON.parse(output.trim());
  } catch {
    return undefined;
  }
}

function isLocale(value: unknown): value is string {
  return typeof value === "string" && /^[a-z]{2,3}-[A-Za-z]{2,4}$/.test(value);
}

/** The same JSON in letters that every code page of a console has. */
function toAscii(json: string): string {
  return json.replace(/[^ -~]/g, (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, "0")}`);
}
