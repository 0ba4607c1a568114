/*
 * Describes home-made compilations by rules instead of by track lists: a year, a list of genres or
 * artists, and a number of songs. The record builder looks for matching songs among the sample
 * albums, lets the artists take turns and stops at the wanted number. What ends up on a mix
 * therefore depends on the albums and on the random sequence as well as on the entry here. An
 * entry that asks for more songs than the albums can give makes the whole build throw.
 */
import type { MediaRecord } from "../../ui/collection/rules/record";

/** A tape or disc on which the owner of the sample collection put songs of the albums together. */
export interface Mix {
  /**
   * Decides the layout of the tracks. "MC" and "TB" get two sides with counter readings, "MD" gets
   * plain running numbers, and "TB" also gets a tape speed.
   */
  kind: MediaRecord["kind"];
  /**
   * Goes into the record unchanged, without the replacement of straight apostrophes that album
   * titles go through, so typographic characters have to be written here. It also names the mix in
   * the error about too few songs.
   */
  title: string;
  /** Holds no album that came later. */
  year: number;
  /** The genres or artists of its songs. */
  from: string[];
  /**
   * An exact number, not an upper limit. Songs with the same artist and title count once, even if
   * they come from two albums. Raising this number, lowering the year or shortening the list of
   * genres can each leave too few songs and stop the build.
   */
  songs: number;
  /**
   * Becomes the first paragraph of the notes; a sentence saying that the medium is made up is
   * added below it.
   */
  story: string;
}

/**
 * The genre names are compared letter by letter with the genres of the albums. The list in a mix
 * accepts any string, so the compiler does not notice a misspelt name; it just matches no album,
 * and the mix has fewer songs to choose from.
 */
const pop = "Pop";
/**
 * Several genres in a mix widen the choice: an album needs only one of them. They do not get equal
 * shares either. "Zum Joggen" takes 16 songs from rock and electronic, but not 8 of each, because
 * the turns go by artist and a genre with more artists gets more songs.
 */
const rock = "Rock";
const jazz = "Jazz";
/**
 * One genre whose name contains a slash. Splitting it in two would match nothing.
 */
const soul = "Funk / Soul";
/**
 * The commas belong to the name, so this is a single entry in a list and not three.
 */
const folk = "Folk, World, & Country";
/**
 * Genres and artists can stand in the same list, as in "Sommer am Gardasee". A song that matches
 * by both its artist and this genre is still found only once, because the list is used as a filter
 * over the songs.
 */
const latin = "Latin";
const reggae = "Reggae";
const blues = "Blues";
/**
 * Pieces longer than 430 seconds are left out of mixes. A mix from this genre alone, such as the
 * one with 12 songs from 1979, needs enough shorter pieces on albums up to that year.
 */
const classical = "Classical";
const electronic = "Electronic";
const brass = "Brass & Military";
const film = "Stage & Screen";
/**
 * Keeps the straight apostrophe, because the genres of the albums are compared as they were
 * entered; only titles and song names get the typographic one.
 */
const children = "Children's";

/**
 * The order matters. Media are later sorted by kind with a stable sort, so mixes of one kind keep
 * this order, which sets their ids and their places on the shelf. The mixes also draw from one
 * shared random sequence in turn, so a new entry in the middle changes the songs of those after
 * it. Artists must be spelt as on their albums, including Greek letters and accents; the artist of
 * the album is compared, so a guest on a compilation is not found by name.
 */
