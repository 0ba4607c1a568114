import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { openPicture } from "../../ui/shell/base/picture";
import { drawWithRoot } from "../../ui/shell/root/testing/draw-with-root";
import { startTestRoot, type TestRoot } from "../../ui/shell/root/testing/start-root";
import "../../ui/shell/base/theme/theme.css";
import { control } from "../../ui/shell/root/testing/control";
import { answerRequests, pictureFile } from "../testing/answer-requests";
import { CoverPanel1200, type CoverPanelProps } from "./cover-panel";
import { searchCovers } from "./search-covers";

let program: TestRoot;
let clearPage = () => {};
beforeEach(async () => {
  program = await startTestRoot();
});
afterEach(() => {
  clearPage();
  program.stop();
});

const found = () => [...document.querySelectorAll(".cover-results strong")].map((title) => title.textContent);
const fault = () => control(3277)?.textContent;

function draw(props: Partial<CoverPanelProps> = {}) {
  const onChange = vi.fn<CoverPanelProps["onChange"]>();
  const panel = (
    <CoverPanel1200
      value=""
      source={undefined}
      media="music"
      title="Kreise"
      artist="Trio"
      onChange={onChange}
      {...props}
    />
  );
  clearPage = drawWithRoot(program.root, panel);
  return onChange;
}

/** What MusicBrainz finds: a release that is called as it was searched for. */
const release = (query: string) => ({
  id: crypto.randomUUID(),
  title: /^release:\((.*)\) artist:\(\1\)$/.exec(query)?.[1],
  "artist-credit": [null, { name: "Trio" }],
});

test("the newest search counts, and what is chosen is kept with its origin", async () => {
  const waiting: (() => void)[] = [];
  const data = "data:image/jpeg;base64,AAAA";
  const asked = answerRequests(({ op, query }) => {
    if (op === "image") return { data };
    return new Promise((resolve) => waiting.push(() => resolve({ releases: [release(String(query))] })));
  });
  const onChange = draw();
  await userEvent.click(control(3254));
  expect(control(3260).value).toBe("Trio Kreise");
  await userEvent.selectOptions(control(3262), "MusicBrainz");
  await userEvent.click(control(3260));
  await userEvent.keyboard("{Enter} 1{Enter}");
  waiting[1]?.();
  await expect.poll(found).toEqual(["trio kreise 1"]);
  waiting[0]?.();
  await userEvent.click(control(3264));
  await expect
    .poll(() => onChange.mock.calls)
    .toEqual([
      [
        data,
        {
          provider: "Cover Art Archive / MusicBrainz",
          url: expect.stringContaining("/release/"),
          title: "trio kreise 1",
          release_id: expect.any(String),
          retrieved_at: expect.stringMatching(/^\d{4}-.*Z$/),
        },
      ],
    ]);
  expect(asked.cover()).toHaveLength(3);
  expect(control(3260)).toBeUndefined();
});

test("a medium's own release shows its pictures; what Discogs refuses is told in words", async () => {
  const uri = "https://i.discogs.com/a.jpg";
  const images = [{ uri }, { uri: "https://example.org/b.jpg" }, { uri }];
  const asked = answerRequests(
    () => ({}),
    ({ op }) => {
      if (op === "search") throw { code: "auth_required" };
      return { id: 123, title: "Kreise", formats: [{ name: "CD" }], tracklist: [], images };
    },
  );
  draw({ discogsId: 123 });
  await userEvent.click(control(3254));
  await userEvent.click(control(3263));
  await expect.poll(found).toEqual(["Kreise", "Kreise"]);
  await userEvent.type(control(3260), "!{Enter}");
  await expect.poll(fault).toContain("Token");
  expect(found()).toEqual([]);
  expect(asked.discogs()).toMatchObject([
    { op: "release", releaseId: 123 },
    { op: "search", query: "Trio Kreise!" },
  ]);
});

test("an own picture is made small, on white, and a wrong file changes nothing", async () => {
  const onChange = draw({ value: "https://i.discogs.com/a.jpg" });
  const input = control(3256);
  await userEvent.upload(input, new File(["GIF89a"], "a.gif", { type: "image/gif" }));
  await expect.poll(fault).toBe("Bitte ein JPG-, PNG- oder WebP-Bild wählen.");
  chooseInPage(input, new File([new Uint8Array(2 ** 24 + 1)], "camera.jpg", { type: "image/jpeg" }));
  await expect.poll(fault).toBe("Das Bild ist zu groß. Stelle die Kamera auf 12 Megapixel.");
  await userEvent.upload(input, new File(["text"], "a.png", { type: "image/png" }));
  await expect.poll(fault).toBe("Foto konnte nicht gelesen werden. Wähle ein Bild als JPEG, PNG oder WebP.");
  await userEvent.upload(input, await pictureFile(1200, 300));
  await expect.poll(() => onChange.mock.calls.length).toBe(1);
  const [address = "", source] = onChange.mock.calls[0] ?? [];
  const picture = await openPicture(address, 1_000_000);
  expect([picture.naturalWidth, picture.naturalHeight, address.slice(0, 15)]).toEqual([
    600,
    150,
    "data:image/jpeg",
  ]);
  expect(source).toMatchObject({ provider: "Eigenes Foto", url: "", title: "cover.png" });
  await userEvent.click(control(3257));
  expect(onChange.mock.calls[1]).toEqual([""]);
});

