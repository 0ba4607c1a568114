/** Lists as people keep them and other programs write them, each with the oddity that it is here for. */
import { expect, test } from "vitest";
import type { MediaRecord } from "../../records/record";
import { medium } from "../../records/testing/media";
import { writeWorkbook } from "../sheets/write-workbook";
import { takeOver } from "../testing/edited-tables";
import { type ImportDecision, planImport } from "./decide/plan";
import { readImportFile, tableImportSource } from "./read-file";
import { defaultColumnMapping, parseKindName } from "./understand/fields";

const place = { shelf: "A", position: "1" };

async function read(...lines: string[]) {
  const source = await readImportFile({ name: "liste.csv", text: lines.join("\n") });
  return source.candidates;
}

test.each<[list: string, lines: string[], record: Partial<MediaRecord>]>([
  [
    "what Discogs gives its members",
    [
      "Catalog#,Artist,Title,Label,Format,Rating,Released,release_id,CollectionFolder,Date Added,Collection Media Condition,Collection Sleeve Condition,Collection Notes",
      '"AB 12, 7",Die Wellen,Kreise,"Ufer, Blau","2xLP, Album, RE",,1985,4711,Uncategorized,2024-05-01 10:00:00,Very Good Plus (VG+),Generic,von Oma',
    ],
    {
      kind: "Schallplatte",
      format: "2xLP, Album, RE",
      discs: 2,
      year: "1985",
      labels: ["Ufer · AB 12", "Blau · 7"],
      discogs_id: 4711,
      quality: "VG+",
      notes: "von Oma",
    },
  ],
  [
    "the same without a year, which is 0 then",
    ["Artist,Title,Format,Released", 'Bo,Leer,"12"", Single",0'],
    { kind: "Schallplatte", record_format: "maxi", year: "" },
  ],
  [
    "one that writes inches without quotes around them",
    ["Artist;Title;Format;Released", 'Bo;Leer;12";1983'],
    { kind: "Schallplatte", record_format: "maxi", year: "1983" },
  ],
  [
    "one with a blank behind each comma, and quotes around some of its texts",
    ["Artist, Title, Label, Notes", 'Bo, "Leer, voll", Ufer, ""'],
    { title: "Leer, voll", labels: ["Ufer"], notes: "" },
  ],
  [
    "one of a book program, which calls the place a location",
    [
      "Title,Author,Date Published,Physical Location,ISBN/UID,Type",
      "Am Ufer,Cy Berg,2001-05-02,Flur,9783161484100,Book",
    ],
    { kind: "Buch", title: "Am Ufer", year: "2001", shelf: "A" },
  ],
  [
    "a German table with a word for each column",
    [
      "Künstler;Album;Tonträger;Jahr;Plattenfirma;Regal;Nr.;Bemerkung",
      "Bo;Leer;Compact Disc;N/A;Ufer;7;3;Geschenk",
    ],
    { kind: "CD", artist: "Bo", title: "Leer", year: "", labels: ["Ufer"], notes: "Geschenk" },
  ],
  [
    "one in Spanish, without accents and with blanks around everything",
    [
      " INTERPRETE, TITULO, SELLO, FORMATO, ANO DE PUBLICACION, PAIS, GENERO",
      " BO, LEER, UFER, VINILO, 1999, -, ROCK",
    ],
    { kind: "Schallplatte", artist: "BO", title: "LEER", labels: ["UFER"], year: "1999", genres: ["ROCK"] },
  ],
  [
    "Greek and Russian words",
    ["Καλλιτέχνης;Название;Формат;Год выпуска", "Bo;Leer;аудиокассета;1999"],
    { kind: "MC", artist: "Bo", title: "Leer", year: "1999" },
  ],
  [
    "one that knows only the day of the release",
    ["artist,album,type,released", "Bo,Leer,CD,2005-03-11"],
    { title: "Leer", year: "2005", released: "2005-03-11" },
  ],
  [
    "an export of books, with numbers as formulas",
    [
      "Book Id,Title,Author,Author l-f,ISBN,ISBN13,Publisher,Binding,Year Published,Private Notes",
      '31,Am Ufer,Cy Berg,"Berg, Cy","=""3161484100""","=""9783161484100""",Blau,Mass Market Paperback,2001,',
    ],
    {
      kind: "Buch",
      title: "Am Ufer",
      year: "2001",
      book: { author: "Cy Berg", publisher: "Blau", binding: "Mass Market Paperback", isbn: "9783161484100" },
    },
  ],
  [
    "a library with words of its own, which stay there",
    ["Type;Disponibilité;Titre;Auteur", "Livre;Empruntable;Am Ufer;Cy Berg"],
    { kind: "Buch", title: "Am Ufer", availability: "available" },
  ],
  [
    "films, with commas between their kinds",
    ["Film;Year;Genre;Format", "Leer;1985;Drama,Krimi;VHS"],
    { kind: "VC", title: "Leer", year: "1985", genres: ["Drama", "Krimi"] },
  ],
  [
    "songs with their album beside them",
    ["album_id,artist,album,title", "5,Bo,Leer,Eins", "5,Bo,Leer, Zwei"],
    { title: "Leer", tracks: ["Eins", "Zwei"].map((title) => ({ title, position: "", duration: "" })) },
  ],
])("%s comes in", async (_, lines, record) => {
  const kind = { kind: "CD" } as const;
  const candidates = (await read(...lines)).slice(0, 1);
  const album = record.kind ? place : { ...place, ...kind };
  const decisions = new Map([[candidates[0]?.key ?? "", { action: "add", album } as const]]);
  const { rows, items } = planImport([], { candidates }, decisions);
  expect(rows[0]?.issues).toEqual([]);
  expect(items[0]).toMatchObject(record);
});

