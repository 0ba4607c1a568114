import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { MusicLocation1500, MusicRecord1500, MusicRoot3000 } from "../../../shared/music";
import { waitFor } from "../../../shared/testing/wait";
import { ArtworkHint6800 } from "../management/artwork-hint";
import { createMusicPage } from "../page/create-page";
import { RecordMainArea3100 } from "../rows/record-main-area";
import { MusicPageContext } from "../screens/context";
import { failure, installMusicHost, type TestMusicHost } from "../testing/music-host";
import type { PlayerFacade1500 } from "../use-music-player";
import { TrackFiles3100 } from "./file-details";

let host: TestMusicHost;
let root: Root;

beforeEach(() => {
  host = installMusicHost({});
  const place = document.createElement("div");
  document.body.replaceChildren(place);
  root = createRoot(place);
});

afterEach(() => {
  root.unmount();
  document.body.replaceChildren();
  host.remove();
  vi.useRealTimers();
});

const button = (text: string) =>
  [...document.querySelectorAll("button")].find((button) => button.textContent === text);
const area = () => document.querySelector(".row-main") as HTMLElement;

function point(type: string, fields: PointerEventInit = {}): void {
  const event = { bubbles: true, cancelable: true, isPrimary: true, pointerId: 1, ...fields };
  area().dispatchEvent(new PointerEvent(type, event));
}

test("a long press, a right click and the menu key open the files, and end in no tap", () => {
  vi.useFakeTimers();
  const onHold = vi.fn();
  const onTap = vi.fn();
  flushSync(() =>
    root.render(
      <RecordMainArea3100 onHold={onHold} onTap={onTap}>
        Titel
      </RecordMainArea3100>,
    ),
  );
  const calls = () => [onHold.mock.calls.length, onTap.mock.calls.length];

  point("pointerdown");
  point("pointermove", { clientX: 12 });
  vi.advanceTimersByTime(600);
  point("pointerup");
  area().click();
  expect(calls()).toEqual([1, 0]);
  area().click();
  expect(calls()).toEqual([1, 1]);

  point("pointerdown");
  point("pointermove", { clientX: 13 });
  vi.advanceTimersByTime(600);
  expect(calls()).toEqual([1, 1]);

  point("contextmenu", { pointerType: "touch" });
  expect(calls()).toEqual([1, 1]);
  point("contextmenu", { pointerType: "mouse" });
  expect(calls()).toEqual([2, 1]);
  area().dispatchEvent(new KeyboardEvent("keydown", { key: "F10", shiftKey: true, bubbles: true }));
  expect(calls()).toEqual([3, 1]);

  // The dialog took the click that ends a long press; the key pressed after it is a tap.
  point("pointerdown");
  vi.advanceTimersByTime(600);
  area().dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true }));
  area().click();
  expect(calls()).toEqual([4, 2]);
});

test("a cover that can't be loaded goes, and a language is told by its name or its code", async () => {
  const show = (hint: string) =>
    flushSync(() =>
      root.render(
        <ArtworkHint6800
          artwork={{ url: "data:,", album: "Sommer", suggested: true }}
          hint={hint}
          lang="de"
        />,
      ),
    );
  show("fr");
  expect(document.body.textContent).toBe("Covervorschlag · SommerSprachhinweis · Französisch");
  document.querySelector("img")?.dispatchEvent(new Event("error"));
  await waitFor(() => expect(document.querySelector("img")).toBeNull());
  show("?");
  expect(document.body.textContent).toBe("Sprachhinweis · ?");
});

test("a synced file is moved only after the question, and a used permission is asked for anew", async () => {
  const file = (id: string, rootId: string, bitrate: number | null) =>
    ({ id, rootId, relativePath: `Pop/${id}.mp3`, bitrate, available: true }) as MusicLocation1500;
  const source = (id: string, kind: string, enabled = true) =>
    ({ id, kind, enabled, path: `/${id}`, profileId: id }) as MusicRoot3000;
  const record = {
    id: "r",
    title: "Lied",
    artist: "Band",
    locations: [file("a", "primary", 320_000), file("b", "fallback", null), file("c", "additional", 1)],
  } as MusicRecord1500;
  const inspection = { bitrate: 192_000, fileId: "c", tag: "t", canTrash: true };
  host.answers.trackFile3100 = ({ operation }) => {
    if (operation === "inspect") return inspection;
    throw failure("onedrive_file_busy");
  };
  const onChanged = vi.fn();
  const page = createMusicPage({
    player: {} as PlayerFacade1500,
    language: () => "de",
    collection: () => [],
  });
  const profiles = [
    source("primary", "local"),
    source("fallback", "local", false),
    source("additional", "onedrive"),
  ];
  flushSync(() =>
    root.render(
      <MusicPageContext value={page}>
        <TrackFiles3100 record={record} profiles={profiles} allowWrites onChanged={onChanged} />
      </MusicPageContext>,
    ),
  );
  await waitFor(() => expect(button("In den OneDrive-Papierkorb")).toBeDefined());
  expect([...document.querySelectorAll("li [role=status]")].map((line) => line.textContent)).toEqual([
    "Bitrate · 320 kbit/s",
    "Bitrate · Unbekannt",
    "Bitrate · 192 kbit/s",
  ]);
  expect(document.body.textContent).toContain("Datei derzeit nicht verfügbar");
  expect(host.asked).toHaveLength(1);

  const move = async () => {
    button("In den OneDrive-Papierkorb")?.click();
    await waitFor(() => expect(button("Abbrechen")).toBeDefined());
    document.querySelector<HTMLElement>("li .primary")?.click();
  };
  await move();
  await waitFor(() => expect(document.body.textContent).toContain("Die Bibliothek wird gerade bearbeitet"));
  expect([button("In den OneDrive-Papierkorb"), onChanged.mock.calls.length]).toEqual([undefined, 0]);

  host.answers.trackFile3100 = ({ operation }) => (operation === "inspect" ? inspection : { trashed: true });
  button("Erneut versuchen")?.click();
  await waitFor(() => expect(button("In den OneDrive-Papierkorb")).toBeDefined());
  await move();
  await waitFor(() => expect(onChanged).toHaveBeenCalledOnce());
  await waitFor(() => expect(document.querySelectorAll("li")).toHaveLength(2));
  expect(document.body.textContent).toContain("Datei im OneDrive-Papierkorb");
  expect(host.asked.at(-1)?.fields).toEqual({
    operation: "trash",
    id: "r",
    locationId: "c",
    fileId: "c",
    tag: "t",
    confirmed: true,
  });
});
