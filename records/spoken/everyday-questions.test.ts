/*
 * Asks everyday questions in eight languages of one small collection and checks which media are
 * found. Each question goes through `parseVoiceQuery`, and what that returns steers
 * `searchRecords`; the ids of the hits are compared with the ids written beside the question. All
 * tests read the same records, so a medium added to `shelves` can become a further hit for many
 * questions at once. The collection holds near misses on purpose of the questions: an artist
 * called only "Simon" beside the pair, and a Beethoven symphony on shelf 9 beside his Symphonie
 * Nr. 9.
 */
import { describe, expect, test } from "vitest";
import type { MediaRecord } from "../record";
import { searchRecords } from "../search";
import { medium } from "../testing/media";
import { parseVoiceQuery } from "./query";

/** By what the questions call them: kind, artist, title, year, songs and shelf. */
const shelves: Record<
  string,
  [kind: MediaRecord["kind"], artist: string, title: string, year: string, songs: string, shelf: string]
> = {
  simon: ["CD", "Simon & Garfunkel", "Bookends", "1968", "America|Mrs. Robinson", "3"],
  solo: ["CD", "Simon", "Alone", "1990", "Morning", "8"],
  kool: ["Schallplatte", "Kool & the Gang", "Emergency", "1984", "Cherish|Fresh", "3"],
  earth: ["Schallplatte", "Earth, Wind & Fire", "I Am", "1979", "Boogie Wonderland", "4"],
  pompoes: ["Schallplatte", "Udo Lindenberg", "Ball Pompös", "1974", "Cowboy Rocker", "4"],
  horizont: ["CD", "Udo Lindenberg", "Horizont", "1986", "Mensch", "5"],
  nevermind: ["CD", "Nirvana", "Nevermind", "1991", "Lithium", "5"],
  ninth: ["CD", "Ludwig van Beethoven", "Symphonie Nr. 9", "1989", "Ode an die Freude", "6"],
  fifth: ["CD", "Ludwig van Beethoven", "Symphonie Nr. 5", "1975", "Andante", "9"],
  tape: ["MC", "Nena", "Fragezeichen", "1984", "Rette mich", "6"],
  titanic: ["VC", "James Cameron", "Titanic", "1997", "", "7"],
  rose: ["Buch", "Umberto Eco", "Der Name der Rose", "1980", "", "7"],
};
/**
 * The key in `shelves` becomes the medium's id, which is what the answers name. Songs are parted
 * by "|": "Cherish|Fresh" gives two tracks. Splitting an empty text gives one empty piece, and the
 * filter takes it away, so the film and the book have no tracks instead of one without a title.
 */
const records = Object.entries(shelves).map(([id, [kind, artist, title, year, songs, shelf]]) =>
  medium(id, {
    kind,
    artist,
    title,
    year,
    shelf,
    tracks: songs
      .split("|")
      .filter(Boolean)
      .map((song) => ({ title: song, position: "1", duration: "" })),
  }),
);