test.each([
  "Interpret Album Medium Jahr Fach Nummer",
  "Artist Album Format Year Shelf Number",
  "Artiest Album Formaat Jaar Vak Nummer",
  "Artiste Album Format Année Compartiment Numéro",
  "Artista Álbum Formato Año Compartimento Número",
  "Artista Álbum Formato Ano Compartimento Número",
  "Исполнитель Альбом Формат Год Ячейка Номер",
  "Καλλιτέχνης Άλμπουμ Μορφή Έτος Θήκη Αριθμός",
])("the headings that the manual recommends are known: %s", (headings) => {
  const mapping = defaultColumnMapping({ headers: headings.split(" ") });
  expect(mapping).toEqual({ artist: 0, title: 1, kind: 2, year: 3, shelf: 4, position: 5 });
});

test.each([
  ["CD", ["CD, Album", "3 CDs", "Audio CD", "SACD", "CD-Single", "Box Set, CD"]],
  [
    "Schallplatte",
    [
      "LP, Album + CD",
      "Album, LP, LP",
      '12"',
      "7 inch",
      "2 LP",
      "Doppel-LP",
      "Single",
      "Vinyl (rot)",
      "Vinilo",
    ],
  ],
  ["MC", ["Cass, Album", "K7", "Musikkassetten"]],
  ["TB", ["Reel-To-Reel", "Tonbänder"]],
  ["MD", ["Minidisc"]],
  ["VC", ["VHS, PAL", "Video cassette"]],
  ["Buch", ["Hardcover", "Bücher", "Comic"]],
  // Only the person knows.
  [undefined, ["DVD", "Blu-ray", "Kassette", "LP/CD", "Mini LP CD", "Kindle Edition", "File, MP3", "Album"]],
])("%s is what these words mean", (kind, words) => {
  expect(words.map((word) => [word, parseKindName(word)])).toEqual(words.map((word) => [word, kind]));
});

test("a kind that isn't understood is asked for, and the answer counts", async () => {
  const [candidate] = await read("Artist,Title,Format", "Bo,Leer,DVD");
  const planned = (decision: ImportDecision) =>
    planImport([], { candidates: candidate ? [candidate] : [] }, new Map([["CSV:2", decision]]));
  expect(planned({ action: "add", album: place }).rows[0]).toMatchObject({
    issues: ["Unbekannte Medienart"],
    resolved: false,
  });
  const { rows, items } = planned({ action: "add", album: { ...place, kind: "CD" } });
  expect(rows[0]).toMatchObject({ issues: [], resolved: true });
  // Nothing of the list is lost.
  expect(items[0]).toMatchObject({ kind: "CD", format: "DVD" });
});

test("each song of a sampler keeps the artist beside it, whatever counts for the album", async () => {
  const [medium] = await read(
    "Kennung;Medium;Interpret;Titel;Fach;Platz;Liedtitel",
    "1;CD;Bo;Neu;2;1;Eins",
    "1;CD;Al;Neu;2;1;Zwei",
    "1;CD;Cy;Neu;2;1;Drei",
  );
  if (!medium) throw new Error("The list has no medium");
  const decision: ImportDecision = { action: "add", album: { artist: "Diverse" } };
  const { items } = planImport([], { candidates: [medium] }, new Map([[medium.key, decision]]));
  expect(items[0]?.artist).toBe("Diverse");
  expect(items[0]?.tracks.map(({ artist }) => artist)).toEqual(["Bo", "Al", "Cy"]);
});

