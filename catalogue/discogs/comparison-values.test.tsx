import { expect, test } from "vitest";
import { drawWithRoot } from "../../ui/shell/root/testing/draw-with-root";
import { startTestRoot } from "../../ui/shell/root/testing/start-root";
import { DiscogsTrackListView } from "./comparison-values";

test("a film's own photo is not written out as text", async () => {
  const { root, stop } = await startTestRoot();
  const film = { position: "1", title: "Nachtfahrt", year: "1984", cover: "data:image/jpeg;base64,AAAA" };
  const clearPage = drawWithRoot(root, <DiscogsTrackListView value={[film]} tr={root.translateText} />);
  await expect.poll(() => document.body.textContent).toContain("Nachtfahrt");
  expect(document.body.textContent).toContain("Jahr: 1984");
  expect(document.body.textContent).not.toContain("base64");
  clearPage();
  stop();
});