export const mixes: readonly Mix[] = [
  {
    kind: "MC",
    title: "Sommer am Gardasee",
    year: 1989,
    from: ["Bruna Falchetti", "Gina Valmare", "Cosima Lerch und die Matrosen", latin],
    songs: 18,
    story: "Riecht immer noch leicht nach Sonnencreme.",
  },
  {
    kind: "MC",
    title: "Für Katharina",
    year: 1987,
    from: [pop, folk, soul],
    songs: 18,
    story: "Nie abgeschickt. Das Begleitschreiben liegt noch in der Hülle.",
  },
  {
    kind: "MC",
    title: "Autokassette Überland",
    year: 1988,
    from: [rock, folk, reggae],
    songs: 18,
    story: "Leiert ab Kilometer 40, deshalb nur für kurze Strecken.",
  },
  {
    kind: "MC",
    title: "Interrail, linke Jackentasche",
    year: 1989,
    from: [folk, pop, latin],
    songs: 19,
    story: "Lissabon, Paris, Kopenhagen, Athen. Die Batterien haben bis Bologna gehalten.",
  },
  {
    kind: "MC",
    title: "WG-Küche, Seite zum Abwaschen",
    year: 1990,
    from: [rock, reggae, soul],
    songs: 19,
    story: "Gehörte eigentlich allen. Bisher hat sich niemand gemeldet.",
  },
  {
    kind: "MC",
    title: "Zum Bügeln",
    year: 1991,
    from: [pop],
    songs: 17,
    story: "Reicht genau für fünf Hemden und eine Tischdecke.",
  },
  {
    kind: "MC",
    title: "Blaue Stunde",
    year: 1992,
    from: [jazz, blues],
    songs: 14,
    story: "Für Abende, an denen das Telefon nicht klingeln soll.",
  },
  {
    kind: "MC",
    title: "Hüttenabend",
    year: 1993,
    from: [folk, brass],
    songs: 18,
    story: "Der Hüttenwirt wollte sie behalten und bekam eine Kopie.",
  },
  {
    kind: "MC",
    title: "Zum Joggen",
    year: 1994,
    from: [rock, electronic],
    songs: 16,
    story: "Einmal benutzt.",
  },
  {
    kind: "MC",
    title: "Hochzeit Jens und Gabi – Tanzmusik",
    year: 1995,
    from: [pop, latin, soul, jazz],
    songs: 19,
    story: "Die beiden sind noch zusammen. An der Musik kann es also nicht gelegen haben.",
  },
  {
    kind: "MC",
    title: "Antwort von Katharina",
    year: 1996,
    from: [rock, pop, folk],
    songs: 18,
    story: "Kam neun Jahre später mit der Post. Sie hatte die erste Kassette doch bekommen.",
  },

  {
    kind: "TB",
    title: "Partykeller, Band 1: zum Warmtanzen",
    year: 1974,
    from: [pop, jazz, soul],
    songs: 16,
    story: "Mit Filzstift beschriftet: Nicht löschen! Darunter, kleiner: Wirklich nicht!",
  },
  {
    kind: "TB",
    title: "Partykeller, Band 2: nach Mitternacht",
    year: 1975,
    from: [soul, rock, folk],
    songs: 15,
    story: "Wird zum Ende hin langsamer, wie die Gäste.",
  },
  {
    kind: "TB",
    title: "Sonntagsfrühstück",
    year: 1977,
    from: [classical, jazz],
    songs: 16,
    story: "Beginnt heiter und endet mit dem Abwasch.",
  },
  {
    kind: "TB",
    title: "Hafenfest, Aufnahmen vom Balkon",
    year: 1978,
    from: [reggae, pop, brass],
    songs: 15,
    story: "Zwischen zwei Stücken tutet ein echtes Schiff.",
  },
  {
    kind: "TB",
    title: "Gartenparty bei Hannelore",
    year: 1979,
    from: [latin, reggae, soul],
    songs: 18,
    story: "Das Band lief im Geräteschuppen, das Kabel quer durchs Rosenbeet.",
  },
  {
    kind: "TB",
    title: "Halb Oper, halb Kammermusik",
    year: 1979,
    from: [classical],
    songs: 12,
    story: "Dem Schwiegervater fehlten die Rezitative, der Schwiegermutter die Pause.",
  },
  {
    kind: "TB",
    title: "Silvester 1980",
    year: 1980,
    from: [pop, latin, soul, reggae],
    songs: 20,
    story: "Um kurz vor zwölf zählt jemand falsch herunter.",
  },
  {
    kind: "TB",
    title: "Umzugsband",
    year: 1981,
    from: [rock, soul],
    songs: 16,
    story: "Vierter Stock ohne Aufzug. Das Band ist mit umgezogen, das Klavier nicht.",
  },
  {
    kind: "TB",
    title: "Tapezieren, Zimmer für Zimmer",
    year: 1982,
    from: [pop, rock],
    songs: 17,
    story: "Mit Kleisterfleck auf der Schachtel.",
  },
  {
    kind: "TB",
    title: "Werkstattradio",
    year: 1983,
    from: [rock, reggae, pop],
    songs: 16,
    story: "Zur Sicherheit mit allen Störgeräuschen aufgenommen.",
  },
  {
    kind: "TB",
    title: "Überspielt: Platten von Onkel Alfons",
    year: 1983,
    from: [brass, jazz, pop],
    songs: 18,
    story: "Er hat zu jedem Stück etwas gesagt. Leider ohne Mikrofon.",
  },
  {
    kind: "TB",
    title: "Überspielt: Platten von Cousine Beate",
    year: 1984,
    from: [rock, electronic],
    songs: 15,
    story: "Im Tausch gegen ein Bücherregal und zwei Abende Mathematik.",
  },
  {
    kind: "TB",
    title: "Kaminabende",
    year: 1984,
    from: [folk],
    songs: 14,
    story: "Den Kamin gibt es nicht mehr, das Knistern ist auf dem Band.",
  },
  {
    kind: "TB",
    title: "Besuch aus Warschau",
    year: 1984,
    from: [jazz, soul],
    songs: 14,
    story: "Das Wunschprogramm der Gäste, am selben Abend geschnitten.",
  },
  {
    kind: "TB",
    title: "Leise Musik für laute Gespräche",
    year: 1985,
    from: [latin, jazz, folk],
    songs: 16,
    story: "Hat seinen Zweck immer erfüllt: Niemand erinnert sich an ein einziges Stück.",
  },
  {
    kind: "TB",
    title: "Letzte Aufnahme auf der großen Maschine",
    year: 1985,
    from: [rock, pop, folk, soul],
    songs: 18,
    story: "Danach kam der Kassettenrekorder, und das Wohnzimmer war plötzlich größer.",
  },

  {
    kind: "MD",
    title: "Erster Versuch mit der MiniDisc",
    year: 1997,
    from: [pop, rock, folk],
    songs: 15,
    story: "Die Titel sind von Hand eingetippt, mit zwei Tasten. Dauer: ein Wochenende.",
  },
  {
    kind: "MD",
    title: "Büro, leise",
    year: 1998,
    from: [jazz, classical],
    songs: 14,
    story: "Von montags bis donnerstags.",
  },
  {
    kind: "MD",
    title: "Büro, Freitag",
    year: 1998,
    from: [soul, latin, reggae],
    songs: 16,
    story: "Ab 14 Uhr.",
  },
  {
    kind: "MD",
    title: "Nachtzug nach Wien",
    year: 1999,
    from: [electronic, jazz],
    songs: 13,
    story: "Abfahrt 21:04, Liegewagen, oberes Bett.",
  },
  {
    kind: "MD",
    title: "Das letzte Jahr mit einer Eins vorn",
    year: 1999,
    from: [rock, pop],
    songs: 17,
    story: "Für das große Feuerwerk zusammengestellt und vor Aufregung im Auto vergessen.",
  },
  {
    kind: "MD",
    title: "Neujahrsmorgen",
    year: 2000,
    from: [folk, jazz],
    songs: 13,
    story: "Sehr leise überspielt.",
  },
  {
    kind: "MD",
    title: "Mittelmeer, einmal außen herum",
    year: 2001,
    from: ["Marisol Quintera", "Στέλιος Θεραβλής", "Bruna Falchetti", "Odile Vauclair", "Slavka Horvatinec"],
    songs: 17,
    story: "Die Reihenfolge stimmt nicht mit der Landkarte überein, aber mit der Stimmung.",
  },
  {
    kind: "MD",
    title: "Blues für Regentage",
    year: 2002,
    from: [blues, soul],
    songs: 14,
    story: "In diesem Sommer fast durchgespielt.",
  },
  {
    kind: "MD",
    title: "Rotwein und Gitarren",
    year: 2002,
    from: ["Teresa Almofala", "Στέλιος Θεραβλής", "Esperança Moural", "Marisol Quintera"],
    songs: 15,
    story: "Mit passender Flaschenempfehlung auf der Rückseite, leider unleserlich.",
  },
  {
    kind: "MD",
    title: "Vierzigster Geburtstag, Tanzfläche",
    year: 2003,
    from: ["Bruna Falchetti", "Gina Valmare", "Telefon Nr. 5", "Stellwerk 12", soul, latin, reggae],
    songs: 17,
    story: "Um elf tanzten alle. Um zwölf saßen alle.",
  },
  {
    kind: "MD",
    title: "Nordwärts",
    year: 2004,
    from: [
      "Halvard Sund & Norrlys",
      "Nordlichter-Chor Flensholm",
      "De Zolderkamer",
      "Trio Lindqvist–Marek–Oru",
    ],
    songs: 14,
    story: "Für die Fähre nach Trelleborg, Deck 7, windgeschützte Seite.",
  },
  {
    kind: "MD",
    title: "Rückbank",
    year: 2006,
    from: [children, "Kranichzug", "De Zolderkamer"],
    songs: 14,
    story: "Die Eltern können jede Strophe. Die Kinder wollten irgendwann lieber Stille.",
  },
  {
    kind: "MD",
    title: "Großes Kino zum Kochen",
    year: 2006,
    from: [film, classical],
    songs: 13,
    story: "Die Verfolgungsjagd passt genau zum Zwiebelschneiden.",
  },
  {
    kind: "MD",
    title: "Fahrradtour, fünf Tage, vier Platten",
    year: 2007,
    from: [rock, pop, folk],
    songs: 16,
    story: "Gemeint sind die Reifen.",
  },
  {
    kind: "MD",
    title: "Lieder ohne Worte, die man mitsingt",
    year: 2007,
    from: [jazz, electronic, film],
    songs: 13,
    story: "Ein Abend mit dem Nachbarn, zwei Kisten Platten und einer Thermoskanne.",
  },
  {
    kind: "MD",
    title: "Die letzte leere MiniDisc",
    year: 2008,
    from: [pop, rock, folk, jazz, soul, latin],
    songs: 17,
    story: "Lange aufgehoben für etwas Besonderes. Dann war es ein ganz normaler Dienstag.",
  },
];