test("one kind may be chosen for a list that has no column for it", () => {
  const table = { name: "CSV", headers: ["Titre", "auteur"], rows: [["Am Ufer", "Cy Berg"]] };
  const { candidates } = tableImportSource(table, defaultColumnMapping(table), "Buch");
  const decisions = new Map([["CSV:2", { action: "add" } as const]]);
  expect(planImport([], { candidates }, decisions).items).toMatchObject([
    { kind: "Buch", title: "Am Ufer", book: { author: "Cy Berg" } },
  ]);
});

test.each([
  ["says their kind", ["LPs", "Bücher"], ["Schallplatte", "Buch"]],
  ["says nothing, so that each entry asks", ["Tabelle1"], [undefined]],
])("a workbook's media stand below its name, on sheets whose own %s", async (_, names, kinds) => {
  const rows = [
    ["Meine Sammlung", "", "", "Stand: Mai"],
    ["Nr.", "Interpret", "Titel", "Jahr"],
    [1, "Bo", "Leer", 1985],
  ];
  const bytes = await writeWorkbook(names.map((name) => ({ name, rows })));
  const { candidates } = await readImportFile({ name: "liste.xlsx", bytes });
  const album = { artist: "Bo", title: "Leer", year: "1985", position: "1" };
  expect(candidates.map((candidate) => candidate.album)).toMatchObject(kinds.map(() => album));
  expect(candidates.map((candidate) => candidate.album.kind)).toEqual(kinds);
});

test.each([
  ["Meine LPs.csv", "Artist,Title\nBo,Leer", "Schallplatte"],
  ["livres.csv", "Titre,Auteur,Type\nLeer,Bo,Roman", "Buch"],
  ["livres.csv", "Titre,Auteur,Type\nLeer,Bo,CD\nUfer,Bo,Roman", "CD"],
  ["cds.csv", "Artist,Title,Format\nBo,Leer,DVD", undefined],
  ["CDs und LPs.csv", "Artist,Title\nBo,Leer", undefined],
])("%s may say what its media are", async (name, text, kind) => {
  const { candidates } = await readImportFile({ name, text });
  expect(candidates[0]?.album).toMatchObject({ title: "Leer", artist: "Bo" });
  expect(candidates[0]?.album.kind).toBe(kind);
});

test("lists that both count from 1 don't meet, and each finds its own media again", async () => {
  const head = "ID,Artist,Title,Format,Shelf,Position,Year";
  const lists = [
    await read(head, "1,Bo,Leer,LP,1,1,1999", "2,Cy,Kreise,LP,1,2,1985"),
    await read(head, "1,Di,Kreise,CD,1,1,1991", "2,Cy,Wellen,CD,1,2,1992"),
    await read("Artist,Title,Format,Shelf,Position", "Di,Ufer,MC,1,1", "Ed,Leer,MC,1,2"),
  ];
  let items: readonly MediaRecord[] = [medium("x", { title: "Leer" })];
  for (const candidates of lists) {
    const plan = planImport(
      items,
      { candidates },
      new Map(candidates.map(({ key }) => [key, { action: "add" } as const])),
    );
    expect(plan.rows.map(({ status }) => status)).toEqual(["new", "new"]);
    items = plan.items;
  }
  expect(new Set(items.map(({ id }) => id)).size).toBe(7);
  // Also when one of the other lists' media is gone.
  const cases = lists.map((candidates) => [items, candidates] as const);
  const [, second = []] = lists;
  for (const [known, candidates] of [...cases, [items.filter(({ id }) => id !== "1"), second] as const]) {
    const { rows } = planImport(known, { candidates });
    expect(rows.map(({ status, resolved }) => [status, resolved])).toEqual([
      ["unchanged", true],
      ["unchanged", true],
    ]);
  }
});

