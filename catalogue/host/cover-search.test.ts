/*
 * Runs the cover requests against a faked fetcher and a faked clock, so neither the network nor
 * real time plays a part. Each test gives open() a function that answers every address, then
 * checks the addresses asked for, the result or the German message. The helper ask() moves the
 * clock past the pause first, while failure() leaves it alone, which is what makes the pace
 * testable.
 */
import sharp from "sharp";
import { expect, test } from "vitest";
import type { Fetcher } from "../../host/http/read-body";
import { createCoverRequest1200 } from "./cover-search";

const COVER = "https://coverartarchive.org/release/1/front-250";
const unreachable = "Die Coverquelle konnte nicht erreicht werden. Prüfe die Internetverbindung.";
const tooSoon = "Bitte die nächste Coversuche etwas später starten.";
const tooMany = { error: "Your requests are exceeding the allowable rate limit." };

/**
 * The background is red with an alpha of zero, so a picture whose transparency is merely dropped
 * would come out red, not white.
 */
const picture = (width: number, height: number, format: "png" | "webp" = "png") =>
  sharp({ create: { width, height, channels: 4, background: "#ff000000" } })
    .toFormat(format)
    .toBuffer();

/** Searches with a clock that each request moves on by more than the pause. */
function open(answer: (address: string) => Response | Promise<Response>) {
  const asked: string[] = [];
  // Starts far enough from zero that a first search passes the pace check even through failure(),
  // which doesn't move the clock.
  const clock = { time: 10_000 };
  const fetcher: Fetcher = async (address) => {
    asked.push(address);
    return answer(address);
  };
  const request = createCoverRequest1200({ fetcher, now: () => clock.time });
  return {
    asked,
    clock,
    ask(fields: object) {
      // Just the length of the pause, so consecutive calls are never refused for coming too soon.
      clock.time += 1100;
      return request(fields);
    },
    // Gives the message as a value. A request that succeeds by mistake yields "[object Object]",
    // so the comparison fails clearly.
    failure: (fields: object) => request(fields).then(String, ({ message }) => message),
  };
}

test("each catalogue is asked in its own way, and its answer passed on", async () => {
  const { asked, ask } = open(() => Response.json({ found: true }));
  const requests = [
    { op: "musicbrainz", query: " Ωδή & Söhne " },
    { op: "wikipedia", query: "Alien", language: "el" },
    { op: "wikipedia", query: "Alien", language: "it" },
    { op: "openlibrary", query: "3-16-148410-x" },
  ];
  // One after another, because the order of the addresses is compared below.
  for (const request of requests) expect(await ask(request)).toEqual({ found: true });
  const film =
    "action=query&format=json&generator=search&gsrnamespace=0&gsrlimit=12&prop=pageimages%7Cpageprops" +
    "&ppprop=wikibase_item&piprop=thumbnail&pithumbsize=400&gsrsearch=Alien%20film";
  // The query is trimmed and encoded, "it" falls back to the German Wikipedia, and the ISBN loses
  // its hyphens and gets a capital X.
  expect(asked).toEqual([
    "https://musicbrainz.org/ws/2/release/?fmt=json&limit=12&query=%CE%A9%CE%B4%CE%AE%20%26%20S%C3%B6hne",
    `https://el.wikipedia.org/w/api.php?${film}`,
    `https://de.wikipedia.org/w/api.php?${film}`,
    "https://openlibrary.org/api/books?format=json&jscmd=data&bibkeys=ISBN:316148410X",
  ]);
});

test("a film comes with the names of its cast, each asked for once", async () => {
  const member = (id: string, rank = "normal") => ({ rank, mainsnak: { datavalue: { value: { id } } } });
  const actors = Array.from({ length: 30 }, (_, index) => `Q${index + 1}`);
  // Four kinds of entry must vanish: a deprecated one, null, an id of the wrong form, and the
  // second Q1. Q1 to Q30 remain, of which the first 25 are asked for.
  const P161 = [
    member("Q99", "deprecated"),
    null,
    member("nobody"),
    ...[...actors, "Q1"].map((id) => member(id)),
  ];
  const film = { claims: { P161 } };
  // Only the first request asks for claims, which is how the film's answer is told from that for
  // the cast.
  const { asked, ask } = open((address) =>
    Response.json({ entities: address.includes("claims") ? { Q7: film } : { Q1: {} } }),
  );
  expect(await ask({ op: "film", entityId: "Q7", language: "fr" })).toEqual({ film, cast: { Q1: {} } });
  expect(new URL(asked[1] ?? "").searchParams.get("ids")).toBe(actors.slice(0, 25).join("|"));
  expect(asked[0]).toContain("languages=fr%7Cen");
  await expect(ask({ op: "film", entityId: "Q0" })).rejects.toThrow("Ungültiger Katalogtreffer.");
  // An answer without entities gives no film and an empty cast, without a second request. toEqual
  // ignores the film property that is undefined.
  expect(await open(() => Response.json([])).ask({ op: "film", entityId: "Q7" })).toEqual({ cast: {} });
});

test("a cover becomes a small JPEG on white, whatever its size was", async () => {
  // Width and height before, then after: the longer side becomes 400 whether the picture must
  // shrink or grow.
  const sizes = [
    [1000, 250, 400, 100],
    [100, 100, 400, 400],
  ] as const;
  for (const [width, height, ...expected] of sizes) {
    const bytes = await picture(width, height, "webp");
    const { data } = (await open(() => new Response(bytes)).ask({ op: "image", url: COVER })) as {
      data: string;
    };
    const [, base64 = ""] = data.split("data:image/jpeg;base64,");
    const jpeg = sharp(Buffer.from(base64, "base64"));
    expect(Object.values(await jpeg.metadata().then(({ width, height }) => ({ width, height })))).toEqual(
      expected,
    );
    // The first pixel, as red, green and blue.
    expect([...(await jpeg.raw().toBuffer()).subarray(0, 3)]).toEqual([255, 255, 255]);
  }
});

