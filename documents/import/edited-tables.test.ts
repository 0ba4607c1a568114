/** What somebody does in the program's own tables comes in, and nothing else. */
import { expect, test } from "vitest";
import type { MediaRecord, MediaTrack } from "../../records/record";
import { medium } from "../../records/testing/media";
import { translateChain } from "../../texts/translate";
import { sheetName } from "../sheets/workbook-sheet";
import { type Edit, editCsv, editWorkbook, type Line, takeOver } from "../testing/edited-tables";
import { type ImportDecision, planImport } from "./decide/plan";
import { readImportFile, tableImportSource } from "./read-file";
import { defaultColumnMapping } from "./understand/fields";

const song = (position: string, title: string, more: Partial<MediaTrack> = {}): MediaTrack => ({
  title,
  position,
  duration: "3:07",
  ...more,
});

const items: readonly MediaRecord[] = [
  medium("a", {
    title: "Kreise",
    notes: "Alt",
    position: "1",
    identifiers: [{ type: "Barcode", value: "0731452" }],
    tracks: [song("1", "Intro"), song("2", "Intro", { duration: "1:02:03" }), song("3", "Ende", { id: "e" })],
  }),
  medium("b", { title: "Linien", position: "2" }),
];

const songsOf = ({ tracks }: Pick<MediaRecord, "tracks">) =>
  tracks.map(({ position, title, duration }) => `${position} ${title} ${duration}`);

const at = (lines: Line[], index: number): Line => lines[index] ?? {};

test.each<{ name: string; change: Edit; songs: string[] }>([
  {
    name: "other numbers and another title at once",
    change(lines) {
      for (const [index, line] of lines.entries()) line.Liednummer = `A${index + 1}`;
      at(lines, 1).Liedtitel = "Mitte";
    },
    songs: ["A1 Intro 3:07", "A2 Mitte 1:02:03", "A3 Ende 3:07"],
  },
  {
    name: "numbers that change places",
    change: (lines) => ([at(lines, 0).Liednummer, at(lines, 1).Liednummer] = ["2", "1"]),
    songs: ["2 Intro 3:07", "1 Intro 1:02:03", "3 Ende 3:07"],
  },
  {
    name: "a copied line with another title",
    change: (lines) => lines.splice(0, 0, { ...at(lines, 2), Liednummer: "4", Liedtitel: "Dazu" }),
    songs: ["1 Intro 3:07", "2 Intro 1:02:03", "3 Ende 3:07", "4 Dazu 3:07"],
  },
  {
    name: "a new line, with the others counted on",
    change(lines) {
      for (const [index, line] of lines.entries()) line.Liednummer = `${index + 2}`;
      lines.unshift({ Kennung: "a", Liednummer: "1", Liedtitel: "Auftakt" });
    },
    songs: ["2 Intro 3:07", "3 Intro 1:02:03", "4 Ende 3:07", "1 Auftakt "],
  },
])("songs of a table that somebody edited: $name", async ({ change, songs }) => {
  const sources = [
    await editCsv(items, true, (lines) => {
      const others = lines.splice(3);
      change(lines);
      lines.push(...others);
    }),
    await editWorkbook(items, { Titel: change }),
  ];
  for (const source of sources) {
    const [album, ...others] = takeOver(items, source);
    expect(album && songsOf(album)).toEqual(songs);
    expect(album?.tracks.filter(({ id }) => id)).toHaveLength(1);
    expect(others).toEqual(items.slice(1));
  }
});

test("a copied song doesn't take the place of one that is called the same and whose line is gone", async () => {
  const twins = [
    medium("a", { title: "Kreise", tracks: [song("1", "Intro"), song("2", "Mitte"), song("3", "Intro")] }),
  ];
  const change: Edit = (lines) =>
    lines.splice(0, 3, at(lines, 1), at(lines, 2), { ...at(lines, 2), Liedtitel: "Noch" });
  for (const source of [await editCsv(twins, true, change), await editWorkbook(twins, { Titel: change })]) {
    const [album] = takeOver(twins, source);
    expect(album && songsOf(album)).toEqual(["1 Intro 3:07", "2 Mitte 3:07", "3 Intro 3:07", "3 Noch 3:07"]);
  }
});