test("discs are counted wherever their number stands", async () => {
  const words = ["Box 5 CD", "Coffret 3 CD", "CD x2", "CD 2 titres", "33 tours", "Maxi 45 RPM"];
  const candidates = await read("Interpret;Titel;Format", ...words.map((word) => `Bo;Leer;${word}`));
  expect(candidates.map(({ album: { kind, discs } }) => [kind, discs])).toEqual([
    ["CD", 5],
    ["CD", 3],
    ["CD", 2],
    ["CD", undefined],
    ["Schallplatte", undefined],
    ["Schallplatte", undefined],
  ]);
  const [counted] = await read("Interpret;Titel;Format;Anzahl", "Bo;Leer;CD;3 CDs");
  expect(counted?.album.discs).toBe(3);
});

test("a number before a speed, a size or a tape's tracks doesn't count discs", async () => {
  const words = [
    "45 RPM Vinyl",
    "33 tours vinyle",
    "78er Schellack",
    "12 pouces vinyle",
    "8-Trk",
    "3er CD-Box",
  ];
  const candidates = await read("Artist,Title,Format", ...words.map((word) => `Bo,Leer,${word}`));
  expect(candidates.map(({ album }) => album.discs)).toEqual([...Array(5).fill(undefined), 3]);
});

test("a list without artists finds its media again, and its books have their ISBN", async () => {
  const candidates = await read("Title,Format,ISBN,Shelf,Position", "Am Ufer,Book,316148410X,1,1");
  const { items } = planImport([], { candidates }, new Map([["CSV:2", { action: "add" }]]));
  expect(items[0]?.book).toEqual({ author: "", isbn: "316148410X" });
  expect(planImport(items, { candidates }).rows[0]?.targetId).toBe(items[0]?.id);
});

test("lines below a name of one cell may lack their last cells", async () => {
  const rows = [["Meine Platten"], ["Artist", "Title", "Format", "Label", "Cat#"], ["Bo", "Leer", "CD"]];
  const bytes = await writeWorkbook([{ name: "Liste", rows }]);
  const { candidates } = await readImportFile({ name: "liste.xlsx", bytes });
  expect(candidates[0]?.album).toMatchObject({ title: "Leer", kind: "CD" });
});

test("songs come only to their own album where each sheet counts from 1", async () => {
  const head = ["ID", "Artist", "Title", "Format"];
  const bytes = await writeWorkbook([
    { name: "CDs", rows: [head, [1, "Bo", "Leer", "CD"], [2, "Cy", "Kreise", "CD"]] },
    { name: "LPs", rows: [head, [1, "Di", "Wellen", "LP"]] },
    {
      name: "Songs",
      rows: [
        ["ID", "Artist", "Album", "Title"],
        [1, "Bo", "Leer", "Eins"],
        [2, "Bo", "Leer", "Zwei"],
      ],
    },
  ]);
  const { candidates, warnings } = await readImportFile({ name: "liste.xlsx", bytes });
  expect(candidates.map(({ tracks }) => tracks?.map(({ title }) => title))).toEqual([
    ["Eins"],
    undefined,
    undefined,
  ]);
  expect(warnings.join()).toContain("„Zwei“");
});

test.each<
  [sheets: Record<string, string[][]>, media: (string | undefined)[][], together: string, left: string]
>([
  [
    {
      CDs: [
        ["Interpret", "Titel"],
        ["Bo", "Leer", "verliehen"],
      ],
      Kassetten: [
        ["Interpret", "Titel"],
        ["Cy", "Kreise"],
      ],
      VHS: [["Titel"], ["Ufer"]],
      Filme: [
        ["Titel", "Jahr"],
        ["Wellen", "1985"],
      ],
      Preise: [
        ["Neu", "Alt"],
        ["3", "4"],
      ],
    },
    [
      ["Leer", "CD"],
      ["Kreise", undefined],
      ["Ufer", "VC"],
    ],
    "„CDs“, „Kassetten“, „VHS“",
    "„Filme“, „Preise“",
  ],
  [
    {
      Filme: [
        ["Titel", "Jahr"],
        ["Ufer", "1985"],
      ],
    },
    [["Ufer", undefined]],
    "",
    "",
  ],
  [{ A: [["Titel"], ["Ufer"]], B: [["Titel"], ["Leer"]] }, [["Ufer", undefined]], "", "„B“"],
])(
  "all sheets that list media come in together, and the others are named (%#)",
  async (sheets, media, together, left) => {
    const bytes = await writeWorkbook(Object.entries(sheets).map(([name, rows]) => ({ name, rows })));
    const { candidates, warnings } = await readImportFile({ name: "liste.xlsx", bytes });
    expect(candidates.map(({ album }) => [album.title, album.kind])).toEqual(media);
    expect(warnings).toEqual([
      ...(together
        ? [`Diese Blätter kommen zusammen; ein einzelnes wählst du über „Tabellenblatt“: ${together}`]
        : []),
      ...(left ? [`Weitere Blätter liest du danach über „Tabellenblatt“ ein: ${left}`] : []),
    ]);
  },
);

