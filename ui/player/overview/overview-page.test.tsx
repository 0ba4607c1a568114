/*
 * Runs the overview page in a real browser page against a music host that answers from the test's
 * own functions. Each test opens the page with one record on the shelf, waits until loading and
 * grouping have reached the document, and then presses fields by their numbers. The host keeps the
 * questions it was asked, so the first test can check the order of offsets and revisions as well
 * as what is drawn. The steps of that test build on each other and can't be reordered.
 */
import { flushSync } from "react-dom";
import { afterEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { createRecord } from "../../../records/record";
import type { MediaOverviewRow1500, MediaOverviewRows, MediaOverviewTracks } from "../../../shared/music";
import { waitUntil } from "../../../shared/testing/wait";
import { drawWithRoot } from "../../shell/root/testing/draw-with-root";
import { startTestRoot } from "../../shell/root/testing/start-root";
import { failure, installMusicHost, type TestMusicHost } from "../testing/music-host";
import { MediaOverviewPage } from "./overview-page";

let host: TestMusicHost;
let stop: () => void;
afterEach(() => stop());

/**
 * Leaves its clean-up in the shared stop, which afterEach calls; the drawing is cleared before the
 * root beneath it ends.
 */
async function openOverview(answers: Parameters<typeof installMusicHost>[0]) {
  const { root, stop: end } = await startTestRoot({ items: [cd] });
  host = installMusicHost(answers);
  const clear = drawWithRoot(root, <MediaOverviewPage />);
  stop = () => {
    clear();
    end();
  };
  return root;
}

/**
 * 1234 rows need three pages of at most 500: 500, 500 and 234.
 */
const rows = Array.from({ length: 1234 }, (_, number) => ({
  id: `row${number}`,
  artist: "Zoe",
  album: `Album ${number}`,
  albumIds: [],
  association: "album-tags",
  folderKind: "album-folder",
  relativeFolder: `${number}`,
  formats: ["mp3"],
  recordIds: [`t${number}`],
  recordCount: 1,
})) as unknown as MediaOverviewRow1500[];

/**
 * Artist and title equal those of row7, so both become one work and the count stays 1234, not
 * 1235.
 */
const cd = { ...createRecord(), id: "cd", artist: "Zoe", title: "Album 7", shelf: "A 7", position: "12" };
const titles = () => [...document.querySelectorAll(".work h3")].map((heading) => heading.textContent);
const field = (id: number) => document.querySelector(`[data-field-id1988="${id}"]`) as HTMLElement;
/**
 * Without flushSync the next line could read the document before React has drawn the change.
 */
const press = (id: number) => flushSync(() => field(id).click());
const status = () => document.querySelector(".overview-head [role=status]")?.textContent;

test("shelf and folders are joined from all pages of one overview, also when it has to begin again", async () => {
  let revision = 1;
  const root = await openOverview({
    overview({ limit = 0, offset = 0, revision: asked, rowId, unassignedQuery }) {
      const tracks: MediaOverviewTracks = { tracks: [], total: 0, revision };
      // Questions for single files get an empty list here, so they can't disturb the paging of the
      // albums.
      if (unassignedQuery !== undefined || rowId) return tracks;
      // The music changes while the overview is fetched for the first time.
      if (asked === 1) {
        revision = 2;
        throw failure("overview_expired");
      }
      const page = rows.slice(offset, offset + limit);
      return { rows: page, total: rows.length, unassignedTracks: 3, revision } as MediaOverviewRows;
    },
  });
  await waitUntil(() => status() === "1.234 Treffer");
  const asked = host.asked.map(({ fields }) => [fields.offset, fields.revision]);
  expect(asked).toEqual([
    [0, undefined],
    [500, 1],
    [0, undefined],
    [500, 2],
    [1000, 2],
  ]);
  expect(titles().slice(0, 3)).toEqual(["Album 0", "Album 1", "Album 2"]);

  // A task that changed nothing costs one question.
  window.dispatchEvent(new CustomEvent("kf-music1500-progress", { detail: { running: false } }));
  // The sixth answer has revision 2, which is already held, so loading stops after its first page.
  await waitUntil(() => host.asked.length === 6);

  press(3418);
  expect(titles()[0]).toBe("Album 50");
  await userEvent.fill(field(3426), "album 7");
  await waitUntil(() => titles()[0] === "Album 7");
  press(3422);
  expect(document.querySelector(".work-details")?.textContent).toContain("Regalfach: A 7 · Nummer: 12");
  press(3419);
  await waitUntil(() => host.asked.at(-1)?.fields.rowId === "row7");
  expect(host.asked.at(-1)?.fields).toEqual({ rowId: "row7", offset: 0, limit: 50, revision: 2 });
  press(3423);
  expect(root.state.get()).toMatchObject({ page: "collection", details: { id: "cd" } });
});

// The failed request shows the alert, while the shelf is still grouped with an empty list of
// folders.
test("without an answer of the music library the shelf is shown", async () => {
  await openOverview({});
  await waitUntil(() => field(3434));
  await waitUntil(() => titles()[0] === "Album 7");
});