test("a line that may be a new song as well as one whose line is gone is asked about, and changes nothing", async () => {
  const bare = [medium("a", { title: "Kreise", tracks: [song("1", "Intro"), song("2", "Mitte")] })];
  const source = await editWorkbook(bare, {
    Titel: (lines) =>
      lines.splice(0, 2, at(lines, 1), { ...at(lines, 0), Liednummer: "3", Liedtitel: "Neu" }),
  });
  const [row] = planImport(bare, source).rows;
  expect(row).toMatchObject({ resolved: false, issues: ["Liedzuordnung ist mehrdeutig"] });
  expect(planImport(bare, source, new Map([["Tonträger:2", { action: "update" }]])).unresolved).toBe(1);
});

test("who copies a medium's lines and gives them another place has one more of it", async () => {
  const copy: Edit = (lines) => {
    const own = lines.filter(({ Kennung }) => Kennung === "a");
    lines.push(...own.map((line) => ({ ...line, "Medien-Nr.": "9", Nummer: "9" })));
  };
  const sources = [
    await editCsv(items, false, copy),
    await editCsv(items, true, copy),
    await editWorkbook(items, { Tonträger: copy }),
  ];
  for (const [index, source] of sources.entries()) {
    const after = takeOver(items, source);
    expect(after.slice(0, 2)).toEqual(items);
    expect(after.slice(2)).toMatchObject([{ title: "Kreise", position: "9", notes: "Alt" }]);
    expect(after[2]?.tracks).toEqual(index === 0 ? [] : items[0]?.tracks);
  }
});

test.each(["push", "unshift"] as const)(
  "songs of an album that somebody made of another one's lines stay with it (%s)",
  async (insert) => {
    const copy =
      (cells: Line): Edit =>
      (lines) => {
        const own = lines.filter(({ Kennung }) => Kennung === "a");
        const titled = own.map((line, index) => ({ ...line, Liedtitel: `Neu ${index}`, ...cells }));
        lines[insert](...titled);
      };
    const source = await editWorkbook(items, {
      Tonträger: copy({ "Medien-Nr.": "9", Nummer: "9", Albumtitel: "Bögen" }),
      Titel: copy({ "Medien-Nr.": "9", Nummer: "9" }),
    });
    const after = takeOver(items, source);
    expect(after.slice(0, 2)).toEqual(items);
    expect(after.slice(2)).toMatchObject([{ title: "Bögen", position: "9" }]);
    expect(after[2]?.tracks.map(({ title }) => title)).toEqual(["Neu 0", "Neu 1", "Neu 2"]);
  },
);

test.each(["push", "unshift"] as const)(
  "a medium that somebody made of another one's lines doesn't take its place (%s)",
  async (insert) => {
    const copy: Edit = (lines) => {
      const own = lines.filter(({ Kennung }) => Kennung === "a");
      lines[insert](
        ...own.map((line, index) => ({ ...line, Albumtitel: "Bögen", Liedtitel: `Neu ${index}` })),
      );
    };
    const sources = [
      await editCsv(items, false, copy),
      await editWorkbook(items, { Tonträger: copy }),
      await editCsv(items, true, copy),
    ];
    for (const source of sources) {
      const open = planImport(items, source).rows.filter(({ status }) => status !== "unchanged");
      expect(open).toMatchObject([{ status: "invalid", candidate: { album: { title: "Bögen" } } }]);
      expect(open[0]?.issues).toEqual([expect.stringContaining("bereits belegt")]);
      const decision: ImportDecision = { action: "add", album: { position: "9" } };
      const decisions = new Map(open.map(({ candidate }) => [candidate.key, decision]));
      const after = planImport(items, source, decisions).items;
      expect(after.slice(0, 2)).toEqual(items);
      expect(after.slice(2)).toMatchObject([{ title: "Bögen", position: "9" }]);
      if (source !== sources[2]) continue;
      expect(after[2]?.tracks.map(({ title }) => title)).toEqual(["Neu 0", "Neu 1", "Neu 2"]);
    }
  },
);

