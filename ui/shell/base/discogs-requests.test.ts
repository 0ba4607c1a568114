import { afterEach, expect, test } from "vitest";
import {
  DiscogsOnlineError,
  discogsStatus,
  downloadDiscogsCover,
  fetchDiscogsCollection,
  fetchDiscogsRelease,
  parseDiscogsRelease,
  searchDiscogs,
} from "./discogs-requests";

afterEach(() => {
  delete window.KFNative;
});

/** A host that gives the same answer to every request. */
function answer(detail: object): void {
  window.KFNative = {
    discogsRequest: (requestId) =>
      queueMicrotask(() =>
        window.dispatchEvent(new CustomEvent("kf-discogs-result", { detail: { requestId, ...detail } })),
      ),
  };
}
const result = (value: unknown) => answer({ success: true, result: value });
const local = (digit: string) => `app://klangfach/kf-cover/${digit.repeat(64)}`;

test.each([
  [" 123 ", 123],
  ["https://www.discogs.com/release/123", 123],
  ["https://discogs.com/de/release/123-Trio-Abendlicht-Kreise/#images", 123],
  ["https://api.discogs.com/releases/123/", 123],
  ["0123", undefined],
  ["2147483648", undefined],
  ["http://www.discogs.com/release/123", undefined],
  ["https://www.discogs.com/release/123?a=1", undefined],
  ["https://www.discogs.com:444/release/123", undefined],
  ["https://www.discogs.com/master/123", undefined],
  ["https://www.discogs.com.example/release/123", undefined],
])("%s names release %s", (typed, release) => {
  if (release) expect(parseDiscogsRelease(typed)).toBe(release);
  else expect(() => parseDiscogsRelease(typed)).toThrow(new DiscogsOnlineError("invalid_release"));
});

test("only covers that are where they should be are taken from the host", async () => {
  const good = "https://i.discogs.com/a.jpg";
  const covers = {
    [good]: local("a"),
    "http://i.discogs.com/b.jpg": local("b"),
    "https://i.discogs.com/c.jpg": `${local("c")}?d=1`,
    "https://i.discogs.com/d.jpg": "https://elsewhere.example/d.jpg",
  };
  result({ username: "me", tokenSaved: true, covers });
  expect(await discogsStatus()).toEqual({
    username: "me",
    tokenSaved: true,
    tokenActive: true,
    covers: { [good]: local("a") },
  });
  result({ url: "https://i.discogs.com/other.jpg", localUri: local("a") });
  await expect(downloadDiscogsCover(good)).rejects.toMatchObject({ code: "bad_response" });
});

test("answers of another shape have their names, and single strangers in a search are passed over", async () => {
  const pagination = { page: 1, pages: 3, items: 60 };
  const release = { id: 7, type: "release", title: "Kreise" };
  result({ pagination, results: [release, { id: 8, type: "master", title: "" }, null, { id: "9" }] });
  expect(await searchDiscogs("kreise")).toEqual({ ...pagination, results: [release] });
  result({ pagination: { page: 1, pages: 12_000, per_page: 25, items: 300_000 }, results: [release] });
  expect(await searchDiscogs("love")).toMatchObject({ pages: 10_000, results: [release] });
  result({ pagination, results: Array(101).fill(release) });
  await expect(searchDiscogs("kreise")).rejects.toMatchObject({ code: "bad_response" });
  result({ pagination: { page: 0, pages: 1 }, results: [] });
  await expect(searchDiscogs("kreise")).rejects.toMatchObject({ code: "bad_response" });
  result({ pagination, releases: [{ instance_id: 1, basic_information: release }, { instance_id: 2 }] });
  await expect(fetchDiscogsCollection()).rejects.toMatchObject({ code: "bad_response" });
  result({ id: 7, formats: [], tracklist: [] });
  await expect(fetchDiscogsRelease(7)).rejects.toMatchObject({ code: "invalid_release" });
  result({ id: 8, formats: [{ name: "CD" }], tracklist: [] });
  await expect(fetchDiscogsRelease(7)).rejects.toMatchObject({ code: "invalid_release" });
  answer({ success: false, retryAfterSeconds: -5 });
  await expect(searchDiscogs("kreise")).rejects.toMatchObject({ code: "network", retryAfterSeconds: 0 });
});
