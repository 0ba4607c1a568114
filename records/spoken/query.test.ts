import { describe, expect, test } from "vitest";
import type { MediaRecord } from "../record";
import { searchRecords } from "../search";
import { medium } from "../testing/media";
import { parseSpokenMediaKind } from "./kinds";
import { parseVoiceQuery, type SpokenQuery } from "./query";

/** Shelf, position, artist, title and songs. */
const shelves: [
  kind: MediaRecord["kind"],
  shelf: string,
  position: string,
  artist: string,
  title: string,
  songs?: string,
][] = [
  ["CD", "12", "3", "The Beatles", "Abbey Road", "Come Together, Something, Here Comes the Sun"],
  ["Schallplatte", "B7", "1", "The Beatles", "Help!", "Help!, Yesterday"],
  ["CD", "12", "4", "Pink Floyd", "The Dark Side of the Moon", "Time, Money"],
  ["Schallplatte", "12", "5", "Michael Jackson", "Thriller", "Thriller, Beat It"],
  ["MC", "3", "7", "Bruce Springsteen", "Born to Run", "Thunder Road, Night"],
  ["TB", "A", "2", "Creedence Clearwater Revival", "Cosmo's Factory", "Travelin' Band"],
  ["MD", "A", "3", "Herbert Grönemeyer", "4630 Bochum", "Männer, Alkohol"],
  ["CD", "4", "1", "Wir sind Helden", "Von hier an blind", "Nur ein Wort"],
  ["CD", "4", "2", "Boudewijn de Groot", "Picknick", "Testament"],
  ["Schallplatte", "4", "3", "De Dijk", "Niemand in de stad", "Bloedend hart"],
  ["CD", "5", "1", "Édith Piaf", "L’intégrale", "La vie en rose, Non, je ne regrette rien"],
  ["Schallplatte", "5", "2", "Jacques Brel", "Les Marquises", "Jaurès"],
  ["CD", "6", "1", "Paco de Lucía", "Fuente y caudal", "Entre dos aguas"],
  ["Schallplatte", "6", "2", "Joaquín Sabina", "19 días y 500 noches", "Noches de boda"],
  ["CD", "7", "1", "Amália Rodrigues", "Busto", "Estranha forma de vida"],
  ["Schallplatte", "7", "2", "Chico Buarque", "Construção", "Cotidiano"],
  ["CD", "8", "1", "Кино", "Группа крови", "Война, Спокойная ночь"],
  ["Schallplatte", "8", "2", "Алла Пугачёва", "Зеркало души", "Арлекино"],
  ["CD", "9", "1", "Νάνα Μούσχουρη", "Χάρτινο το φεγγαράκι", "Μίλησέ μου"],
  ["Schallplatte", "9", "2", "Μίκης Θεοδωράκης", "Ρωμιοσύνη", "Της αγάπης αίματα"],
  ["Buch", "2", "1", "Umberto Eco", "Der Name der Rose"],
  ["VC", "2", "2", "James Cameron", "Titanic"],
  // Every large collection has songs and bands whose names are words of a question, or of other names.
  [
    "CD",
    "20",
    "1",
    "Moon",
    "The Book of Love",
    "Road, Alles, Die, Was, Vinyl, La, Time, Где, Que, Onde, Where, Waar",
  ],
];
const records = shelves.map(([kind, shelf, position, artist, title, songs = ""], index) =>
  medium(String(index), {
    kind,
    shelf,
    position,
    artist,
    title,
    tracks: songs.split(/, (?!je)/).map((song) => ({ title: song, position: "1", duration: "" })),
  }),
);

const nothing = { query: "", artist: "", track: "", album: "", kind: "all", shelf: "all", position: "" };
type Questions = Record<string, Partial<SpokenQuery>>;

