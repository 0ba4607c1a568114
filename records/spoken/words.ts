/**
 * What people say when they ask for a medium, in the eight languages of the interface. The words are written as one
 * writes them and compared folded.
 */
import { foldPlain } from "../../shared/text";
import type { MediaKind } from "../kinds";
import { smallTalk } from "./small-talk";

/** A dictation writes the letters of a kind in many ways. */
export const spokenMediaKinds: Readonly<Record<MediaKind, readonly string[]>> = {
  VC: list(`
    VC, V C, VHS, Videokassette, Videokassetten, video cassette, videotape, cassettes vidéo, videocassetta,
    videocasete, videocassete, видеокассета, видеокассету, видеокассете, βιντεοκασέτα, βιντεοκασέτες`),
  Buch: list(`
    Buch, Bücher, Comic, Comics, Taschenbuch, LTB, book, books, boek, boeken, livre, livres, libro, libros, livro,
    livros, книга, книги, книгу, книге, книг, βιβλίο, βιβλία`),
  CD: list(`
    CD, CDs, C D, compact disc, compact disk, compactdisc, compactdisk, Kompaktdisk, Kompaktdisc, Kompaktdiscs, Zeh Deh, Zeh De,
    Ce De, Ce Di, Cede, Cedee, See Dee, Cee Dee, Si Di, disque compact, disques compacts, Cé Dé, Sé Dé, disco compacto,
    discos compactos, Cé Dê,
    компакт диск, компакт диске, компактдиск, Си Ди, Сиди, ЦД, СД, Си Дэ, Σι Ντι, Σιντι`),
  Schallplatte: list(`
    LP, LPs, L P, El Pe, El Pee, El Pi, Elle Pé, Έλ Πί, Эл Пи, Vinyl, Vinylplatte, Schallplatte, Schallplatten, Platte,
    Platten, vinyl record, record, records, long play, long playing record, plaat, platen, grammofoonplaat, vinyle,
    vinyles, disque vinyle, microsillon, 33 tours, trente trois tours, vinilo, vinilos, disco de vinilo, vinil, vinis,
    disco de vinil, пластинка, пластинки, пластинку, пластинке, пластинках, пластинок, винил, виниле, виниловая пластинка, βινύλιο,
    βινύλια, δίσκος βινυλίου`),
  MC: list(`
    MC, M C, Em Ce, Em See, Em Cee, Em Zeh, Em Ze, Eme Ce, Eme Cê, Musikkassette, Musikkassetten, Kassette, Kassetten,
    Tonbandkassette, music cassette, audio cassette, compact cassette, cassette, cassettes, muziekcassette,
    muziekcassettes, cassette audio, cassette de musique, casete, casetes, cassete, cassetes, fita cassete,
    cinta de casete, аудиокассета, аудиокассеты, кассета, кассеты, кассету, кассете, кассетах, кассет, Эм Си, Эм Цэ, МС, κασέτα,
    κασέτες, Εμ Σι`),
  TB: list(`
    TB, T B, Te Be, Tee Bee, Tee Be, Té Bé, Tê Bê, Tonband, Tonbänder, Spulentonband, Tonbandspule, reel to reel,
    reel to reel tape, open reel, open reel tape, tape reel, spoelenband, spoelband, bandspoel, bande magnétique,
    bande sur bobine, bande à bobine, bande en bobine, bobine, cinta de bobina, cinta de carrete, cinta de carrete abierto,
    fita de bobina, fita de rolo, магнитная лента, магнитной ленте, бобина, бобине, катушечная лента, Тэ Бэ, Ти Би, ТБ,
    μαγνητοταινία, ταινία ανοικτής μπομπίνας, Τι Μπι`),
  MD: list(`
    MD, M D, Em De, Em Deh, Em Dee, Eme De, Eme Dê, MiniDisc, MiniDiscs, MiniDisk, MiniDisks, mini disc, mini disk,
    mini disque, minidisque, mini disco, minidisco, минидиск, минидиске, мини диск, Эм Ди, Эм Дэ, МД, μίνι ντισκ,
    μινιντισκ, μίνι δίσκος, μινιδίσκος, Εμ Ντι`),
};

