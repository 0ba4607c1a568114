/** Runs in a page that has nothing else to do. */
import { HOST_EVENT } from "../../../shared/bridge";
import { hearHost, sendRequest } from "../../../ui/shell/base/bridge";

let arrivedAt = 0;
window.addEventListener(HOST_EVENT, () => {
  arrivedAt = performance.now();
});
hearHost();

export async function hearAnswer(): Promise<{ heardAt: number; inPage: number; parse: number }> {
  const result = await sendRequest({
    channel: "music",
    id: crypto.randomUUID(),
    fields: {},
    timeout: 60_000,
    toError: ({ reason }) => new Error(reason),
  });
  const heardAt = performance.now();
  const text = JSON.stringify(result);
  const start = performance.now();
  JSON.parse(text);
  const parse = performance.now() - start;
  return { heardAt: performance.timeOrigin + heardAt, inPage: heardAt - arrivedAt, parse };
}
