/** A host that answers with many rows and tells its parent how long they take to reach the page that asked. */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { createChromiumDesktop } from "../../../desktop/chromium/desktop";
import { createEmit } from "../../../host/bridge";
import { programDirectoryOf } from "../../../host/run-program";
import type { HostState } from "../../../host/services";
import { APP_ORIGIN, REQUEST_CHANNELS } from "../../../shared/bridge";
import { makeMusicCatalogue } from "../data";

export interface AnswerTimes {
  /** From the host's finished text until its reader in the page has the rows. */
  whole: number;
  /** The same from where the text has reached the page. */
  inPage: number;
  /** What reading such a text takes alone. */
  parse: number;
}

const ROWS = 20_000;
const ROUNDS = 15;

const hostDirectory = import.meta.dirname;
const programDirectory = programDirectoryOf(hostDirectory);
const desktop = await createChromiumDesktop({ programDirectory, headless: true });
const session = desktop.sessionAt(join(programDirectory, "Daten/Profil"));
session.protocol.handle("app", async ({ url }) => {
  if (!url.endsWith(".js")) return new Response("", { headers: { "Content-Type": "text/html" } });
  const script = await readFile(join(hostDirectory, "web/answer-bench.js"));
  return new Response(script, { headers: { "Content-Type": "text/javascript" } });
});
const mainWindow = desktop.createWindow({
  webPreferences: { session, preload: join(hostDirectory, "preload.cjs") },
});
const page = mainWindow.webContents;
const { send } = page;
let sentAt = 0;
page.send = (...values) => {
  sentAt = performance.timeOrigin + performance.now();
  send(...values);
};

const { records } = JSON.parse(makeMusicCatalogue(ROWS));
const emit = createEmit({ mainWindow } as HostState);
const { answer, channel } = REQUEST_CHANNELS.music;
desktop.messages.on(channel, (_event, requestId) => {
  emit(answer, { requestId, success: true, result: records });
});
await mainWindow.loadURL(`${APP_ORIGIN}/index.html`);
const times: AnswerTimes[] = [];
while (times.length < ROUNDS) {
  const { heardAt, inPage, parse } = (await page.executeJavaScript(
    'import("/answer-bench.js").then(({ hearAnswer }) => hearAnswer())',
  )) as Awaited<ReturnType<typeof import("../page/answer").hearAnswer>>;
  times.push({ whole: heardAt - sentAt, inPage, parse });
}
process.send?.(times);
desktop.app.quit();
