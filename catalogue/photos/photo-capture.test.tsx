import { flushSync } from "react-dom";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { changeKind, createRecord, type MediaRecord } from "../../records/record";
import { RecordCover } from "../../ui/collection/editor/record-cover";
import { openPicture } from "../../ui/shell/base/picture";
import { useStore } from "../../ui/shell/base/store";
import { RootDialogs } from "../../ui/shell/frame/dialogs";
import { ComingPictureNotice } from "../../ui/shell/root/coming-picture-notice";
import type { Editor } from "../../ui/shell/root/editor";
import { drawWithRoot } from "../../ui/shell/root/testing/draw-with-root";
import { startTestRoot, type TestRoot } from "../../ui/shell/root/testing/start-root";
import "../../ui/shell/base/theme/theme.css";
import { control } from "../../ui/shell/root/testing/control";
import { CoverPanel1200 } from "../covers/cover-panel";
import { answerRequests, pictureFile } from "../testing/answer-requests";
import { PhotoCapturePanel1200 } from "./photo-capture-panel";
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

test("a photo that was taken with a turned camera is put upright", async () => {
  const canvas = new OffscreenCanvas(1200, 300);
  const context = canvas.getContext("2d") as OffscreenCanvasRenderingContext2D;
  context.fillRect(0, 0, 100, 300);
  context.fillStyle = "#fff";
  context.fillRect(100, 0, 1100, 300);
  const jpeg = await canvas.convertToBlob({ type: "image/jpeg" });
  // Says that the camera lay on its side: the left edge is the upper one.
  const turned = [..."Exif\0\0MM\0*\0\0\0\b\0\u0001\u0001\u0012\0\u0003\0\0\0\u0001\0\u0006\0\0\0\0\0\0"];
  const note = Uint8Array.from(turned, (letter) => letter.charCodeAt(0));
  const head = Uint8Array.of(0xff, 0xd8, 0xff, 0xe1, 0, note.length + 2);
  const drawing = await drawPhoto(new Blob([head, note, jpeg.slice(2)], { type: "image/jpeg" }), 600);
  expect([drawing.width, drawing.height]).toEqual([150, 600]);
  const brightness = (y: number) => drawing.getContext("2d")?.getImageData(75, y, 1, 1).data[0] ?? 0;
  expect(brightness(25)).toBeLessThan(50);
  expect(brightness(300)).toBeGreaterThan(200);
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
  // An American number: its bars have a zero before them, its digits don't.
  const back = "back 7 24384 96065 0";
  recognizer.reply({ kind: "result", text: back, codes: ["96385074", "0724384960650"] });
  expect(await reading).toEqual({
    text: `front 96385074\n\n${back}`,
    barcodes: ["4006381333931", "96385074", "724384960650"],
  });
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

test("whoever photographs learns in time that no backup file will hold so many photos", async () => {
  const cover = `data:image/png;base64,${"A".repeat(1_200_000)}`;
  const items = Array.from({ length: 210 }, (_, id) => ({ ...createRecord(), id: `${id}`, cover }));
  program.root.state.set({ items });
  clearPage = drawWithRoot(
    program.root,
    <PhotoCapturePanel1200 front="" back="" media="music" onPhoto={vi.fn()} onSearch={vi.fn()} />,
  );
  await expect.poll(() => document.body.textContent).toContain("passt bald nicht mehr");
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
  recognizer.reply({ kind: "result", text: "", codes: ["4006381333931"] });
  await expect.poll(() => control(3708)?.value).toBe("4006381333931");
  expect(control(3702).textContent).toContain("bitte prüfen");

  await userEvent.click(control(3699));
  await expect.poll(() => recognizer.requests.length).toBe(3);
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

const listed = ["Regen", "Der Fluss"];
const earlier = { title: "Abend", position: "1", duration: "" };

test.each<
  [
    name: string,
    record: Partial<MediaRecord>,
    act: (editor: Editor) => unknown,
    songs: string[],
    title?: string,
  ]
>([
  ["saved at once", {}, () => {}, listed],
  ["another step", {}, (editor) => editor.goToEditorStep(3), listed],
  ["taken over by hand", {}, () => userEvent.click(control(3723)), listed],
  ["a save that was refused", {}, refuseSave, listed],
  ["songs of its own", { tracks: [earlier] }, () => {}, ["Abend"]],
  ["songs from elsewhere meanwhile", {}, (editor) => editor.setEditorField("tracks", [earlier]), ["Abend"]],
  ["one more ticked", { tracks: [earlier] }, () => userEvent.click(control(3720, 3)), ["Abend", "Der Fluss"]],
  ["taken, and the title emptied again", {}, emptyTitle, listed, ""],
])("what a photo gave is stored once, and nothing else changes: %s", async (_, change, act, songs, title) => {
  const recognizer = playRecognizer();
  const { editor, state } = program.root;
  const cover = await preparePhoto(await pictureFile(40, 40));
  editor.openEditor({ ...createRecord(), artist: "Trio", shelf: "A", position: "1", cover, ...change });
  clearPage = drawWithRoot(program.root, <OpenCover />);
  await userEvent.click(control(3258));
  await userEvent.click(control(3699));
  await expect.poll(() => recognizer.requests.length).toBe(1);
  recognizer.reply({ kind: "result", text: "Trio Abendlicht\nKreise\n1. Regen\n2. Der Fluss", codes: [] });
  await expect.poll(() => control(3714)?.value).toBe("Kreise");
  await userEvent.fill(control(3714), "Weite Kreise");

  await act(editor);
  await expect.poll(() => state.get().busy).toBe(false);
  await editor.saveEditor();
  const [stored] = state.get().items;
  expect(state.get().noticeText).toBe("Gespeichert");
  expect([stored?.artist, stored?.title]).toEqual(["Trio", title ?? "Weite Kreise"]);
  expect(stored?.tracks.map(({ title }) => title)).toEqual(songs);
});

test.each<[name: string, act: () => Promise<unknown>, title: string]>([
  ["removed", () => userEvent.click(control(3696)), "Abend"],
  ["removed as the cover", () => userEvent.click(control(3257)), "Abend"],
  ["replaced", async () => userEvent.upload(control(3695), await pictureFile(50, 40, "new.png")), "Abend"],
  [
    "replaced as the cover",
    async () => userEvent.upload(control(3256), await pictureFile(50, 40, "new.png")),
    "Abend",
  ],
  [
    "joined by the other side",
    async () => userEvent.upload(control(3695, 1), await pictureFile(50, 40, "new.png")),
    "Kreise",
  ],
])("the text of a photo goes with it: %s", async (_, act, title) => {
  const recognizer = playRecognizer();
  const { editor, state } = program.root;
  const cover = await preparePhoto(await pictureFile(40, 40));
  const record = { ...createRecord(), artist: "Trio", shelf: "A", position: "1", cover };
  editor.openEditor(record);
  clearPage = drawWithRoot(program.root, <OpenCover />);
  await userEvent.click(control(3258));
  await userEvent.click(control(3699));
  await expect.poll(() => recognizer.requests.length).toBe(1);
  recognizer.reply({ kind: "result", text: "Trio Abendlicht\nKreise\n1. Regen\n2. Der Fluss", codes: [] });
  await expect.poll(() => control(3714)?.value).toBe("Kreise");

  const pictures = () => [editor.state.get().record?.cover, editor.state.get().record?.cover_back];
  const before = pictures();
  await act();
  await expect.poll(pictures).not.toEqual(before);
  // Whoever sees the wrong text gone enters the right title.
  if (!control(3714)) editor.setEditorField("title", "Abend");
  await editor.saveEditor();
  expect(state.get().items).toMatchObject([{ title, tracks: title === "Abend" ? [] : [{}, {}] }]);
});

/** Lets photos be prepared only when the test says so, and whether they can be. */
function holdPreparation() {
  const draw = createImageBitmap;
  const ready = Promise.withResolvers<boolean>();
  vi.stubGlobal("createImageBitmap", async (...given: Parameters<typeof draw>) => {
    if (!(await ready.promise)) throw new Error();
    return draw(...given);
  });
  return ready;
}

type SlowPhoto = ReturnType<typeof holdPreparation>;

const arrive = (photo: SlowPhoto) => photo.resolve(true);
const fail = (photo: SlowPhoto) => photo.resolve(false);
const giveUp = () => userEvent.click(control(4061));

const saveUntil = (end: (photo: SlowPhoto) => unknown) => async (editor: Editor, photo: SlowPhoto) => {
  const saving = editor.saveEditor();
  await end(photo);
  await saving;
  // Whoever is told that it didn't come saves again.
  await editor.saveEditor();
};

const saveElsewhereUntil = (end: (photo: SlowPhoto) => unknown) => (editor: Editor, photo: SlowPhoto) => {
  editor.goToEditorStep(3);
  return saveUntil(end)(editor, photo);
};

async function saveOnceArrived(editor: Editor, photo: SlowPhoto): Promise<void> {
  photo.resolve(true);
  await editor.pictures.allArrived();
  await editor.saveEditor();
}

test.each<
  [
    name: string,
    fileButton: number,
    act: (editor: Editor, photo: SlowPhoto) => Promise<unknown>,
    isReplaced: boolean,
  ]
>([
  ["it comes", 3695, saveUntil(arrive), true],
  ["it comes as the cover", 3256, saveUntil(arrive), true],
  ["it comes after another step", 3695, saveElsewhereUntil(arrive), true],
  ["it came just before", 3695, saveOnceArrived, true],
  ["it came as the cover just before", 3256, saveOnceArrived, true],
  ["it is given up", 3695, saveUntil(giveUp), false],
  ["it is given up as the cover", 3256, saveUntil(giveUp), false],
  ["it is given up after another step", 3695, saveElsewhereUntil(giveUp), false],
  ["it can't be read", 3695, saveUntil(fail), false],
  ["it can't be read after another step", 3695, saveElsewhereUntil(fail), false],
])("who saves while a photo is replaced stores one with its own text: %s", async (...given) => {
  const [, fileButton, act, isReplaced] = given;
  const recognizer = playRecognizer();
  const { editor, state } = program.root;
  const cover = await preparePhoto(await pictureFile(40, 40));
  editor.openEditor({ ...createRecord(), artist: "Trio", shelf: "A", position: "1", cover });
  clearPage = drawWithRoot(program.root, <OpenCover />);
  await userEvent.click(control(3258));
  await userEvent.click(control(3699));
  await expect.poll(() => recognizer.requests.length).toBe(1);
  recognizer.reply({ kind: "result", text: "Trio Abendlicht\nKreise\n1. Regen\n2. Der Fluss", codes: [] });
  await expect.poll(() => control(3714)?.value).toBe("Kreise");

  const photo = holdPreparation();
  await userEvent.upload(control(fileButton), await pictureFile(50, 40, "new.png"));
  await expect.element(control(3714)).not.toBeVisible();
  await act(editor, photo);
  const [stored] = state.get().items;
  expect([stored?.cover !== cover, stored?.title, stored?.tracks.length]).toEqual(
    isReplaced ? [true, "", 0] : [false, "Kreise", 2],
  );
});

function OpenCover() {
  const { record, step } = useStore(program.root.editor.state, (state) => state);
  return (
    <>
      <ComingPictureNotice />
      {record && step === 0 && <RecordCover record={record} />}
    </>
  );
}

async function emptyTitle(editor: Editor): Promise<void> {
  await userEvent.click(control(3723));
  editor.setEditorField("title", "");
}

async function refuseSave(editor: Editor): Promise<void> {
  editor.setEditorField("shelf", "");
  await editor.saveEditor();
  expect(program.root.state.get().items).toEqual([]);
  editor.setEditorField("shelf", "A");
}

test("what a film's own photo says is stored with the film", async () => {
  const recognizer = playRecognizer();
  const { editor, state } = program.root;
  clearPage = drawWithRoot(program.root, <RootDialogs />);
  flushSync(() => editor.openEditor({ ...changeKind(createRecord(), "VC"), title: "Filme" }));
  await userEvent.click(control(3228));
  await userEvent.click(control(3258, 1));
  await userEvent.upload(control(3695, 1), await pictureFile(40, 40, "back.png"));
  await userEvent.click(control(3699));
  await expect.poll(() => recognizer.requests.length).toBe(1);
  recognizer.reply({ kind: "result", text: "Mira Tal\nDer Fluss", codes: [] });
  await expect.poll(() => control(3714)?.value).toBe("Der Fluss");
  await userEvent.click(control(3237));
  await expect.poll(() => state.get().noticeText).toBe("Gespeichert");
  expect(state.get().items[0]?.tracks).toMatchObject([{ title: "Der Fluss", lead_actor: "Mira Tal" }]);
});
