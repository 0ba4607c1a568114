import { chmodSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, vi } from "vitest";
import { fakePowerShell } from "./processes/testing/fake-powershell";
import { createSpeech } from "./speech";
import { linuxTest } from "./testing/linux-test";

function openSpeech(lines: string) {
  const events: unknown[] = [];
  const env = fakePowerShell(lines);
  const emit = (name: string, detail: unknown) => void events.push([name, detail]);
  return { ...createSpeech({ emit }, env), events, folder: env.SystemRoot };
}

linuxTest("the shell gets the same command for each request, and the user's text on its input", async () => {
  const { voice, events, folder } = openSpeech(
    `cat > "$SystemRoot/request"; printf '%s\\n' "$@" > "$SystemRoot/arguments"; echo '{"success":true}'`,
  );
  await voice("speak", "de-DE", "s1", 'Größe "7" 🎵');
  await expect.poll(() => events).toEqual([["kf-speech-end", { requestId: "s1" }]]);
  const request = readFileSync(join(folder, "request"), "utf8");
  // Whatever code page the console has, these letters arrive.
  expect(request).toMatch(/^[ -~]+$/);
  expect(JSON.parse(request)).toEqual({ mode: "speak", language: "de-DE", text: 'Größe "7" 🎵' });
  const [, , , option, script = ""] = readFileSync(join(folder, "arguments"), "utf8").split("\n");
  expect(option).toBe("-EncodedCommand");
  expect(Buffer.from(script, "base64").toString("utf16le")).toContain("System.Speech");
});

const failed = (code: string, source = "recognition") => [
  "kf-speech-error",
  { code, source, requestId: "r" },
];

linuxTest.each<[what: string, lines: string, event: unknown[]]>([
  [
    "a phrase",
    `echo '{"success":true,"text":"Wo steht ABBA"}'`,
    ["kf-speech", { text: "Wo steht ABBA", final: true, requestId: "r" }],
  ],
  ["silence", `echo '{"success":false,"code":"no-match"}'`, failed("no-match")],
  ["no answer", "exit 1", failed("unavailable")],
  ["an endless answer", "yes", failed("unavailable")],
])("a dictation ends with %s", async (_, lines, event) => {
  const { voice, events } = openSpeech(lines);
  await voice("listen", "de-DE", "r", "");
  await expect.poll(() => events).toEqual([event]);
});

linuxTest.each<
  [what: string, request: [kind: "listen" | "speak", language: string, id: string, text: string]]
>([
  ["a language without a region", ["listen", "de", "r", ""]],
  ["a long request id", ["listen", "de-DE", "r".repeat(161), ""]],
  ["a long text", ["speak", "de-DE", "r", "a".repeat(10_001)]],
])("%s is refused before anything is started", async (_, request) => {
  const { voice, events } = openSpeech(`echo '{"success":true}'`);
  await voice(...request);
  const [kind, , requestId] = request;
  const refusal = kind === "speak" ? { code: "tts-language", source: "tts" } : { code: "language" };
  expect(events).toMatchObject([["kf-speech-error", { ...refusal, requestId }]]);
});

linuxTest("a new request replaces the running one of its kind, and a stopped one says nothing", async () => {
  const { voice, stopVoice, events } = openSpeech(
    `case "$(cat)" in *endless*) exec sleep 60;; *) echo '{"success":true}';; esac`,
  );
  await voice("speak", "de-DE", "s1", "endless");
  await voice("speak", "de-DE", "s2", "short");
  await expect.poll(() => events).toEqual([["kf-speech-end", { requestId: "s2" }]]);
  await voice("speak", "de-DE", "s3", "endless");
  stopVoice("speak");
  await voice("speak", "de-DE", "s4", "short");
  await expect.poll(() => events).toHaveLength(2);
  expect(events[1]).toEqual(["kf-speech-end", { requestId: "s4" }]);
});

linuxTest("a request that takes too long is ended, a long text later than a short one", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const { voice, events } = openSpeech("exec sleep 60");
  await voice("speak", "de-DE", "r", "a".repeat(400));
  vi.advanceTimersByTime(59_999);
  expect(events).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(events).toEqual([failed("tts-timeout", "tts")]);
});

linuxTest("a shell that may not be started is unavailable", async () => {
  const { voice, events, folder } = openSpeech("");
  chmodSync(join(folder, "System32/WindowsPowerShell/v1.0/powershell.exe"), 0o644);
  await voice("speak", "de-DE", "r", "Hallo");
  await expect.poll(() => events).toEqual([failed("tts-unavailable", "tts")]);
});

linuxTest("elsewhere than on Windows nothing can speak or listen", async () => {
  const emit = vi.fn();
  const { isAvailable, voice } = createSpeech({ emit }, {});
  expect(isAvailable()).toBe(false);
  await voice("listen", "de-DE", "r", "");
  await voice("speak", "de-DE", "r", "Hallo");
  expect(emit.mock.calls).toEqual([failed("unavailable"), failed("tts-unavailable", "tts")]);
});
