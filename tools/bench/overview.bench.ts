/** Joining the shelf with the folders of the music library, as the page with both does it. */
import type { MediaOverviewRow1500 } from "../../shared/music";
import { filterWorks, groupWorks } from "../../ui/player/overview/works";
import { makeMedia } from "./media";
import { median } from "./median";
import type { Row } from "./run";

const COUNT = 10_000;

export async function* bench(): AsyncIterable<Row> {
  const media = makeMedia(COUNT);
  // Every second folder is of an album that also stands on the shelf.
  const rows = media.map(
    ({ artist, id, title }, number) =>
      ({
        id,
        artist,
        album: number % 2 ? `${title} ${number}` : title.toUpperCase(),
        albumIds: [],
        association: "album-tags",
        sourceRole: "primary",
        relativeFolder: `${artist}/${title}`,
        formats: ["mp3"],
        recordIds: Array.from({ length: 10 }, (_, track) => `${number}-${track}`),
      }) as unknown as MediaOverviewRow1500,
  );
  let works = groupWorks(media, []);
  const time = (work: () => void) => {
    const start = performance.now();
    work();
    return performance.now() - start;
  };
  const group = () => {
    works = groupWorks(
      media,
      rows.map((row) => ({ ...row })),
    );
  };
  const search = (text: string) => () => void filterWorks(works, text);
  yield { what: "10,000 media joined with 10,000 folders", milliseconds: time(group), goal: 300 };
  yield { what: "the same again", milliseconds: await median(5, () => time(group)), goal: 300 };
  yield { what: "the first search in them", milliseconds: time(search("love")), goal: 300 };
  yield { what: "a later one", milliseconds: await median(5, () => time(search("night blue"))), goal: 50 };
}