/**
 * Words of questions that leave open which kind is meant, or may belong to a title. The first of the kinds counts that
 * the collection has.
 */
export const looseKinds: readonly {
  words: readonly string[];
  kinds: readonly [MediaKind, ...MediaKind[]];
}[] = [
  {
    words: list(`
      Film, Filme, Filmen, Spielfilme, Videos, movie, movies, films, película, películas, filme, filmes, vídeos, фильм, фильмы,
      фильмов, ταινία, ταινίες`),
    kinds: ["VC"],
  },
  {
    words: list("Bänder, Tapes, tape, bandje, bandjes, bandes, cinta, cintas, fita, fitas, плёнки, плёнка"),
    kinds: ["MC", "TB"],
  },
];

/** An answer with one of them names no kind. */
export const negationWords = list(`
  nicht, kein, keine, keinen, keiner, keines, keinerlei, ohne, weder, not, no, nope, never, neither, without, dont, isnt,
  arent, doesnt, niet, geen, nooit, zonder, pas, non, sans, ni, aucun, aucune, jamais, sin, ningún, ninguna, nunca, não,
  nem, sem, не, нет, ни, без, όχι, δεν, δε, μη, μην, ούτε, χωρίς`);
export const hedgeWords = list(
  "vielleicht, maybe, perhaps, misschien, peut être, quizá, quizás, talvez, возможно, наверное, ίσως",
);

export const shelfWords = list(`
  Regalfach, Regal, Fach, shelf, compartment, vak, plank, casier, étagère, compartiment, estante, estantería, compartimento,
  prateleira, полка, полке, полки, полку, ячейка, ячейке, ячейки, ράφι, θήκη`);
export const positionWords = list(
  "Platznummer, Platz, position, slot, plaats, posición, posição, позиция, позиции, место, месте, θέση",
);
/** They may stand before a number, and after a shelf they mean the place in it. */
export const numberNames = list("Nummer, number, nummer, numéro, número, номер, νούμερο, αριθμός, αριθμό");

/** One to twenty. */
const counting = [
  `eins, zwei, drei, vier, fünf, sechs, sieben, acht, neun, zehn, elf, zwölf, dreizehn, vierzehn, fünfzehn, sechzehn,
    siebzehn, achtzehn, neunzehn, zwanzig`,
  `one, two, three, four, five, six, seven, eight, nine, ten, eleven, twelve, thirteen, fourteen, fifteen, sixteen,
    seventeen, eighteen, nineteen, twenty`,
  `een, twee, drie, vier, vijf, zes, zeven, acht, negen, tien, elf, twaalf, dertien, veertien, vijftien, zestien,
    zeventien, achttien, negentien, twintig`,
  `un, deux, trois, quatre, cinq, six, sept, huit, neuf, dix, onze, douze, treize, quatorze, quinze, seize, dix sept,
    dix huit, dix neuf, vingt`,
  `uno, dos, tres, cuatro, cinco, seis, siete, ocho, nueve, diez, once, doce, trece, catorce, quince, dieciséis,
    diecisiete, dieciocho, diecinueve, veinte`,
  `um, dois, três, quatro, cinco, seis, sete, oito, nove, dez, onze, doze, treze, catorze, quinze, dezasseis, dezassete,
    dezoito, dezanove, vinte`,
  `один, два, три, четыре, пять, шесть, семь, восемь, девять, десять, одиннадцать, двенадцать, тринадцать, четырнадцать,
    пятнадцать, шестнадцать, семнадцать, восемнадцать, девятнадцать, двадцать`,
  `ένα, δύο, τρία, τέσσερα, πέντε, έξι, επτά, οκτώ, εννέα, δέκα, έντεκα, δώδεκα, δεκατρία, δεκατέσσερα, δεκαπέντε, δεκαέξι,
    δεκαεπτά, δεκαοκτώ, δεκαεννέα, είκοσι`,
];
export const numberWords: ReadonlyMap<string, string> = new Map([
  ...["null", "zero", "ноль", "μηδέν"].map((word) => [foldPlain(word), "0"] as const),
  ...["ein", "eine", "une", "una", "uma", "одна", "μία"].map((word) => [foldPlain(word), "1"] as const),
  ...["duas", "две", "δυο"].map((word) => [foldPlain(word), "2"] as const),
  ...["εφτά", "οχτώ", "εννιά"].map((word, index) => [foldPlain(word), String(index + 7)] as const),
  ...counting.flatMap((words) =>
    list(words).map((word, index) => [foldPlain(word), String(index + 1)] as const),
  ),
]);