test("a song that belongs to no medium is named, and all else comes in", async () => {
  const source = await editWorkbook(items, {
    Tonträger: (lines) => (at(lines, 1).Albumtitel = "Kurven"),
    Titel: (lines) =>
      lines.push({ Kennung: "c", Liedtitel: "Verirrt" }, { Nummer: "01", "Fach-Nr.": "01", Liedtitel: "Da" }),
  });
  expect(source.warnings).toEqual(["Lieder ohne ihr Medium werden nicht übernommen: „Verirrt“"]);
  const [album, other] = takeOver(items, source);
  expect(album?.tracks.at(-1)?.title).toBe("Da");
  expect(other?.title).toBe("Kurven");
});

test("cells that somebody emptied are named, and change nothing", async () => {
  const album = (lines: Line[]) => {
    at(lines, 0).Notizen = "";
  };
  const track = (lines: Line[]) => {
    at(lines, 1).Laufzeit = "";
  };
  const sources = [
    await editCsv(items, true, (lines) => {
      album(lines);
      track(lines);
    }),
    await editWorkbook(items, { Tonträger: album, Titel: track }),
  ];
  for (const source of sources) {
    const [row, other] = planImport(items, source).rows;
    expect(row?.issues.toSorted()).toEqual([
      "Leer in der Datei, bleibt erhalten: duration",
      "Leer in der Datei, bleibt erhalten: notes",
    ]);
    expect(other?.status).toBe("unchanged");
    expect(takeOver(items, source)).toEqual(items);
  }
});

const film = song("1", "Der Film", { video_kind: "film", lead_actor: "Cora", duration: "1:30:00" });
const clip = song("2", "Clip", { counter: "0047" });
const details: readonly MediaRecord[] = [
  medium("c", {
    kind: "VC",
    title: "Abende",
    position: "3",
    video: { tape_type: "E-180" },
    tracks: [film, clip],
  }),
  medium("d", {
    kind: "Buch",
    title: "Das Haus",
    series: "Häuser",
    position: "4",
    book: { author: "Dora", isbn: "3-16" },
  }),
];

test.each(["de", "el"])(
  "what only the sheets for books and cassettes show comes in from there (%s)",
  async (lang) => {
    const title = (german: string) => translateChain(lang, german);
    const source = await editWorkbook(
      details,
      {
        [sheetName(title("Bücher / Comics"))]([book = {}]) {
          Object.assign(book, {
            [title("Verlag")]: "Haus & Hof",
            [title("Titel")]: "Das alte Haus",
            ISBN: "",
          });
          book[title("Bandart")] = title("Sonderband");
        },
        [sheetName(title("Videokassetten"))](lines) {
          at(lines, 0)[title("Hauptdarsteller")] = "Cora X.";
          at(lines, 1)[title("Bandtyp / Laufzeit")] = "E-240";
          lines.push({ ...at(lines, 1), [title("Position")]: "3", [title("Inhaltstitel")]: "Noch ein Clip" });
        },
      },
      lang,
    );
    const [cassette, book] = details;
    const told = planImport(details, source).rows.find(({ targetId }) => targetId === "d");
    expect(told?.issues).toContain("Leer in der Datei, bleibt erhalten: ISBN");
    expect(takeOver(details, source)).toEqual([
      {
        ...cassette,
        version: 1,
        video: { tape_type: "E-240" },
        tracks: [
          { ...film, lead_actor: "Cora X." },
          clip,
          { ...clip, position: "3", title: "Noch ein Clip" },
        ],
      },
      {
        ...book,
        version: 1,
        title: "Das alte Haus",
        book: { author: "Dora", isbn: "3-16", publisher: "Haus & Hof", volume_type: "special" },
      },
    ]);
  },
);

test("cells that somebody emptied among the contents of a cassette are named, and another kind of them comes in", async () => {
  const empty = await editWorkbook(details, {
    Videokassetten(lines) {
      Object.assign(at(lines, 0), { Inhaltsart: "", Hauptdarsteller: "", Dauer: "" });
      Object.assign(at(lines, 1), { Inhaltstitel: "", Anfangszählerstand: "" });
    },
  });
  const columns = ["Hauptdarsteller", "Inhaltsart", "counter", "duration", "trackTitle"];
  const [cassette] = planImport(details, empty).rows;
  expect(cassette?.issues.toSorted()).toEqual(
    columns.map((column) => `Leer in der Datei, bleibt erhalten: ${column}`),
  );
  expect(takeOver(details, empty)).toEqual(details);
  const other = await editWorkbook(details, {
    Videokassetten: (lines) => (at(lines, 0).Inhaltsart = "Musikvideo"),
  });
  expect(takeOver(details, other)[0]?.tracks).toEqual([{ ...film, video_kind: "clip" }, clip]);
});

