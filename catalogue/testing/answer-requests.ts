import { vi } from "vitest";
import type { BridgeAnswer } from "../../shared/bridge";

type Answer = (fields: Record<string, unknown>) => unknown;

/** Plays the host's cover search and Discogs client. What an answer throws is the host's failure. */
export function answerRequests(cover: Answer, discogs: Answer = () => ({})) {
  const play = (event: "kf-cover1200-result" | "kf-discogs-result", answer: Answer) =>
    vi.fn(async (requestId: string, json: string) => {
      let detail: BridgeAnswer;
      try {
        detail = { requestId, success: true, result: await answer(JSON.parse(json)) };
      } catch (failure) {
        detail = { requestId, success: false, ...(failure as object) };
      }
      window.dispatchEvent(new CustomEvent(event, { detail }));
    });
  const asked = {
    coverRequest1200: play("kf-cover1200-result", cover),
    discogsRequest: play("kf-discogs-result", discogs),
  };
  window.KFNative = { ...window.KFNative, ...asked };
  const fieldsOf = (calls: [string, string][]) => calls.map(([, json]) => JSON.parse(json));
  return {
    cover: () => fieldsOf(asked.coverRequest1200.mock.calls),
    discogs: () => fieldsOf(asked.discogsRequest.mock.calls),
  };
}

/** A picture file as a camera or a scanner makes it. */
export async function pictureFile(width: number, height: number, name = "cover.png"): Promise<File> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d");
  context?.fillRect(0, 0, width / 2, height);
  return new File([await canvas.convertToBlob()], name, { type: "image/png" });
}