const languages: Record<string, Questions> = {
  German: {
    "Wo steht Abbey Road?": { album: "abbey road" },
    "Äh, wo steht denn eigentlich die Abbey Road von den Beatles?": {
      album: "abbey road",
      artist: "beatles",
    },
    "Wo ist Dark Side of the Moon?": { query: "dark side of the moon" },
    "Wo sind die Kompaktdiscs von Pink Floyd?": { artist: "pink floyd", kind: "CD" },
    "Ich suche das Lied Yesterday": { track: "yesterday" },
    "Zeig mir bitte alles von Springsteen": { artist: "springsteen" },
    "Welche CDs habe ich von Pink Floyd?": { artist: "pink floyd", kind: "CD" },
    "Hab ich Thriller auf Vinyl?": { album: "thriller", kind: "Schallplatte" },
    "In welchem Fach steht denn Abbey Road?": { album: "abbey road" },
    "Kannst du mir sagen, wo ich Come Together hingestellt habe?": { track: "come together" },
    "Was steht in Fach zwölf?": { shelf: "12" },
    "Was steht im Regalfach 12 Platz 3?": { shelf: "12", position: "3" },
    "Wo steht Come Together auf Zeh Deh in Fach 12": { track: "come together", kind: "CD", shelf: "12" },
    "Bitte such mir das Album Von hier an blind": { album: "von hier an blind" },
    "Wo finde ich Männer von Grönemeyer": { track: "manner", artist: "gronemeyer" },
    "Wo steht das Buch Der Name der Rose?": { album: "der name der rose", kind: "Buch" },
    "Wo ist der Film Titanic auf VHS?": { album: "titanic", kind: "VC" },
    "Was liegt in Fach A Nummer 2": { shelf: "a", position: "2" },
    "Zeig mir alle Tonbänder von CCR in meiner Sammlung": { artist: "ccr", kind: "TB" },
  },
  English: {
    "Where is Abbey Road?": { album: "abbey road" },
    "Um, where's the album Abbey Road by the Beatles, please?": {
      album: "abbey road",
      artist: "the beatles",
    },
    "Find Born to Run": { album: "born to run" },
    "Show me everything by Pink Floyd": { artist: "pink floyd" },
    "I'm looking for the song Yesterday": { track: "yesterday" },
    "Do I have Thriller on vinyl?": { album: "thriller", kind: "Schallplatte" },
    "Do you know where Born to Run is?": { album: "born to run" },
    "What's on shelf twelve?": { shelf: "12" },
    "What is on shelf B 7 position 1": { shelf: "b7", position: "1" },
    "Where can I find Dark Side of the Moon on compact disc?": { query: "dark side of the moon", kind: "CD" },
    "Which C D do I have by Pink Floyd": { artist: "pink floyd", kind: "CD" },
    "Which see dee has Money by Pink Floyd": { track: "money", artist: "pink floyd", kind: "CD" },
    "Where is that Springsteen cassette?": { query: "springsteen", kind: "MC" },
    "Please show me Travelin' Band from Creedence Clearwater Revival": {
      track: "travelin band",
      artist: "creedence clearwater revival",
    },
    "Can you find Thunder Road": { track: "thunder road" },
    "Where is The Book of Love?": { album: "the book of love" },
    "Where are my Beatles records": { artist: "beatles", kind: "Schallplatte" },
  },
  Dutch: {
    "Waar staat Picknick?": { album: "picknick" },
    "Waar staat de cd van Boudewijn de Groot?": { artist: "boudewijn de groot", kind: "CD" },
    "Zoek Picknick van Boudewijn de Groot": { album: "picknick", artist: "boudewijn de groot" },
    "Laat me alles van De Dijk zien": { artist: "de dijk" },
    "Waar vind ik het album Abbey Road van de Beatles alsjeblieft": {
      album: "abbey road",
      artist: "beatles",
    },
    "Heb ik Thriller op vinyl?": { album: "thriller", kind: "Schallplatte" },
    "Weet je waar Picknick staat?": { album: "picknick" },
    "Wat staat er in vak twaalf?": { shelf: "12" },
    "Wat ligt er in vak 12 plaats 4": { shelf: "12", position: "4" },
    "Welke platen heb ik van De Dijk": { artist: "de dijk", kind: "Schallplatte" },
    "Waar is dat nummer Bloedend hart": { track: "bloedend hart" },
    "Waar is Money op compact disc": { track: "money", kind: "CD" },
    "Nou, waar is Born to Run eigenlijk": { album: "born to run" },
    "Zoek Yesterday": { track: "yesterday" },
    "Waar ligt de cassette van Springsteen?": { artist: "springsteen", kind: "MC" },
    "Welke see dee heb ik van Pink Floyd": { artist: "pink floyd", kind: "CD" },
    "Waar is Niemand in de stad": { album: "niemand in de stad" },
  },
  French: {
    "Où est Les Marquises ?": { album: "les marquises" },
    "Où se trouve l'album Les Marquises de Jacques Brel ?": {
      album: "les marquises",
      artist: "jacques brel",
    },
    "Cherche La vie en rose d'Édith Piaf": { track: "la vie en rose", artist: "edith piaf" },
    "Euh, où est Non, je ne regrette rien s'il te plaît": { track: "non je ne regrette rien" },
    "Montre-moi tous les CD de Pink Floyd": { artist: "pink floyd", kind: "CD" },
    "Quels disques compacts ai-je de Piaf": { artist: "piaf", kind: "CD" },
    "Tu sais où est le disque Les Marquises ?": { album: "les marquises" },
    "Qu'est-ce qu'il y a dans le casier douze ?": { shelf: "12" },
    "Qu'est-ce qui est dans le compartiment 12 position 3": { shelf: "12", position: "3" },
    "Est-ce que j'ai Thriller en vinyle ?": { album: "thriller", kind: "Schallplatte" },
    "Où est Money en cé dé": { track: "money", kind: "CD" },
    "Trouve la chanson Yesterday des Beatles": { track: "yesterday", artist: "beatles" },
    "Où sont mes cassettes de Springsteen": { artist: "springsteen", kind: "MC" },
    "Je cherche Abbey Road": { album: "abbey road" },
    "Où est le vinyle de Brel": { artist: "brel", kind: "Schallplatte" },
    "Où puis-je trouver Born to Run": { album: "born to run" },
  },
  Spanish: {
    "¿Dónde está Fuente y caudal?": { album: "fuente y caudal" },
    "¿Dónde está Entre dos aguas de Paco de Lucía?": { track: "entre dos aguas", artist: "paco de lucia" },
    "Busca los discos de Sabina": { artist: "sabina" },
    "Muéstrame todo de Pink Floyd por favor": { artist: "pink floyd" },
    "Pues, ¿dónde tengo el álbum Abbey Road de los Beatles?": { album: "abbey road", artist: "beatles" },
    "¿Qué hay en el estante doce?": { shelf: "12" },
    "¿Qué hay en el estante 12 posición 3?": { shelf: "12", position: "3" },
    "¿Tengo Thriller en vinilo?": { album: "thriller", kind: "Schallplatte" },
    "¿Dónde está la canción Yesterday?": { track: "yesterday" },
    "Busca Money en ce de": { track: "money", kind: "CD" },
    "¿Qué CD tengo de Paco de Lucía?": { artist: "paco de lucia", kind: "CD" },
    "¿Dónde está el disco compacto de Piaf?": { artist: "piaf", kind: "CD" },
    "Busco el casete de Springsteen": { artist: "springsteen", kind: "MC" },
    "¿Dónde está Noches de boda?": { track: "noches de boda" },
    "Buscar 500 noches": { query: "500 noches" },
  },
  Portuguese: {
    "Onde está o Busto?": { album: "busto" },
    "Onde está o disco Construção do Chico Buarque?": { album: "construcao", artist: "chico buarque" },
    "Procura Estranha forma de vida da Amália": { track: "estranha forma de vida", artist: "amalia" },
    "Mostra-me tudo dos Beatles": { artist: "beatles" },
    "Então, onde fica o álbum Abbey Road, por favor?": { album: "abbey road" },
    "O que há na prateleira doze?": { shelf: "12" },
    "O que está no compartimento 12 posição 3?": { shelf: "12", position: "3" },
    "Tenho o Thriller em vinil?": { album: "thriller", kind: "Schallplatte" },
    "Que CDs tenho da Amália Rodrigues?": { artist: "amalia rodrigues", kind: "CD" },
    "Onde está Money num cê dê": { track: "money", kind: "CD" },
    "Procuro a canção Yesterday": { track: "yesterday" },
    "Onde está o disco compacto do Paco de Lucía": { artist: "paco de lucia", kind: "CD" },
    "Onde posso encontrar a cassete do Springsteen": { artist: "springsteen", kind: "MC" },
    "Procurar Forma de vida": { query: "forma de vida" },
    "Onde estão os discos do Chico": { artist: "chico" },
  },
  Russian: {
    "Где стоит Группа крови?": { album: "группа крови" },
    "Где находится альбом Группа крови группы Кино?": { album: "группа крови", artist: "кино" },
    "Ну, найди мне песню Арлекино, пожалуйста": { track: "арлекино" },
    "Где у меня Abbey Road?": { album: "abbey road" },
    "Покажи всё от Pink Floyd": { artist: "pink floyd" },
    "Скажи, на какой полке стоит Зеркало души?": { album: "зеркало души" },
    "Что стоит на полке двенадцать?": { shelf: "12" },
    "Что лежит в ячейке 12 место 3": { shelf: "12", position: "3" },
    "Есть у меня Thriller на виниле?": { album: "thriller", kind: "Schallplatte" },
    "Где Money на си ди": { track: "money", kind: "CD" },
    "Какие СД у меня есть от Pink Floyd?": { artist: "pink floyd", kind: "CD" },
    "Где мой компакт-диск Группа крови": { album: "группа крови", kind: "CD" },
    "Найди пластинку Зеркало души": { album: "зеркало души", kind: "Schallplatte" },
    "Покажи пластинки Пугачёвой": { artist: "пугачева", kind: "Schallplatte" },
    "Где кассета Born to Run": { album: "born to run", kind: "MC" },
    "Ищу Yesterday": { track: "yesterday" },
  },
  Greek: {
    "Πού είναι η Ρωμιοσύνη;": { album: "ρωμιοσυνη" },
    "Πού βρίσκεται το άλμπουμ Ρωμιοσύνη του Θεοδωράκη;": { album: "ρωμιοσυνη", artist: "θεοδωρακης" },
    "Βρες μου το Χάρτινο το φεγγαράκι": { album: "χαρτινο το φεγγαρακι" },
    "Δείξε μου όλα από Pink Floyd": { artist: "pink floyd" },
    "Πού έχω το Abbey Road των Beatles, παρακαλώ;": { album: "abbey road", artist: "beatles" },
    "Σε ποιο ράφι είναι η Ρωμιοσύνη;": { album: "ρωμιοσυνη" },
    "Τι υπάρχει στο ράφι δώδεκα;": { shelf: "12" },
    "Τι είναι στη θήκη 12 θέση 3;": { shelf: "12", position: "3" },
    "Έχω το Thriller σε βινύλιο;": { album: "thriller", kind: "Schallplatte" },
    "Πού είναι το τραγούδι Yesterday;": { track: "yesterday" },
    "Πού είναι το Money σε σι ντι": { track: "money", kind: "CD" },
    "Ποια CD έχω από Νάνα Μούσχουρη;": { artist: "νανα μουσχουρη", kind: "CD" },
    "Ψάχνω το σιντί της Μούσχουρη": { artist: "μουσχουρη", kind: "CD" },
    "Βρες την κασέτα Born to Run": { album: "born to run", kind: "MC" },
    "Λοιπόν, πού είναι το Picknick": { album: "picknick" },
    "Πού είναι το φεγγαράκι": { query: "φεγγαρακι" },
  },
};

