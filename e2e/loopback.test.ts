import { request } from "node:http";
import { expect } from "vitest";
import { linuxProgramTest } from "./linux-program-test";
import { startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

linuxProgramTest("the program's port answers nobody but its own page", async () => {
  using folder = createProgramFolder();
  await using program = startProgram(folder, "main-chromium.js");
  const page = await program.page();
  const [own] = await Promise.all([
    page.waitForResponse("**/app.css"),
    page.evaluate(() => fetch("app.css")),
  ]);
  const port = (await own.serverAddr())?.port ?? 0;
  const headers = await own.request().allHeaders();
  const { cookie, ...withoutToken } = headers;

  const ask = (path: string, headers: Record<string, string>) =>
    new Promise<number | undefined>((resolve, reject) => {
      request({ host: "127.0.0.1", port, path, headers }, (response) => {
        response.resume();
        resolve(response.statusCode);
      })
        .on("error", reject)
        .end();
    });
  expect({
    own: await ask("/app.css", headers),
    anotherProgram: await ask("/index.html", withoutToken),
    guessedToken: await ask("/index.html", { ...headers, cookie: `${cookie}0` }),
    anotherName: await ask("/index.html", { ...headers, host: `attacker.example:${port}` }),
    anotherPage: await ask("/index.html", { ...headers, origin: "http://attacker.example" }),
  }).toEqual({ own: 200, anotherProgram: 403, guessedToken: 403, anotherName: 403, anotherPage: 403 });
});
