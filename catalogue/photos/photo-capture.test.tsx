import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { openPicture } from "../../ui/shell/base/picture";
import { drawWithRoot } from "../../ui/shell/root/testing/draw-with-root";
import { startTestRoot, type TestRoot } from "../../ui/shell/root/testing/start-root";
import "../../ui/shell/base/theme/theme.css";
import { CoverPanel1200 } from "../covers/cover-panel";
import { answerRequests, pictureFile } from "../testing/answer-requests";
import { drawPhoto, preparePhoto } from "./photo-pictures";
import type { RecognitionReply, RecognitionRequest } from "./recognition-worker";
import { recognizePhotos } from "./recognize-photos";

let program: TestRoot;
let clearPage = () => {};
beforeEach(async () => {
  program = await startTestRoot();
});
afterEach(() => {
  clearPage();
  program.stop();
  vi.unstubAllGlobals();
});

const control = (number: number, place = 0) =>
  document.querySelectorAll<HTMLInputElement>(`[data-field-id1988="${number}"]`)[place] as HTMLInputElement;

/** Stands in for the worker that reads photos: the test says when, and what. */
function playRecognizer() {
  const requests: RecognitionRequest[] = [];
  const terminate = vi.fn();
  let worker: Pick<Worker, "onmessage"> | undefined;
  class Recognizer {
    onmessage = null;
    terminate = terminate;
    postMessage(request: RecognitionRequest): void {
      requests.push(request);
      worker = this;
    }
  }
  vi.stubGlobal("Worker", Recognizer);
  return {
    requests,
    terminate,
    reply(data: RecognitionReply) {
      worker?.onmessage?.call(worker as Worker, new MessageEvent("message", { data }));
    },
  };
}

test("a photo is stored small, and one from the web is read through the host", async () => {
  const stored = await openPicture(await preparePhoto(await pictureFile(4000, 3000)), 1_000_000);
  expect([stored.naturalWidth, stored.naturalHeight]).toEqual([900, 675]);
  await expect(preparePhoto(await pictureFile(8001, 6250))).rejects.toThrow("Das Bild ist zu groß.");

  const data = await preparePhoto(await pictureFile(40, 30));
  const asked = answerRequests(() => ({ data }));
  const drawing = await drawPhoto("https://i.discogs.com/a.jpg");
  // Fails for a drawing that holds a picture from elsewhere.
  expect(drawing.toDataURL()).toContain("data:");
  expect(asked.cover()).toEqual([{ op: "image", url: "https://i.discogs.com/a.jpg" }]);
});

test("two photos are read one after the other, and whoever stops them is free at once", async () => {
  const recognizer = playRecognizer();
  const photos = [await pictureFile(3000, 10), await pictureFile(20, 10)];
  const onProgress = vi.fn();
  const task = new AbortController();
  const reading = recognizePhotos(photos, { onProgress, signal: task.signal, language: "it" });
  await expect.poll(() => recognizer.requests.length).toBe(1);
  recognizer.reply({ kind: "progress", share: 0.5 });
  recognizer.reply({ kind: "result", text: "front 96385074", codes: ["4006381333931", "123"] });
  await expect.poll(() => recognizer.requests.length).toBe(2);
  recognizer.reply({ kind: "result", text: "back", codes: ["96385074"] });
  expect(await reading).toEqual({ text: "front 96385074\n\nback", barcodes: ["4006381333931", "96385074"] });
  expect(onProgress.mock.calls.flat()).toEqual([25, 100]);
  expect(recognizer.requests[0]).toMatchObject({ languages: ["deu", "eng"], photo: { width: 2400 } });
  expect(recognizer.terminate).toHaveBeenCalledTimes(1);

  const stopped = recognizePhotos(photos, { onProgress, signal: task.signal, language: "en" });
  await expect.poll(() => recognizer.requests.length).toBe(3);
  task.abort();
  await expect(stopped).rejects.toBe(task.signal.reason);
  expect(recognizer.requests[2]?.languages).toEqual(["eng"]);
  expect(recognizer.terminate.mock.calls.length).toBeGreaterThan(1);
});

test("what was read is looked over, and leads to the catalogue that suits the medium", async () => {
  const recognizer = playRecognizer();
  const onBackChange = vi.fn();
  const front = await preparePhoto(await pictureFile(40, 40));
  clearPage = drawWithRoot(
    program.root,
    <CoverPanel1200
      value={front}
      source={undefined}
      media="video"
      title=""
      artist=""
      onChange={vi.fn()}
      onBackChange={onBackChange}
    />,
  );
  await userEvent.click(control(3258));
  await userEvent.upload(control(3695, 1), await pictureFile(40, 40, "back.png"));
  await expect.poll(() => onBackChange.mock.calls[0]?.[1]).toMatchObject({ title: "back.png" });

  await userEvent.click(control(3699));
  await expect.poll(() => recognizer.requests.length).toBe(1);
  await userEvent.click(control(3701));
  await expect.poll(() => control(3699).disabled).toBe(false);
  expect([control(3702), control(3704)]).toEqual([undefined, undefined]);

  await userEvent.click(control(3699));
  await expect.poll(() => recognizer.requests.length).toBe(2);
  recognizer.reply({ kind: "result", text: "Der Fluss", codes: ["4006381333931", "96385074"] });
  await expect.poll(() => control(3704)?.value).toBe("Der Fluss");
  expect([control(3708).value, control(3706).textContent, control(3712)]).toEqual([
    "",
    "Bitte wählen400638133393196385074",
    undefined,
  ]);
  await userEvent.fill(control(3708), "40-06381 333932");
  expect(control(3708).value).toBe("4006381333932");
  expect(document.querySelector(".photo-found [role=alert]")?.textContent).toContain("Prüfziffer");
  await userEvent.selectOptions(control(3706), "96385074");
  await userEvent.click(control(3711));
  // No film is known by its barcode.
  expect(control(3260).value).toBe("Der Fluss");
});
