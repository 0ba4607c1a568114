/** From the host's answer with 20,000 rows until the one who waits for it in the page has them. */
import { fork } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { build as bundle } from "esbuild";
import { build, repository } from "../build";
import type { AnswerTimes } from "./host/answer";
import { median } from "./median";
import { createBenchFolder } from "./program";
import type { Row } from "./run";

export async function* bench(): AsyncIterable<Row> {
  await build();
  using folder = await createBenchFolder("answer");
  const program = folder.host("answer.js");
  await bundle({
    absWorkingDir: repository,
    bundle: true,
    entryPoints: ["tools/bench/host/answer.ts"],
    format: "esm",
    outfile: program,
    packages: "external",
    platform: "node",
  });
  const host = fork(program, { env: { ...process.env, XDG_CACHE_HOME: join(folder.path, ".cache") } });
  const ended = once(host, "close");
  const [times] = (await once(host, "message")) as [AnswerTimes[]];
  await ended;
  const middle = (figure: keyof AnswerTimes) => {
    const figures = times.map((time) => time[figure]);
    return median(figures.length, () => figures.pop() ?? 0);
  };
  const what = "an answer with 20,000 rows until its reader has it";
  yield {
    what: `${what}, beside twice a JSON.parse of its text`,
    milliseconds: await middle("inPage"),
    goal: 2 * (await middle("parse")),
  };
  yield { what: `${what}, with its way to the page`, milliseconds: await middle("whole"), goal: 500 };
}