/** What symphonies are called, from the first on. */
export const ordinals: readonly string[][] = [
  "Erste, Zweite, Dritte, Vierte, Fünfte, Sechste, Siebte, Achte, Neunte",
  "First, Second, Third, Fourth, Fifth, Sixth, Seventh, Eighth, Ninth",
  "Eerste, Tweede, Derde, Vierde, Vijfde, Zesde, Zevende, Achtste, Negende",
  "Première, Deuxième, Troisième, Quatrième, Cinquième, Sixième, Septième, Huitième, Neuvième",
  "Primera, Segunda, Tercera, Cuarta, Quinta, Sexta, Séptima, Octava, Novena",
  "Primeira, Segunda, Terceira, Quarta, Quinta, Sexta, Sétima, Oitava, Nona",
  "Первая, Вторая, Третья, Четвёртая, Пятая, Шестая, Седьмая, Восьмая, Девятая",
  "Πρώτη, Δεύτερη, Τρίτη, Τέταρτη, Πέμπτη, Έκτη, Έβδομη, Όγδοη, Ενάτη",
].map(list);

interface DecadePhrases {
  /** With a star for what names the decade. */
  phrases: readonly string[];
  /** One decade after the other. */
  names: readonly string[];
  first: number;
}

const numberedDecades = list(`
  *er, *ern, *s, * s, *х, * х, * е, jaren *, années *, años *, los *, década de *, década de los *, δεκαετία του *,
  δεκαετίας του *, του *`);

export const decadePhrases: readonly DecadePhrases[] = [
  ["*, *n", "Zwanziger, Dreißiger, Vierziger, Fünfziger, Sechziger, Siebziger, Achtziger, Neunziger"],
  ["*", "twenties, thirties, forties, fifties, sixties, seventies, eighties, nineties"],
  ["jaren *, *er jaren", "twintig, dertig, veertig, vijftig, zestig, zeventig, tachtig, negentig"],
  [
    "années *, années *s",
    "vingt, trente, quarante, cinquante, soixante, soixante dix, quatre vingt, quatre vingt dix",
  ],
  [
    "años *, los *, década de los *",
    "veinte, treinta, cuarenta, cincuenta, sesenta, setenta, ochenta, noventa",
  ],
  ["anos *, década de *", "vinte, trinta, quarenta, cinquenta, sessenta, setenta, oitenta, noventa"],
  ["*ых, *ые", "двадцат, тридцат, сороков, пятидесят, шестидесят, семидесят, восьмидесят, девяност"],
  [
    "δεκαετία του *, δεκαετίας του *",
    "είκοσι, τριάντα, σαράντα, πενήντα, εξήντα, εβδομήντα, ογδόντα, ενενήντα",
  ],
]
  .map(([phrases = "", names = ""]) => ({ phrases: list(phrases), names: list(names), first: 1920 }))
  .concat(
    { phrases: numberedDecades, names: list("20, 30, 40, 50, 60, 70, 80, 90"), first: 1920 },
    {
      phrases: numberedDecades,
      names: list("1920, 1930, 1940, 1950, 1960, 1970, 1980, 1990, 2000, 2010, 2020"),
      first: 1920,
    },
  );

/** What stands before a year that is asked for. */
export const timeWords = list(`
  von, vom, aus, im, in, from, of, by, van, uit, de, du, d, en, del, do, da, em, no, из, за, в, от, από, του, το, στο`);
export const yearWords = list(
  "Jahr, Jahre, year, jaar, année, an, año, ano, год, года, году, годов, έτος, έτους",
);