/** What people ask who look for a pair, for films, in a shelf, for somebody's albums, before a year and so on. */
const languages: Record<string, Record<string, string>> = {
  German: {
    "Was habe ich von Simon und Garfunkel?": "simon",
    "Habe ich etwas von Kool and the Gang?": "kool",
    "Was habe ich von Earth, Wind und Fire?": "earth",
    "Welche Filme habe ich?": "titanic",
    "Welche Filme habe ich aus den Neunzigern?": "titanic",
    "Welche Filme habe ich von James Cameron?": "titanic",
    "Was steht in Regal 3?": "simon kool",
    "Welche Lindenberg-Alben habe ich?": "pompoes horizont",
    "Welche Platten habe ich vor 1980?": "earth pompoes",
    "Was ist neuer als 1990?": "nevermind titanic",
    "Wo ist Lindenbergs Horizont?": "horizont",
    "Welche CDs sind vor 1980 erschienen?": "simon fifth",
    "Was habe ich nach 1990?": "nevermind titanic",
    "Was habe ich von 1984 bis 1986?": "kool horizont tape",
    "Wann ist Nevermind erschienen?": "nevermind",
    "Wann kam Nevermind raus?": "nevermind",
    "Welche Bänder habe ich?": "tape",
    "Wo steht Beethovens Neunte?": "ninth",
  },
  English: {
    "What do I have by Simon and Garfunkel?": "simon",
    "Do I have anything by Earth, Wind and Fire?": "earth",
    "Which movies do I have?": "titanic",
    "What films do I have from the nineties?": "titanic",
    "What is on shelf 3?": "simon kool",
    "Show me my Lindenberg albums": "pompoes horizont",
    "Which records do I have from before 1980?": "earth pompoes",
    "What do I have from after 1990?": "nevermind titanic",
    "What do I have between 1984 and 1986?": "kool horizont tape",
    "When did Nevermind come out?": "nevermind",
    "Which tapes do I have?": "tape",
    "Where is Beethoven's Ninth?": "ninth",
  },
  Dutch: {
    "Wat heb ik van Simon en Garfunkel?": "simon",
    "Welke films heb ik?": "titanic",
    "Wat staat er op plank 3?": "simon kool",
    "Welke Lindenberg-albums heb ik?": "pompoes horizont",
    "Welke platen heb ik van voor 1980?": "earth pompoes",
    "Wat heb ik van na 1990?": "nevermind titanic",
    "Wanneer kwam Nevermind uit?": "nevermind",
    "Welke bandjes heb ik?": "tape",
    "Waar staat Beethovens Negende?": "ninth",
  },
  French: {
    "Qu'est-ce que j'ai de Simon et Garfunkel ?": "simon",
    "Quels films ai-je ?": "titanic",
    "Qu'est-ce qu'il y a sur l'étagère 3 ?": "simon kool",
    "Quels albums de Lindenberg ai-je ?": "pompoes horizont",
    "Quels vinyles ai-je d'avant 1980 ?": "earth pompoes",
    "Qu'est-ce que j'ai après 1990 ?": "nevermind titanic",
    "Quand est sorti Nevermind ?": "nevermind",
    "Quelles cassettes ai-je ?": "tape",
    "Où est la Neuvième de Beethoven ?": "ninth",
  },
  Spanish: {
    "¿Qué tengo de Simon y Garfunkel?": "simon",
    "¿Qué películas tengo?": "titanic",
    "¿Qué hay en la estantería 3?": "simon kool",
    "¿Qué álbumes de Lindenberg tengo?": "pompoes horizont",
    "¿Qué vinilos tengo de antes de 1980?": "earth pompoes",
    "¿Qué tengo después de 1990?": "nevermind titanic",
    "¿Cuándo salió Nevermind?": "nevermind",
    "¿Qué cintas tengo?": "tape",
    "¿Dónde está la Novena de Beethoven?": "ninth",
  },
  Portuguese: {
    "O que tenho de Simon e Garfunkel?": "simon",
    "Que filmes tenho?": "titanic",
    "O que está na prateleira 3?": "simon kool",
    "Que álbuns do Lindenberg tenho?": "pompoes horizont",
    "Que vinis tenho de antes de 1980?": "earth pompoes",
    "O que tenho depois de 1990?": "nevermind titanic",
    "Quando saiu Nevermind?": "nevermind",
    "Que fitas tenho?": "tape",
    "Onde está a Nona de Beethoven?": "ninth",
  },
  Russian: {
    "Что у меня есть из Simon и Garfunkel?": "simon",
    "Какие фильмы у меня есть?": "titanic",
    "Что стоит на полке 3?": "simon kool",
    "Какие альбомы Lindenberg у меня есть?": "pompoes horizont",
    "Какие пластинки до 1980 года у меня есть?": "earth pompoes",
    "Что у меня есть после 1990 года?": "nevermind titanic",
    "Когда вышел Nevermind?": "nevermind",
    "Какие кассеты у меня есть?": "tape",
    "Где Девятая Beethoven?": "ninth",
  },
  Greek: {
    "Τι έχω από Simon και Garfunkel;": "simon",
    "Ποιες ταινίες έχω;": "titanic",
    "Τι υπάρχει στο ράφι 3;": "simon kool",
    "Ποια άλμπουμ του Lindenberg έχω;": "pompoes horizont",
    "Ποια βινύλια έχω πριν από το 1980;": "earth pompoes",
    "Τι έχω μετά το 1990;": "nevermind titanic",
    "Πότε βγήκε το Nevermind;": "nevermind",
    "Ποιες κασέτες έχω;": "tape",
    "Πού είναι η Ενάτη του Beethoven;": "ninth",
  },
};

// One group for each language, named by its key; the callback needs only the questions. A new
// language or question is just a further entry above. Since questions are object keys, a language
// can hold the same wording only once.
describe.each(Object.entries(languages))("everyday questions in %s", (_, questions) => {
  // The question itself is the name of the test, so a failure shows the wording that wasn't
  // understood.
  test.each(Object.entries(questions))("%s", (question, answer) => {
    // The records go to the parser as well as the question. Its result is used twice below:
    // `query` is the text to search for, and the whole object is handed on as the options of the
    // search. A question passes only if both steps work together, so a failure here can come from
    // either.
    const asked = parseVoiceQuery(question, records);
    // The years test the limits. After 1990 means 1991 and 1997 but not "Alone" from 1990, while
    // 1984 to 1986 includes both ends. Records before 1980 are those of 1979 and 1974; "Bookends"
    // from 1968 is left out there because it is a CD.
    const found = searchRecords(records, asked.query, asked).map(({ id }) => id);
    // Both sides are sorted, so the order of the hits doesn't matter, but the set must match
    // exactly: a missing id fails, and so does one too many. "simon kool" becomes "kool simon" on
    // both sides. An empty answer would stand for no hits, as both sides would then be empty
    // texts.
    expect(found.sort().join(" ")).toBe(answer.split(" ").sort().join(" "));
  });
});
