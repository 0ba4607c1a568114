/** An entry of the catalogue of comic volumes that the book editor offers. */
export interface ZodozudaCatalogEntry {
  /**
   * Joins edition, volume type and number, as in "nebelinseln-album:main:8", so two series need
   * different editions to keep their ids apart.
   */
  id: string;
  title: string;
  series: string;
  edition: string;
  publisher: string;
  binding: string;
  /**
   * Null together with volume_sort when the volume stands outside the numbering.
   */
  volume_label: string | null;
  volume_sort: number | null;
  volume_type: "main" | "special" | "supplement";
  sources: string[];
  catalog_year: number | null;
  year_conflict: boolean;
  note: string;
}

interface Series {
  name: string;
  edition: string;
  binding: string;
  /**
   * Volumes 1 and 2 get this year, and each further pair gets the next one.
   */
  firstYear: number;
  /** In the order of their numbers. */
  volumes: string;
  /** A volume without a number. */
  extra?: { title: string; type: "special" | "supplement"; year: number };
}

/**
 * A title must not contain "|", which separates the volumes. Adding or removing one in the middle
 * renumbers those after it and can shift their years.
 */
const series: readonly Series[] = [
  {
    name: "Die Nebelinseln",
    edition: "nebelinseln-album",
    binding: "Softcover",
    firstYear: 1994,
    volumes: `Ankunft bei Ebbe | Der Kompass des Großvaters | Die Laternenfischer | Sturm über Kap Kummer | Das versunkene
      Postamt | Die Königin der Reusen | Salz und Silber | Der Wal, der rückwärts sang | Das Floß der Vergessenen | Zwölf
      Glasen | Die Insel, die nicht blieb | Rauch am Horizont | Der blinde Lotse | Die Nacht der Leuchtquallen | Meuterei auf
      der »Zuversicht« | Das letzte Seezeichen | Heimkehr bei Flut`,
    extra: { title: "Das Logbuch der Nebelinseln", type: "special", year: 2004 },
  },
  {
    name: "Kommissarin Albatros",
    edition: "albatros-kabinett",
    binding: "Hardcover",
    firstYear: 2001,
    volumes: `Der Tote im Drehkreuz | Falschgeld und Zimtschnecken | Die stumme Souffleuse | Schach dem Portier | Alibi für einen
      Dackel | Mord im Nichtraucherabteil | Der Fall der fehlenden Treppe | Grüße aus dem Eiskeller | Die Erbin vom Rummelplatz |
      Ein Handschuh zu wenig | Das Geständnis des Glasers | Kalte Spur, heißer Kakao | Der Nachtportier verschwindet | Tinte
      trocknet langsam | Die Uhr im Aquarium | Albatros nimmt Urlaub`,
    extra: { title: "Akte Albatros: Stadtplan und Personen", type: "supplement", year: 2012 },
  },
  {
    name: "Das Haus am Ende der Linie 9",
    edition: "linie-9-gesamtausgabe",
    binding: "Hardcover mit Leinenrücken",
    firstYear: 2010,
    volumes: `Endstation | Der Mieter im Spiegel | Das Zimmer hinter der Tapete | Frau Morgenrots Papagei | Der Keller hat Flut |
      Besuch aus dem Fahrplan | Die Wendeltreppe zählt mit | Ein Balkon für Gespenster | Die Nacht ohne Haustür | Der dreizehnte
      Briefkasten | Linie 9 fährt weiter`,
  },
];

/**
 * Builds the list anew at each call: for each series first the numbered volumes, then the extra
 * one if it has any. A search by number therefore meets the earlier series first.
 */
export function makeComicCatalogue(): ZodozudaCatalogEntry[] {
  return series.flatMap(({ name, edition, binding, firstYear, volumes, extra }) => {
    const common = { series: name, edition, publisher: "Zodozuda", binding };
    // Spreading copies only the reference, so the entries of one series share a single sources
    // array; a push to one would show in all of them.
    const proof = { sources: [], year_conflict: false, note: "Erfundener Katalogeintrag" };
    // In the series from 1994, index 7 becomes "Band 8" with sort number 8 and the year 1994 + 3 =
    // 1997. The template strings carry their line breaks and indentation into the titles, so runs
    // of white space shrink to one space.
    const entries: ZodozudaCatalogEntry[] = volumes.split("|").map((volume, index) => ({
      id: `${edition}:main:${index + 1}`,
      title: volume.replace(/\s+/g, " ").trim(),
      ...common,
      volume_label: `Band ${index + 1}`,
      volume_sort: index + 1,
      volume_type: "main",
      catalog_year: firstYear + Math.floor(index / 2),
      ...proof,
    }));
    if (extra) {
      // The number in the id can be a fixed 1 because a series holds at most one extra volume.
      entries.push({
        id: `${edition}:${extra.type}:1`,
        title: extra.title,
        ...common,
        volume_label: null,
        volume_sort: null,
        volume_type: extra.type,
        catalog_year: extra.year,
        ...proof,
      });
    }
    return entries;
  });
}