/** What stands before a year that isn't meant itself, and how far from it the years begin or end that are. */
export const spanWords: readonly { words: readonly string[]; first?: number; last?: number }[] = [
  {
    words: list(`
      vor, älter als, before, older than, voor, ouder dan, avant, plus vieux que, antes de, antes del, más antiguo que,
      antes do, mais antigo que, до, старше, πριν, πριν από, πριν το, παλιότερα από`),
    last: -1,
  },
  { words: list("bis, until, up to, tot, jusqu en, jusqu à, hasta, até, по, μέχρι, ως, έως"), last: 0 },
  {
    words: list(`
      nach, neuer als, after, newer than, na, nieuwer dan, après, plus récent que, después de, después del, más nuevo que,
      depois de, depois do, mais novo que, после, новее, μετά, μετά από, νεότερα από`),
    first: 1,
  },
  {
    words: list("seit, ab, since, sinds, vanaf, depuis, à partir de, desde, a partir de, начиная с"),
    first: 0,
  },
];
/** Before the first of two years, and between them. */
export const spanPairs = [
  ["zwischen, between, tussen, entre, между, μεταξύ", "und, and, en, et, y, e, и, και"],
  [
    "von, from, van, de, desde, от, с, από, από το",
    "bis, bis zu, to, until, tot, à, jusqu en, a, hasta, até, до, по, έως, ως, μέχρι, ως το, μέχρι το",
  ],
].map((pair) => pair.map(list)) as [before: string[], amid: string[]][];

/** Said before the question itself. */
export const leadIns = list(`
  weißt du, sag mir, sag mal, kannst du mir sagen, ich möchte wissen, do you know, tell me, can you tell me,
  could you tell me, weet je, kun je me zeggen, zeg eens, tu sais, sais tu, dis moi, sabes, dime, puedes decirme, diz me,
  podes dizer me, скажи, скажи мне, подскажи, ты не знаешь, не знаешь, ξέρεις, πες μου`);

/** How a question begins, as patterns of folded words. Where one begins with another, the longer one comes first. */
export const requestPhrases = [
  "(?:bitte )?wo (?:steht|stehen|ist|sind|finde ich|findest du|befindet sich|befinden sich|liegt|liegen|habe? ich)",
  "(?:in|auf|an) welche[mr] (?:regalfach|fach|regal|platz|stelle) (?:steht|stehen|ist|sind|liegt|liegen|finde ich)",
  "(?:bitte )?(?:ich )?(?:suche|such|finde|zeige? mir)",
  "(?:bitte )?kannst du (?:mir )?(?:zeigen|sagen|suchen|finden)",
  "(?:bitte )?welche (?:alben|lieder|titel|medien) (?:habe? ich|gibt es)",
  "(?:please )?(?:where (?:is|are|s|can i find|do i have|did i put)|search for|look for|show me|find|i a?m looking for)",
  "(?:in |on )?(?:which|what) (?:shelf|compartment|position) (?:is|are|has)",
  "what (?:kind|sort) of",
  "(?:please )?(?:can|could) you (?:find|show)",
  "waar (?:staat|staan|is|zijn|vind ik|ligt|liggen|heb ik)",
  "(?:in|op) welk (?:vak|plaats) (?:staat|staan|ligt|liggen|is|zijn)",
  "zoek|ik zoek|toon mij|laat (?:mij|me) zien",
  "ou (?:est|sont|puis je trouver|se trouvent?|est ce que j ai)",
  "dans quel (?:casier|compartiment) (?:est|sont|se trouvent?)",
  "trouve|chercher|cherche|je cherche|montre moi",
  "donde (?:estan|esta|puedo encontrar|se encuentra|tengo)",
  "en que (?:estante|compartimento) (?:estan|esta|tengo)",
  "buscar|buscame|busca|busco|muestrame",
  "onde (?:estao|esta|posso encontrar|se encontra|ficam?|tenho)",
  "em que (?:prateleira|estante|compartimento) (?:estao|esta|ficam?|tenho)",
  "procurar|procura|procuro|mostra me",
  "где (?:находится|находятся|стоит|стоят|лежит|лежат|у меня)",
  "(?:на какои полке|в какои ячеике) (?:стоит|стоят|лежит|лежат|находится)",
  "где|наиди|покажи|ищу",
  "που (?:ειναι|βρισκεται|βρισκονται|εχω)",
  "σε ποι[οα] (?:ραφι|θηκη) (?:ειναι|βρισκεται|βρισκονται|εχω)",
  "βρες|δειξε μου|ψαχνω",
  "wo|where|waar",
];

