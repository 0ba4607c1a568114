/** How the texts of tags become values: the same for every tag format but Vorbis comments. */

const MAX_VALUES = 64;

/** Drops the zeros that fill up fields and chunks. */
export function dropPadding(text: string): string {
  let end = text.length;
  while (end > 0 && text.charCodeAt(end - 1) === 0) end--;
  return text.slice(0, end);
}

/** Drops padding, byte-order marks and outer white space. */
export function cleanText(text: string): string {
  return dropPadding(text).trim();
}

/** Both lists in order, without empty texts and repeats, as many as a record holds. */
export function mergeValues(values: readonly string[], further: readonly string[]): string[] {
  return [...new Set([...values, ...further])].filter((value) => value !== "").slice(0, MAX_VALUES);
}

/** The year that a date begins with; nothing before the year 1000, where tags hold remains of other numbers. */
export function yearOf(text: string): number | null {
  const year = /^\d{4}(?!\d)/.exec(text);
  return year && Number(year[0]) >= 1000 ? Number(year[0]) : null;
}

/** The genres of one text, which may name them by number: "17", "17/20", "(17)(CR)Live". */
export function genreValues(text: string): string[] {
  return mergeValues(
    [],
    text.split(/[\0;]+/).flatMap((part) => genresOfPart(cleanText(part))),
  );
}

function genresOfPart(part: string): string[] {
  if (/^\d+(\/\d+)*$/.test(part)) return part.split("/").map((number) => id3Genres[Number(number)] ?? number);
  const genres: string[] = [];
  let rest = part;
  if (!part.startsWith("((")) {
    const reference = /\((\d+|RX|CR)\)/y;
    let position = 0;
    for (let found = reference.exec(part); found; found = reference.exec(part)) {
      const [whole, name = ""] = found;
      genres.push(namedGenres[name] ?? id3Genres[Number(name)] ?? whole);
      position = reference.lastIndex;
    }
    rest = part.slice(position);
  }
  // A doubled bracket stands for one that belongs to the name.
  return [...genres, cleanText(rest.startsWith("((") ? rest.slice(1) : rest)];
}

const namedGenres: Readonly<Record<string, string>> = { RX: "Remix", CR: "Cover" };

/** The languages of one text; "engdeu" are two, as old tags write them without a sign between. */
export function languageValues(text: string): string[] {
  return mergeValues(
    [],
    text.split(/[\0;,/]+/).flatMap((part) => languagesOfPart(cleanText(part))),
  );
}

function languagesOfPart(part: string): string[] {
  if (part.length < 6 || !/^([A-Za-z]{3})+$/.test(part)) return [part];
  const codes = part.match(/.{3}/g) ?? [];
  return codes.every((code) => languageCodes.has(code.toLowerCase())) ? codes : [part];
}

const languageCodes: ReadonlySet<string> = new Set(
  (
    "eng deu ger nld dut fra fre spa por rus ell gre ita lat und mul zxx ara heb hin jpn kor zho chi tur pol ces " +
    "cze dan swe nor fin isl ice hun ron rum bul ukr hrv srp slk slo slv est lav lit cat eus baq glg cym wel gle " +
    "afr ind msa may tha vie tam tel ben urd fas per"
  ).split(" "),
);

/** The names that ID3v1 gives to its numbers from 0 on. */
export const id3Genres: readonly string[] = [
  "Blues",
  "Classic Rock",
  "Country",
  "Dance",
  "Disco",
  "Funk",
  "Grunge",
  "Hip-Hop",
  "Jazz",
  "Metal",
  "New Age",
  "Oldies",
  "Other",
  "Pop",
  "R&B",
  "Rap",
  "Reggae",
  "Rock",
  "Techno",
  "Industrial",
  "Alternative",
  "Ska",
  "Death Metal",
  "Pranks",
  "Soundtrack",
  "Euro-Techno",
  "Ambient",
  "Trip-Hop",
  "Vocal",
  "Jazz+Funk",
  "Fusion",
  "Trance",
  "Classical",
  "Instrumental",
  "Acid",
  "House",
  "Game",
  "Sound Clip",
  "Gospel",
  "Noise",
  "AlternRock",
  "Bass",
  "Soul",
  "Punk",
  "Space",
  "Meditative",
  "Instrumental Pop",
  "Instrumental Rock",
  "Ethnic",
  "Gothic",
  "Darkwave",
  "Techno-Industrial",
  "Electronic",
  "Pop-Folk",
  "Eurodance",
  "Dream",
  "Southern Rock",
  "Comedy",
  "Cult",
  "Gangsta",
  "Top 40",
  "Christian Rap",
  "Pop/Funk",
  "Jungle",
  "Native American",
  "Cabaret",
  "New Wave",
  "Psychedelic",
  "Rave",
  "Showtunes",
  "Trailer",
  "Lo-Fi",
  "Tribal",
  "Acid Punk",
  "Acid Jazz",
  "Polka",
  "Retro",
  "Musical",
  "Rock & Roll",
  "Hard Rock",
];