test("what isn't understood among the contents of a cassette is named as such, and adds none", async () => {
  const edits: [change: Edit, ...columns: string[]][] = [
    [(lines) => (at(lines, 0).Inhaltsart = "Quatsch"), "Inhaltsart"],
    [
      (lines) => lines.push({ ...at(lines, 1), Position: "3", Inhaltstitel: "", Anfangszählerstand: "" }),
      ...["Inhaltsart", "trackPosition", "duration"],
    ],
  ];
  for (const [change, ...columns] of edits) {
    const source = await editWorkbook(details, { Videokassetten: change });
    expect(planImport(details, source).rows.flatMap(({ issues }) => issues)).toEqual(
      columns.map((column) => `Vorhandene Angaben weichen ab: ${column}`),
    );
    expect(takeOver(details, source)).toEqual(details);
  }
});

test.each<{ name: string; sheet: string; change: Edit; says: string }>([
  {
    name: "an emptied place",
    sheet: "Tonträger",
    change: (lines) => (at(lines, 1)["Fach-Nr."] = ""),
    says: "Leer in der Datei, bleibt erhalten: shelf",
  },
  {
    name: "an emptied kind",
    sheet: "Tonträger",
    change: (lines) => (at(lines, 1).Medium = ""),
    says: "Leer in der Datei, bleibt erhalten: kind",
  },
  {
    name: "a place beside a song",
    sheet: "Titel",
    change: (lines) => (at(lines, 1).Nummer = "17"),
    says: "Vorhandener Standort bleibt erhalten",
  },
  {
    name: "the id of a song",
    sheet: "Titel",
    change: (lines) => (at(lines, 2).Liedkennung = "x"),
    says: "Vorhandene Liedkennung bleibt erhalten",
  },
  {
    name: "the length of an album in the column for songs",
    sheet: "",
    change: (lines) => (at(lines, 3).Laufzeit = "45:00"),
    says: "Vorhandene Angaben weichen ab: duration",
  },
])("what nothing takes in is named: $name", async ({ sheet, change, says }) => {
  const source = sheet ? await editWorkbook(items, { [sheet]: change }) : await editCsv(items, true, change);
  expect(planImport(items, source).rows.flatMap(({ issues }) => issues)).toEqual([says]);
  expect(takeOver(items, source)).toEqual(items);
});

test("columns that somebody has added or filled in vain are named once", async () => {
  const number: Edit = (lines) => (at(lines, 0)["Nummer im Album"] = "7");
  const text = (name: string) => `Nicht übernommene Spalten: ${name}`;
  expect((await editCsv(items, true, number)).warnings).toEqual([text("„Nummer im Album“")]);
  const add = (lines: Line[]) => {
    at(lines, 0)["Verliehen an"] = "Tom";
  };
  const wider = await editWorkbook(details, { Tonträger: add, Titel: add, Videokassetten: add }, "de", [
    "Verliehen an",
  ]);
  expect(wider.warnings).toEqual([text("„Verliehen an“")]);
  expect(takeOver(details, wider)).toEqual(details);
});

test("a sheet for books or cassettes that has lost its ids is named, and gives no media", async () => {
  const edits: Readonly<Record<string, Edit>> = {
    "Bücher - Comics": (lines) => (at(lines, 0).Verlag = "Haus & Hof"),
    Videokassetten: (lines) => (at(lines, 0)["Bandtyp / Laufzeit"] = "E-240"),
  };
  const source = await editWorkbook(details, edits, "de", [], ["KF Buch-ID", "KF VC-ID"]);
  expect(source.warnings).toEqual([
    "Ohne diese Spalte wird von ihrem Blatt nichts übernommen: „KF Buch-ID“ (Bücher - Comics), „KF VC-ID“ (Videokassetten)",
  ]);
  expect(planImport(details, source).rows.map(({ status }) => status)).toEqual(["unchanged", "unchanged"]);
});