/** Dropped from the beginning of what is left. */
export const fillerWords = list(`
  bitte, please, mir, me, moi, der, das, die, den, dem, ein, eine, einen, the, that, this, a, an, le, la, les, l, un, une, el, los, las, o,
  os, as, het, de, alle, all, alles, Hauptdarsteller, Autor, author, Lied, Liedtitel, Titel, song, track, album, Alben, VC,
  Videokassette, video, Film, Buch, Bücher, Comic, Comics, CD, LP, Schallplatte, Platte, Musikkassette, Kassette, Tonband,
  MiniDisc, musique, chanson, canción, canção, песню, песня, альбом, τραγούδι, άλμπουμ, το, τα, τη, την, τον, η, ο, μου, мне,
  dat, nummer, disc, disque, disco, диск, δίσκος, δίσκο`);

/** Said without a meaning, or left behind by a kind or a place that was taken out; dropped from both ends. */
export const looseWords = list(`
  äh, ähm, hm, also, mal, denn, eigentlich, noch, bloß, nochmal, auf, in, im, als, um, uh, er, well, on, nou, eens, eigenlijk,
  ook, alweer, op, euh, bah, donc, déjà, dans, sur, en, pues, eh, bueno, este, como, sobre, pá, então, em, no, na, num, numa, ну, вот, э,
  а, же, на, в, λοιπόν, ε, σε, στο, στη, στην, ως`);
export const closingPhrases = list(`
  steht, stehen, ist, sind, liegt, liegen, hingestellt, hingelegt, is, are, stands, staat, staan, ligt, liggen, estão, está, fica,
  стоит, лежит, находится, είναι, βρίσκεται, bitte, please, in meiner Sammlung, in my collection, in mijn collectie, dans ma collection, en mi colección,
  na minha coleção, alstublieft, alsjeblieft, s il te plaît, s il vous plaît, por favor, faz favor, пожалуйста, παρακαλώ,
  в моей коллекции, στη συλλογή μου,
  habe ich, hab ich, haben wir, hast du, besitze ich, gibt es, gibt es da, do i have, do we have, have i got, do i own, are there,
  heb ik, hebben we, ai je, avons nous, est ce que j ai, tengo, tenemos, hay, tenho, temos, у меня есть, у меня, есть у меня,
  есть, έχω, έχουμε, υπάρχουν`);

export const questionWords = list(smallTalk);

/** Left alone, they count as nothing. */
export const emptyWords = list(`
  bitte, please, alle, all, alles, Lied, Titel, song, track, album, Alben, von, vom, by, door, par, de, del, por, от, από`);

/** An artist is known without it too. */
export const articleWords = list("the, der, die, das, den, dem, des, les, le, la, los, las, os, as, de, het");

/** No names, whatever the collection says. */
export const neverNames = list(
  `ich, du, mir, me, you, wo, where, bitte, please, find, suche, song, album, Lied, was, what, wat, que, quoi, что, τι`,
);

/** They stand between a title and its artist. */
export const byWords = list("von, vom, by, van, door, par, por, от, από");
/** So do these, but as often they belong to a title, so an artist of the collection has to follow. */
export const looseByWords = list(
  "de, del, du, d, do, da, dos, das, der, from, группы, группа, певца, певицы, του, της, των, τους",
);

export const albumCues = list("Album, albums, Alben, álbumes, álbuns, альбом, альбомы, άλμπουμ");
export const whichWords = list(`
  welche, welches, welchem, welchen, welcher, which, what, welk, welke, quel, quels, qué, que, каком, какой, какие, ποιο, ποια`);
export const songCues = list(`
  Lied, Liedtitel, Titel, song, track, nummer, liedje, chanson, canción, canção, песню, песня, τραγούδι`);

function list(words: string): string[] {
  return words.split(",").map((word) => word.trim());
}

/** Matches any of the phrases as whole words of a folded text. */
export function wordPattern(phrases: readonly string[], fold: (text: string) => string = foldPlain): string {
  const folded = [...new Set(phrases.map(fold))].sort((one, other) => other.length - one.length);
  return `(?<!\\S)(?:${folded.join("|")})(?!\\S)`;
}
