import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import type { MediaRecord } from "../../../records/record";
import { CollectionCounts1600 } from "./collection-counts";

const medium = (kind: string, ...tracks: object[]) =>
  ({ kind, title: "", format: "", tracks }) as MediaRecord;
const song = { title: "Regen" };

test("the counts know what is no medium of music and what is no track", () => {
  const view = createRoot(document.body);
  const collection = [
    medium("CD", song, { title: "Seite A", type_: "Heading" }, { title: " " }),
    medium("MC", { title: "Teil 1", type: "INDEX" }),
    medium("MC", song, song),
    medium("VC", song),
    medium("Buch"),
  ];
  const counts = (formats: string[] | null, loading = false) => {
    flushSync(() =>
      view.render(
        <CollectionCounts1600
          collection={collection}
          formats={formats}
          digital={1234}
          lang="de"
          loading={loading}
        />,
      ),
    );
    return [...document.querySelectorAll("dd")].map((value) => value.textContent);
  };
  expect(counts(null)).toEqual(["3", "3", "1", "1.234"]);
  expect(counts(["MC"], true)).toEqual(["2", "2", "1", "…"]);
  flushSync(() => view.unmount());
});