test("whoever sends a picture on leads to places for covers only, and not for ever", async () => {
  const png = await picture(10, 10);
  const sendOn = (places: string[]) => {
    const service = open(() => {
      // The first request finds one address in asked and so gets the first place; once the places
      // run out, the picture is served.
      const Location = places[service.asked.length - 1];
      return Location ? new Response(null, { status: 307, headers: { Location } }) : new Response(png);
    });
    return service;
  };
  // Five redirects, the most that are followed. The last two are relative and resolve against the
  // host before them.
  const stores = [
    "https://archive.org/download/1",
    "https://ia801.us.archive.org/1",
    "https://dn72.ca.archive.org/1",
    "/2",
    "/3",
  ];
  const followed = sendOn(stores);
  expect(await followed.ask({ op: "image", url: COVER })).toHaveProperty("data");
  expect(followed.asked.at(-1)).toBe("https://dn72.ca.archive.org/3");
  expect(await sendOn([...stores, "/4"]).failure({ op: "image", url: COVER })).toBe(unreachable);

  // Wrong in the scheme, the port, a user name, or a host that merely begins like a permitted one
  // or is a bare number.
  const elsewhere = [
    "http://archive.org/1",
    "https://archive.org:8443/1",
    "https://me@archive.org/1",
    "https://archive.org.example/1",
    "https://ia801.us.archive.org.example/1",
    "https://127.0.0.1/1",
    "file:///etc/passwd",
  ];
  for (const url of elsewhere) {
    const service = sendOn([url]);
    expect(await service.failure({ op: "image", url: COVER }), url).toBe("Ungültige Coveradresse.");
    expect(await service.failure({ op: "image", url }), url).toBe("Ungültige Coveradresse.");
    // The first call asked for the cover only and never for the place it led to; the second asked
    // for nothing at all.
    expect(service.asked).toEqual([COVER]);
  }
});

test("a broken, huge or missing answer is told in plain words", async () => {
  const gigapixels = Buffer.from(await picture(10, 10));
  // Bytes 16 and 20 of a PNG hold its width and height. The file stays tiny but claims 60,000 ×
  // 60,000 pixels, so it must be refused by its header.
  gigapixels.writeUInt32BE(60_000, 16);
  gigapixels.writeUInt32BE(60_000, 20);
  // Never closes, so the test only ends if reading stops at a limit.
  const endless = () =>
    new Response(new ReadableStream({ pull: (body) => body.enqueue(new Uint8Array(1024 * 1024)) }));
  const cases: [string, string, () => Response | Promise<Response>][] = [
    ["image", "Das Bild ist zu groß.", () => new Response(gigapixels)],
    ["image", "Ungültiges Cover", () => new Response("<html>")],
    ["image", "Ungültiges Cover", async () => new Response((await picture(500, 500)).subarray(0, 40))],
    ["image", "Die Antwort ist zu groß.", endless],
    ["image", "Für diese Ausgabe ist kein Cover vorhanden.", () => new Response("", { status: 404 })],
    ["musicbrainz", "Die Antwort ist zu groß.", endless],
    ["musicbrainz", "Unerwartete Weiterleitung.", () => Response.redirect("https://musicbrainz.org/2", 302)],
    ["musicbrainz", tooSoon, () => new Response("", { status: 429 })],
    ["musicbrainz", tooSoon, () => Response.json(tooMany, { status: 503, headers: { "Retry-After": "1" } })],
    ["image", tooSoon, () => new Response("<html>", { status: 503 })],
    ["musicbrainz", unreachable, () => new Response("", { status: 500 })],
    ["musicbrainz", unreachable, () => new Response('{"releases": [')],
    ["musicbrainz", unreachable, () => Promise.reject(new TypeError("fetch failed"))],
  ];
  for (const [op, message, answer] of cases) {
    // Address and query are both passed, as each operation takes the field it needs and ignores
    // the other.
    expect(await open(answer).failure({ op, url: COVER, query: "Alien" }), message).toBe(message);
  }
});

test("searches keep their pace, and three at once are enough", async () => {
  // Holds each answer back, so that the requests keep running until the test lets them go.
  const waiting: (() => void)[] = [];
  const { ask, failure, clock } = open(
    () => new Promise((resolve) => waiting.push(() => resolve(Response.json({})))),
  );
  const query = { op: "musicbrainz", query: "Alien" };
  const first = ask(query);
  // One millisecond short of the pause: the first search began at 11,100, and it is now 12,199.
  clock.time += 1099;
  expect(await failure(query)).toBe(tooSoon);
  // These texts are refused before the pace is looked at, otherwise the message would be the one
  // about waiting.
  for (const blank of ["   ", "a".repeat(501), undefined]) {
    expect(await failure({ ...query, query: blank })).toBe("Bitte einen Suchtext eingeben.");
  }
  const others = [ask(query), ask(query)];
  // Three searches are open now, so the fourth is turned away before its pace is checked.
  expect(await failure(query)).toBe("Bitte die laufende Coversuche abwarten.");
  for (const answer of waiting) answer();
  await Promise.all([first, ...others]);
  await expect(ask({ op: "openlibrary", query: "12345" })).rejects.toThrow("ISBN");
});
