import { afterEach, beforeEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { createRecord, type MediaRecord } from "../../records/record";
import { drawWithRoot } from "../../ui/shell/root/testing/draw-with-root";
import { startTestRoot, type TestRoot } from "../../ui/shell/root/testing/start-root";
import "../../ui/shell/base/theme/theme.css";
import { control } from "../../ui/shell/root/testing/control";
import { AlbumBooklet1210 } from "./album-booklet";
import { readGallery1210 } from "./gallery";

let program: TestRoot;
let clearPage = () => {};
beforeEach(async () => {
  program = await startTestRoot();
});
afterEach(() => {
  clearPage();
  program.stop();
});

/** A wide picture: it has the width of its frame, and room above and below. */
function page(colour: string): string {
  const canvas = document.createElement("canvas");
  [canvas.width, canvas.height] = [1600, 400];
  const context = canvas.getContext("2d") as CanvasRenderingContext2D;
  context.fillStyle = colour;
  context.fillRect(0, 0, 1600, 400);
  return canvas.toDataURL("image/png");
}
const inner = (image: unknown, more = {}) => ({ role: "inner", image, ...more });

const shown = () => control(3191)?.textContent;
const view = () => document.querySelector<HTMLElement>(".booklet-frame > img")?.style.transform;

async function open(images: unknown[]) {
  program.store.loadRelease.mockResolvedValue({ id: 7, formats: [], tracklist: [], kf_gallery: images });
  const album: MediaRecord = { ...createRecord(), title: "Kreise", discogs_id: 7 };
  clearPage = drawWithRoot(program.root, <AlbumBooklet1210 album={album} />);
  await expect.poll(() => control(3188)).toBeDefined();
  await userEvent.click(control(3188));
  await expect
    .poll(() => document.querySelector<HTMLImageElement>(".booklet-frame > img")?.complete)
    .toBe(true);
}

test("only inner pictures are taken from a release, each once", () => {
  const image = page("red");
  const source_url = "HTTPS://example.org/1";
  const kf_gallery = [
    inner(image, { title: " Page 1 ", source_url }),
    inner(image),
    { role: "cover", image: page("blue") },
    inner(`${image}===`),
    inner("https://example.org/a.png"),
    inner("data:image/svg+xml;base64,AAAA"),
    null,
    inner("data:image/webp;base64,AA==", { source_url: "javascript:alert(1)", title: 5 }),
  ];
  expect(readGallery1210({ kf_gallery })).toEqual([
    { image, title: "Page 1", source_url, source_key: "" },
    { image: "data:image/webp;base64,AA==", title: "", source_url: "", source_key: "" },
  ]);
  for (const release of [undefined, {}, { kf_gallery: {} }]) expect(readGallery1210(release)).toEqual([]);
});

test("the keyboard pages, zooms and leaves; the focus stays inside and then returns", async () => {
  await open([
    inner(page("red")),
    inner("data:image/png;base64,AAAA"),
    inner(page("blue"), { title: "Back" }),
  ]);
  expect(document.activeElement).toBe(control(3189));
  await userEvent.keyboard("{ArrowLeft}{ArrowRight}");
  expect(shown()).toBe("2 / 3");
  await expect.poll(() => control(3197)?.textContent).toBe("Das Bild konnte nicht geladen werden.");
  await userEvent.keyboard("{ArrowRight}{ArrowRight}");
  expect([shown(), control(3192).disabled, control(3197)]).toEqual(["3 / 3", true, undefined]);
  await userEvent.keyboard("{ArrowLeft}");
  await userEvent.click(control(3192));
  await expect.poll(() => document.activeElement?.role).toBe("dialog");
  await userEvent.keyboard("{ArrowLeft}");
  expect(shown()).toBe("2 / 3");
  await userEvent.keyboard("{ArrowRight}");

  await userEvent.keyboard("++++++++++");
  expect(view()).toContain("scale(5)");
  expect(control(3196).disabled).toBe(true);
  await userEvent.keyboard("-");
  expect(view()).toContain("scale(4.5)");
  await userEvent.keyboard("0");
  expect(view()).toBe("translate(0px, 0px) scale(1)");

  control(3193).focus();
  await userEvent.keyboard("+0");
  expect(view()).toContain("scale(1)");
  control(3189).focus();
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}");
  expect(document.activeElement).toBe(control(3196));
  await userEvent.keyboard("{Escape}");
  expect(document.querySelector("[role=dialog]")).toBeNull();
  await expect.poll(() => document.activeElement).toBe(control(3188));
});

test("a finger pages; on a larger picture it moves it, as far as there is more to see", async () => {
  await open([inner(page("red")), inner(page("blue"))]);
  const frame = document.querySelector(".booklet-frame") as HTMLElement;
  // Made-up pointers can't be captured.
  frame.setPointerCapture = () => {};
  const touch = (type: string, clientX: number, clientY: number, pointerId = 1) =>
    frame.dispatchEvent(
      new PointerEvent(type, { bubbles: true, clientX, clientY, pointerId, pointerType: "touch" }),
    );
  async function drag(x: number, y: number, end = "pointerup"): Promise<void> {
    touch("pointerdown", 500, 300);
    touch("pointermove", 500 + x, 300 + y);
    touch(end, 500 + x, 300 + y);
    await new Promise(requestAnimationFrame);
  }
  for (const [x, y] of [
    [-64, 0],
    [-65, 44],
  ] as const) {
    await drag(x, y);
  }
  await drag(-200, 0, "pointercancel");
  expect(shown()).toBe("1 / 2");
  await drag(-65, 40);
  expect(shown()).toBe("2 / 2");

  frame.dispatchEvent(new MouseEvent("dblclick", { bubbles: true }));
  await expect.poll(view).toContain("scale(2)");
  await drag(-100, 50);
  await expect.poll(view).toBe("translate(-100px, 0px) scale(2)");
  await drag(-5000, 0);
  await expect.poll(view).toBe(`translate(${-frame.clientWidth / 2}px, 0px) scale(2)`);
  expect(shown()).toBe("2 / 2");

  await userEvent.keyboard("0");
  touch("pointerdown", 400, 300, 1);
  touch("pointerdown", 500, 300, 2);
  touch("pointermove", 700, 300, 2);
  await expect.poll(view).toContain("scale(3)");
});

test("an answer for another medium changes nothing", async () => {
  const answers: ((images: unknown[]) => void)[] = [];
  program.store.loadRelease.mockImplementation(
    (id) =>
      new Promise((resolve) =>
        answers.push((kf_gallery) => resolve({ id, formats: [], tracklist: [], kf_gallery })),
      ),
  );
  const album = { ...createRecord(), discogs_id: 7 };
  const first = drawWithRoot(program.root, <AlbumBooklet1210 album={album} />);
  first();
  clearPage = drawWithRoot(program.root, <AlbumBooklet1210 album={{ ...album, discogs_id: 8 }} />);
  await expect.poll(() => answers.length).toBe(2);
  answers[0]?.([inner(page("red"))]);
  answers[1]?.([]);
  await new Promise((resolve) => setTimeout(resolve));
  expect(control(3188)).toBeUndefined();
});