test.each([
  ["Artiste;Album;Titre", "Bo;Leer;Eins", "Bo;Leer;Zwei"],
  ["Artist;Album;Track;Length", "Bo;Leer;Eins;3:07", "Bo;Leer;Zwei;2:04"],
  ["Name;Artist;Album;Genre", "Eins;Bo;Leer;Rock", "Zwei;Bo;Leer;Rock"],
  ["album_title;artist;title;track number", "Leer;Bo;Eins;1", "Leer;Bo;Zwei;2"],
  [
    "Número de la canción;Nombre de la canción;Nombre(s) del artista;Nombre del álbum",
    "1;Eins;Bo;Leer",
    "2;Zwei;Bo;Leer",
  ],
  ["id;name;artist(s);album", "a1;Eins;Bo;Leer", "a2;Zwei;Bo;Leer"],
  // On a sampler each song has its own artist.
  ["Interpret;Album;Lied", "Bo;Leer;Eins", "Cy;Leer;Zwei", "Di;Leer;Drei"],
])("songs of a list stay songs, with advice on how they come together: %s", async (...lines) => {
  const { candidates, warnings } = await readImportFile({ name: "liste.csv", text: lines.join("\n") });
  expect(candidates.slice(0, 2).map(({ album, tracks }) => [album.title, tracks?.[0]?.title])).toEqual([
    ["Leer", "Eins"],
    ["Leer", "Zwei"],
  ]);
  expect(candidates[0]?.album.artist).toBe("Bo");
  expect(warnings.join()).toContain(
    "Wähle oben unter „Weitere Angaben“ bei „Kennung“ die Spalte mit dem Albumtitel",
  );
});

test("two albums of one name are no songs of a sampler", async () => {
  const text = "Interpret;Album;Lied\nBo;Hits;Eins\nCy;Hits;Zwei\nDi;Leer;Drei";
  expect((await readImportFile({ name: "liste.csv", text })).warnings).toEqual([]);
});

test("media of a list that all have one number are known again by their names", async () => {
  const names = ["Eins", "Zwei", "Drei"];
  const readNamed = async (titles: string[]) => ({
    candidates: await read(
      "ID;Format;Artist;Title;Fach;Nummer",
      ...titles.map((title) => `5;CD;Bo;${title};1;${names.indexOf(title) + 1}`),
    ),
  });
  const there = takeOver([], await readNamed(names));
  expect(there.map(({ id }) => id)).toEqual(["5", "kf-import-CSV:5", "kf-import-CSV:5-2"]);
  const { rows } = planImport(there, await readNamed(names.toReversed()));
  expect(rows.map(({ targetId, status }) => [targetId, status])).toEqual(
    there.map(({ id }) => [id, "unchanged"]).toReversed(),
  );
});

test("a word among the years is named, for it may have meant another column", async () => {
  const candidates = await read("Title,Format,Year", "Leer,Book,Ufer", "Wellen,Book,N/A", "Kreise,Book,0");
  expect(candidates.map(({ album, unread }) => [album.year, unread])).toEqual([
    [undefined, ["year"]],
    [undefined, undefined],
    [undefined, undefined],
  ]);
});

test("a zero or a dash is no barcode, and takes none away", async () => {
  const candidates = await read("Title,Format,ISBN", "Leer,Book,0", "Ufer,Book,-", "Wellen,Book,316148410X");
  expect(candidates.map(({ present }) => present.includes("identifiers"))).toEqual([false, false, true]);
});

test("a list without headings begins with a medium", async () => {
  const { tables = [] } = await readImportFile({ name: "a.csv", text: "Bo;Leer\nCy;Ufer" });
  const media = tables.flatMap((table) => tableImportSource(table, { artist: 0, title: 1 }).candidates);
  expect(media.map(({ album }) => album)).toEqual([
    { artist: "Bo", title: "Leer" },
    { artist: "Cy", title: "Ufer" },
  ]);
});

test("an album that is called like the only column stays in the list", async () => {
  const { candidates } = await readImportFile({ name: "a.csv", text: "Album\nKreise\nAlbum" });
  expect(candidates.map(({ album }) => album.title)).toEqual(["Kreise", "Album"]);
});