test("a failure is seen although it comes below all that was in view", async () => {
  document.body.style.paddingTop = "95vh";
  onTestFinished(() => document.body.removeAttribute("style"));
  draw({});
  chooseInPage(control(3256), new File(["GIF89a"], "a.gif", { type: "image/gif" }));
  await expect.poll(fault).not.toBe(undefined);
  await expect.element(control(3277)).toBeInViewport({ ratio: 0.9 });
});

test("a film's details are looked over before they are taken", async () => {
  const page = (pageid: number, title: string, more: object) => [pageid, { pageid, title, ...more }];
  const pages = Object.fromEntries([
    page(900, "Alien (Film, 1979)", { pageprops: { wikibase_item: "Q7" } }),
    page(17, "Aliens", {
      thumbnail: {
        source:
          "https://thumb.wikimedia.org/wikipedia/commons/thumb/a/ab/Aliens.jpg/500px-Aliens.jpg?utm_source=a",
        width: 400,
        height: 533,
      },
      pageimage: "Aliens.jpg",
    }),
    page(18, "Aliens (Kurzfilm)", {
      thumbnail: { source: "https://upload.wikimedia.org/wikipedia/de/a.jpg" },
    }),
    page(4500, "Elsewhere", { thumbnail: { source: "https://upload.wikimedia.org.example/a.jpg" } }),
  ]);
  const published = (time: string) => ({ mainsnak: { datavalue: { value: { time } } } });
  answerRequests(({ op }) => {
    if (op === "wikipedia") return { query: { pages } };
    const P577 = [published("+1980-01-01T00:00:00Z"), published("+1979-05-25T00:00:00Z"), published("soon")];
    return { film: { claims: { P577 } }, cast: { Q1: { labels: { en: { value: "Weaver" } } }, Q2: {} } };
  });
  const onPhotoFields = vi.fn();
  draw({ media: "video", title: "Alien", artist: "", onPhotoFields });
  await userEvent.click(control(3254));
  await userEvent.click(control(3263));
  await expect.poll(found).toEqual(["Aliens", "Aliens (Kurzfilm)", "Alien (Film, 1979)"]);
  expect(document.querySelectorAll('[data-field-id1988="3264"]')).toHaveLength(2);
  await userEvent.click(control(3265));
  await expect.poll(() => control(3269)?.value).toBe("Alien");
  expect([control(3271).value, control(3273).value, control(3273).list?.options.length]).toEqual([
    "1979",
    "",
    1,
  ]);
  await userEvent.fill(control(3273), "Weaver");
  await userEvent.click(control(3275));
  expect(onPhotoFields).toHaveBeenCalledExactlyOnceWith({
    title: "Alien",
    artist: "Weaver",
    year: "1979",
    ean: "",
    contents: [],
  });
});

test("a read barcode counts, a pause is waited for, and no answer's shape ends a search in a failure", async () => {
  const search = {
    text: "4006381333931",
    articleNumber: "4006381333931",
    release: undefined,
    language: "de",
  } as const;
  const pagination = { page: 1, pages: 1 };
  let isFirst = true;
  const asked = answerRequests(
    () => {
      if (!isFirst) return { releases: [{ id: "ABCDEF00-0000-4000-8000-000000000000" }, "none"], query: [] };
      isFirst = false;
      throw { error: "Bitte die nächste Coversuche etwas später starten." };
    },
    () => ({
      pagination,
      results: [{ id: 1, type: "release", title: "Kreise", thumb: "https://i.discogs.com/t.jpg" }],
    }),
  );
  expect(await searchCovers({ ...search, provider: "MusicBrainz" })).toEqual([]);
  expect(await searchCovers({ ...search, provider: "Wikipedia" })).toEqual([]);
  expect(await searchCovers({ ...search, provider: "Discogs" })).toMatchObject([{ title: "Kreise" }]);
  expect(asked.cover()[0]).toEqual({ op: "musicbrainz", query: "barcode:4006381333931" });
  expect(asked.discogs()).toEqual([{ op: "search", query: search.text, barcode: search.text, page: 1 }]);
});

test("names with signs are words to MusicBrainz, and an American number is also found as scanners read it", async () => {
  const searches: { query: string; barcode: string }[] = [];
  const asked = answerRequests(
    () => ({ releases: [] }),
    (fields) => {
      searches.push(fields as (typeof searches)[number]);
      const isFound = fields.barcode === "0724384960650";
      const results = isFound
        ? [{ id: 1, type: "release", title: "13", thumb: "https://i.discogs.com/t.jpg" }]
        : [];
      return { pagination: { page: 1, pages: 1 }, results };
    },
  );
  const search = { release: undefined, language: "de" } as const;
  const words = { text: "AC/DC Help! (NOT)", articleNumber: "" };
  await searchCovers({ ...search, ...words, provider: "MusicBrainz" });
  const escaped = "ac\\/dc help\\! \\(not\\)";
  expect(asked.cover()[0].query).toBe(`release:(${escaped}) artist:(${escaped})`);

  const code = "724384960650";
  const results = await searchCovers({ ...search, text: code, articleNumber: code, provider: "Discogs" });
  expect(results).toMatchObject([{ title: "13" }]);
  expect(searches.map(({ query, barcode }) => [query, barcode])).toEqual([
    [code, code],
    [`0${code}`, `0${code}`],
  ]);
});

/** For a file that would take long on its way from the test to the browser. */
function chooseInPage(input: HTMLInputElement, file: File): void {
  const chosen = new DataTransfer();
  chosen.items.add(file);
  input.files = chosen.files;
  input.dispatchEvent(new Event("change", { bubbles: true }));
}