test("a new book comes from the list of all media, and one on the sheet for books alone is named", async () => {
  const source = await editWorkbook(details, {
    "Bücher - Comics": (lines) => {
      lines.push({ Titel: "Nur hier" }, { ...at(lines, 0), Titel: "Kopie", "Eigene lfd. Nummer": "9" });
    },
    Videokassetten(lines) {
      const other = { ...at(lines, 0), Kassettenbezeichnung: "Andere", "Medien-Nr.": "8" };
      lines.push({ ...other, Inhaltstitel: "Neu" }, { ...other, Inhaltstitel: "Auch neu" });
    },
    Tonträger: (lines) => {
      const place = { "Fach-Nr.": "1", "Medien-Nr.": "7" };
      lines.push({ ...place, Medium: "Buch", Albuminterpret: "Eva", Albumtitel: "Das Boot" });
    },
  });
  expect(source.warnings).toEqual([
    "Neue Medien gehören in die Liste aller Medien, nicht nur auf ein anderes Blatt: „Nur hier“, „Andere“, „Kopie“",
  ]);
  const after = takeOver(details, source);
  expect(after.slice(0, 2)).toEqual(details);
  expect(after.slice(2)).toMatchObject([{ kind: "Buch", title: "Das Boot", book: { author: "Eva" } }]);
});

test("a cell that is emptied beside a song stays empty when its album is gone", async () => {
  const source = await editWorkbook(items, { Titel: (lines) => (at(lines, 0).Laufzeit = "") });
  expect(takeOver([], source)[0]?.tracks.map(({ duration }) => duration)).toEqual(["", "1:02:03", "3:07"]);
});

test("another packaging is taken from its word, and an unknown one is named", async () => {
  const write =
    (word: string): Edit =>
    (lines) => {
      for (const line of lines) if (line.Kennung === "a") line.Verpackung = word;
    };
  for (const source of [
    await editCsv(items, true, write("Box")),
    await editWorkbook(items, { Tonträger: write("Box") }),
  ]) {
    expect(takeOver(items, source)).toEqual([{ ...items[0], packaging: "box", version: 1 }, items[1]]);
  }
  const unknown = planImport(items, await editCsv(items, false, write("Tüte")));
  expect(unknown.rows[0]?.issues).toEqual(["Vorhandene Angaben weichen ab: packaging"]);
});

test("songs of one album that stand apart come with advice", async () => {
  const own = await editCsv(items, true, (lines) => {
    for (const Liedtitel of ["Eins", "Zwei"])
      lines.push({ Albumtitel: "Neu", Albuminterpret: "Bo", Liedtitel });
  });
  expect(own.warnings).toEqual([expect.stringContaining("dieselbe Kennung")]);
  const text = "Albumtitel;Interpret;Liedtitel\nNeu;Bo;Eins\nNeu;Bo;Zwei";
  const other = await readImportFile({ name: "a.csv", text });
  expect(other.warnings).toEqual([expect.stringContaining("Spalte mit dem Albumtitel")]);
  const [table] = other.tables ?? [];
  const joined = table && tableImportSource(table, { ...defaultColumnMapping(table), id: 0 });
  expect(joined).toMatchObject({
    warnings: [],
    candidates: [{ tracks: [{ title: "Eins" }, { title: "Zwei" }] }],
  });
});

test("an album comes back whose barcode a program took for a number", async () => {
  const source = await editCsv(items, true, (lines) => {
    for (const line of lines) for (const key in line) line[key] = line[key]?.replace(/^0+(?=\d+$)/, "") ?? "";
  });
  const back = takeOver([], source);
  expect(back.map(({ identifiers }) => identifiers)).toEqual(items.map(({ identifiers }) => identifiers));
});

test("another lead actor is stored as such, though tables show one as the artist", async () => {
  const source = await editCsv(details, true, (lines) => {
    for (const line of lines) if (line.Liedtitel === "Der Film") line.Liedinterpret = "Cora X.";
  });
  expect(takeOver(details, source)[0]?.tracks).toEqual([{ ...film, lead_actor: "Cora X." }, clip]);
  const emptied = await editCsv(details, true, (lines) => {
    for (const line of lines) if (line.Liedtitel === "Der Film") line.Liedinterpret = "";
  });
  expect(planImport(details, emptied).rows.flatMap(({ issues }) => issues)).toEqual([
    "Leer in der Datei, bleibt erhalten: Hauptdarsteller",
  ]);
});
