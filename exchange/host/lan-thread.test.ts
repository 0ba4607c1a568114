import { expect, test } from "vitest";
import { createLanThread } from "./lan-thread";

/** Answers the first question, and breaks down at the second. */
const BRITTLE = `
  import { parentPort } from "node:worker_threads";
  parentPort.on("message", ({ json }) => {
    const { id } = JSON.parse(json);
    if (id > 1) throw new Error("out of memory");
    parentPort.postMessage({ json: JSON.stringify({ id, result: "hosted" }) });
  });
`;

test("a session that ends with its thread is told as over, until there is another one", async () => {
  const program = () => new URL(`data:text/javascript,${encodeURIComponent(BRITTLE)}`);
  const { close, request } = createLanThread({ emit: () => {}, program });
  const nothing = { states: [], pending: [] };
  expect(await request({ op: "pending" })).toEqual(nothing);
  expect(await request({ op: "host", payload: "desk" })).toBe("hosted");
  await expect(request({ op: "pending" })).rejects.toThrow("WLAN-Sitzung fehlt.");
  expect(await request({ op: "pending" })).toEqual({ ...nothing, isOver: true });
  expect(await request({ op: "host", payload: "desk" })).toBe("hosted");
  close();
  expect(await request({ op: "pending" })).toEqual(nothing);
});
