import { afterEach, expect, test } from "vitest";
import { createRecord, type MediaRecord } from "../../../records/record";
import type { DiscogsRelease } from "../../../records/release";
import { startTestRoot, type TestRoot } from "./testing/start-root";

const release: DiscogsRelease = {
  id: 4711,
  title: "Kreise am Kanal",
  year: 1974,
  formats: [
    { name: "Vinyl", qty: "2" },
    { name: "CD", qty: "1" },
  ],
  images: [{ type: "primary", uri: "https://i.discogs.com/a.jpg" }],
  tracklist: [{ title: "Regen", position: "A1" }],
};
const medium: MediaRecord = {
  ...createRecord(),
  id: "own",
  kind: "Schallplatte",
  title: "Kreise",
  shelf: "B",
  position: "7",
  cover: "data:image/png;base64,AAAA",
  cover_source: { provider: "Eigenes Foto", url: "" },
  tracks: [{ title: "Regen", position: "1", duration: "", counter: "0040" }],
};
const reference = { username: "Me", instanceId: 42 };

let program: TestRoot;
afterEach(() => program.stop());
async function start(...items: MediaRecord[]) {
  program = await startTestRoot({ items });
  const { root } = program;
  return {
    root,
    releases: root.releases,
    stored: (id: string) => root.state.get().items.find((item) => item.id === id),
  };
}

test("only what was chosen is taken over, and the place never changes", async () => {
  const { root, releases, stored } = await start(medium);
  releases.assignDiscogsRelease(release, medium);
  await releases.applyDiscogsComparison([]);
  const link = { discogs_id: 4711, discogs_match: "confirmed", discogs_manual: true };
  expect(stored("own")).toEqual({ ...medium, ...link, synced_at: expect.any(String) });

  releases.assignDiscogsRelease(release, stored("own"));
  await releases.applyDiscogsComparison(["title", "cover"]);
  expect(stored("own")).toMatchObject({
    title: "Kreise am Kanal",
    cover: "https://i.discogs.com/a.jpg",
    tracks: medium.tracks,
    shelf: "B",
  });
  // It told where the other picture came from.
  expect(stored("own")).not.toHaveProperty("cover_source");
  expect(root.state.get().noticeText).toContain("Discogs-Zuordnung gespeichert");
  root.openDetails(medium);
  expect(root.state.get().noticeText).toBe("");
});

test("a medium that changed meanwhile stays as it is now", async () => {
  const { root, releases, stored } = await start(medium);
  releases.assignDiscogsRelease(release, medium);
  await root.saveCollectionItems([{ ...medium, notes: "new" }]);
  await releases.applyDiscogsComparison(["title"]);
  expect(root.state.get().errorText).toContain("inzwischen geändert");
  expect(stored("own")).toEqual({ ...medium, notes: "new" });
  expect(releases.state.get().comparison).toBeDefined();
});

test("an item of the collection on Discogs becomes one medium, however often it is chosen", async () => {
  const { root, releases, stored } = await start(medium);
  releases.assignDiscogsRelease(release, undefined, reference);
  const { record, step } = root.editor.state.get();
  expect({ record, step }).toMatchObject({
    step: 1,
    record: {
      id: "discogs:me:42",
      kind: "CD",
      title: "Kreise am Kanal",
      source: "Discogs",
      shelf: "",
      position: "",
      verified: false,
    },
  });
  root.editor.setEditorField("artist", "Trio Abendlicht");
  root.editor.setEditorField("shelf", "C");
  root.editor.setEditorField("position", "1");
  await root.editor.saveEditor();
  expect(stored("discogs:me:42")).toMatchObject({ shelf: "C", discogs_id: 4711 });

  releases.assignDiscogsRelease(release, medium, reference);
  expect(releases.state.get().comparison?.album.id).toBe("discogs:me:42");
  expect(root.noEditRunning()).toBe(false);
  root.navigateTo("home");
  expect(releases.state.get().comparison).toBeUndefined();
});

test("a release of another kind is refused, and one for the editor changes only what is being edited", async () => {
  const cassette: MediaRecord = { ...medium, id: "cassette", kind: "MC" };
  const { root, releases, stored } = await start(medium, cassette);
  releases.assignDiscogsRelease(release, cassette);
  expect(root.state.get().errorText).toBe("Diese Ausgabe passt nicht zum Medium");
  releases.assignDiscogsRelease({ ...release, formats: [{ name: "Shellac" }] });
  expect(root.state.get().errorText).toBe("Diese Ausgabe passt nicht zum Medium");

  // What is wrong with a release says nothing of the next one, nor of the medium that is opened next.
  root.state.set({ panelBusy: true });
  expect(root.state.get().errorText).toBe("");
  root.state.set({ panelBusy: false });
  releases.assignDiscogsRelease(release, cassette);
  root.editor.openEditor(medium);
  expect(root.state.get().errorText).toBe("");
  releases.compareDraft(release);
  root.editor.setEditorField("notes", "typed meanwhile");
  await releases.applyDiscogsComparison(["title"]);
  expect(root.editor.state.get().record).toMatchObject({
    title: "Kreise am Kanal",
    notes: "typed meanwhile",
  });
  expect(stored("own")).toEqual(medium);

  releases.compareDraft(release);
  root.editor.closeEditor();
  expect(releases.state.get().comparison).toBeUndefined();
});