describe.each(Object.entries(languages))("a question in %s", (_, questions) => {
  test.each(Object.entries(questions))("%s", (question, search) => {
    const asked = parseVoiceQuery(question, records);
    expect(asked).toEqual({ ...nothing, ...search });
    expect(searchRecords(records, asked.query, asked)).not.toEqual([]);
  });
});

test.each<[answer: string, kind: MediaRecord["kind"] | undefined]>([
  ["Eine Kassette, bitte", "MC"],
  ["C.D.", "CD"],
  ["видеокассета", "VC"],
  // A video cassette is no cassette.
  ["video cassette", "VC"],
  ["μίνι δίσκος", "MD"],
  ["keine CD", undefined],
  ["it isn't a record", undefined],
  ["peut-être un vinyle", undefined],
  ["CD oder LP", undefined],
  ["Platz", undefined],
  ["", undefined],
])("the answer %j names the kind %s", (answer, kind) => {
  expect(parseSpokenMediaKind(answer)).toBe(kind);
});

test("what names nothing is looked for as it was said, and the word for stopping is not", () => {
  expect(parseVoiceQuery("Bitte!", records)).toEqual({ ...nothing, query: "bitte" });
  expect(parseVoiceQuery("Abbruch.", records)).toEqual(nothing);
  expect(parseVoiceQuery("Wo steht Kind of Blue bitte", [])).toEqual({ ...nothing, query: "kind of blue" });
});
