import { flushSync } from "react-dom";
import { afterEach, beforeEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { answerRequests } from "../../catalogue/testing/answer-requests";
import { RootDialogs } from "../shell/frame/dialogs";
import { drawWithRoot } from "../shell/root/testing/draw-with-root";
import { startTestRoot, type TestRoot } from "../shell/root/testing/start-root";
import "../shell/base/theme/theme.css";
import { changeKind, createRecord, type MediaRecord } from "../../records/record";
import { control } from "../shell/root/testing/control";

const disc: MediaRecord = {
  ...createRecord(),
  artist: "Trio",
  title: "Kreise",
  shelf: "B",
  position: "7",
  discogs_id: 123,
};
const cassette: MediaRecord = { ...changeKind(createRecord(), "VC"), title: "Filme" };
const data = "data:image/jpeg;base64,AAAA";

let program: TestRoot;
let clearPage: () => void;
/** Lets the picture come that was asked for first, or fail. */
let pictures: ((answer: object | Error) => void)[];
beforeEach(async () => {
  program = await startTestRoot({ items: [disc, cassette] });
  clearPage = drawWithRoot(program.root, <RootDialogs />);
  pictures = [];
  answerRequests(
    ({ op }) => {
      const film = { title: "Alien", thumbnail: { source: "https://upload.wikimedia.org/a.jpg" }, pageid: 1 };
      if (op !== "image") return { query: { pages: { 1: film } } };
      return new Promise((resolve, reject) => {
        pictures.push((answer) =>
          answer instanceof Error ? reject({ error: answer.message }) : resolve(answer),
        );
      });
    },
    () => ({
      id: 123,
      title: "Kreise",
      formats: [{ name: "CD" }],
      tracklist: [],
      images: [{ uri: "https://i.discogs.com/a.jpg" }],
    }),
  );
});
afterEach(() => {
  clearPage();
  program.stop();
});

const press = (number: number, place?: number) => userEvent.click(control(number, place));
const stored = (id: string) => program.root.state.get().items.find((item) => item.id === id);
const edited = () => program.root.editor.state.get().record;

async function chooseCover(record: MediaRecord): Promise<void> {
  flushSync(() => program.root.editor.openEditor(record));
  await press(3254);
  await press(3263);
  await press(3264);
  await expect.poll(() => pictures.length).toBe(1);
}

test("a chosen cover is stored, though one goes on and saves before it is there", async () => {
  await chooseCover(disc);
  await press(3156);
  await press(3157);
  expect(control(4060).textContent).toContain("wird noch geladen");
  expect([stored(disc.id)?.cover, program.root.state.get().noticeText]).toEqual(["", ""]);
  pictures[0]?.({ data });
  await expect.poll(() => program.root.state.get().noticeText).toBe("Gespeichert");
  expect(stored(disc.id)).toMatchObject({ cover: data, cover_source: { provider: "Discogs" } });
});

test("a film gets its cover, and the next one begins without", async () => {
  flushSync(() => program.root.editor.openEditor(cassette));
  await press(3228);
  await userEvent.keyboard("Alien");
  await press(3254, 1);
  await press(3263);
  await press(3264);
  await expect.poll(() => pictures.length).toBe(1);
  await press(3237);
  expect(stored(cassette.id)?.tracks).toEqual([]);
  pictures[0]?.({ data });
  await expect.poll(() => stored(cassette.id)?.tracks).toMatchObject([{ title: "Alien", cover: data }]);
  await expect.poll(() => control(3234).value).toBe("");
  await press(3238);
  expect([control(3234), edited()?.tracks.length]).toEqual([undefined, 1]);
});

test("a save says that the cover didn't come, and the next one does without", async () => {
  await chooseCover(disc);
  await press(3156);
  await press(3157);
  pictures[0]?.(new Error("Zeitüberschreitung bei der Coversuche."));
  await expect.poll(() => program.root.state.get().errorText).toContain("nicht angekommen");
  expect([edited()?.id, control(4060)]).toEqual([disc.id, undefined]);
  await press(3157);
  await expect.poll(() => program.root.state.get().noticeText).toBe("Gespeichert");
});

test("a cover that never comes is given up, at once for another one or while a save waits", async () => {
  await chooseCover(disc);
  await press(4061);
  await expect.poll(() => control(3264).disabled).toBe(false);
  expect([control(4061), edited()?.cover]).toEqual([undefined, ""]);
  await press(3264);
  await expect.poll(() => pictures.length).toBe(2);
  await press(3157);
  expect(program.root.state.get()).toMatchObject({ busy: true, noticeText: "" });
  await press(4061);
  await expect.poll(() => program.root.state.get().noticeText).toBe("Gespeichert");
  expect(stored(disc.id)?.cover).toBe("");
});

test("a cover that comes after the editor was closed changes nothing", async () => {
  await chooseCover(disc);
  await press(3155);
  // A cover that was chosen is a change.
  await press(3159);
  expect(edited()).toBeUndefined();
  flushSync(() => program.root.editor.openEditor(disc));
  pictures[0]?.({ data });
  await new Promise((resolve) => setTimeout(resolve));
  expect([edited()?.cover, program.root.editor.changed()]).toEqual(["", false]);
});
