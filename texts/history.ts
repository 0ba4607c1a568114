/** How the program and its sister for telephones came about, as both tell it in the user's language. */
import { LANGUAGES, type Language } from "../shared/languages";
import type { TextRow } from "./define";
import { dictionaryPositions } from "./read";

/**
 * The two keys under which levels and productLabels are filed. Both are records over this union,
 * so a third product added here stops compiling until it has its three id lists and its label. The
 * test does not follow by itself: it names kf and diz in its own table, where a new product has to
 * be added by hand. "both" stays out of the union because no id list is stored under it;
 * HistoryEntry admits it separately. historyEntries takes this type too, so a caller asks for one
 * product at a time, not for a joint history.
 */
type HistoryProduct = "kf" | "diz";

/**
 * One step of the story, stored once even when both products tell it. h01, for example, stands in
 * all six id lists, yet there is a single object for it, and historyEntries hands out that object
 * rather than a copy. A field changed at run time would therefore show up in every later result:
 * id and date are not readonly, and the readonly on text is checked by the compiler alone. Treat
 * an entry as fixed once entry() has built it.
 */
interface HistoryEntry {
  /**
   * The link between an entry and the id lists in levels, compared as a whole string in which
   * upper and lower case count. It must be unique among the entries, because historyEntries tests
   * each entry on its own: two entries with the id h05 would both be told for kf. The compiler
   * sees a plain string, so renaming an id means changing it at the entry and in each list that
   * names it; for h10 these are six lists. If only the entry is renamed, it drops out of the
   * results without an error at run time.
   */
  id: string;
  /** As it is shown: a day, a range of days, or a day with a version. */
  date: string;
  /**
   * How the entry is marked, which is separate from where it is told: historyEntries does not read
   * this field, the id lists alone decide. h12 has no mark and still appears for kf at the two
   * longer levels, because its id is in those lists. Changing a mark from kf to both would thus
   * not bring an entry into the history of diz; its id has to be added there as well. The marks
   * that are set agree with the lists: kf entries occur under kf alone, diz entries under diz
   * alone, and those marked both occur under each.
   */
  product?: HistoryProduct | "both";
  /**
   * The record has a text for each language, so a caller can index it by language without a
   * fallback. entry() gives that promise and the compiler takes it on trust, because the record is
   * assembled at run time and then cast. It holds as long as LANGUAGES, the dictionary positions
   * and the row of texts fit together. A further language needs its text in each of the twenty
   * entry() calls, at the same position in all of them.
   */
  text: Readonly<Record<Language, string>>;
}

/**
 * Describes one source text by id, version and name. The references are literals inside the
 * document, and nothing in this module opens or loads what they name. historyEntries works from
 * entries and levels alone, so editing a reference changes nothing in the story that is told, and
 * a change to the story does not update a reference.
 */
interface SourceReference {
  /**
   * A plain string to the compiler, with no check that anything exists under it. The two ids in
   * use differ only in their ending, 01 for the whole and 02 for the summary, so they run in the
   * same order as the places in sourceReferences. Keep that in mind when editing one of them,
   * since a mix-up would compile.
   */
  libraryFileId: string;
  /**
   * null stands for a source that has no version, as with the summary, while the whole text has
   * "3". The field is not optional, so leaving it out is a compile error and the absence has to be
   * written down. Because it is a string, it must be converted before two versions are compared by
   * size: as text, "10" sorts before "3".
   */
  version: string | null;
  /**
   * The file name with its ending. It is one string for all languages, unlike the texts of an
   * entry, so it stays German whatever language the user has chosen. The two names in use begin
   * alike and differ by one added word before the ending.
   */
  name: string;
}

/**
 * The ids told at one level. The order in a list does not steer the output: with ["h02", "h01"]
 * historyEntries would still return h01 first, because it walks through the entries. Keep the
 * lists in entry order all the same, since the test compares them with the result one by one. An
 * id written twice would be told once and an unknown id not at all; in both cases the list is
 * longer than the result and the test fails. The type does not tie the strings to existing
 * entries, so a typing error compiles.
 */
type Ids = readonly string[];

/**
 * Keeps the wording and the choice of entries apart: entries holds each text once, levels holds
 * only ids, and the two are joined by id when a history is asked for. A corrected sentence
 * therefore reaches both products and all levels at once. Adding to the story takes two edits, the
 * entry itself and its id in each list that should tell it. With the first edit alone the code
 * compiles, the test passes, and the entry is not shown anywhere.
 */
interface DevelopmentHistory {
  /**
   * A literal type with a single permitted value, so type and constant can only change together;
   * editing one of them alone stops the compiler. The ending 1010 also stands in the name of the
   * exported constant, but nothing ties the two, and a rename has to cover both by hand.
   */
  format: "KFDevelopmentHistory1010";
  /**
   * Fixed to the number 1 by the type, so raising it means editing this line as well as the value.
   * It is a number, whereas the version of a source is a string or null, and it is independent of
   * the program versions that some entries show behind their day.
   */
  schemaVersion: 1;
  /**
   * A day written year first with hyphens, whereas the entries write theirs day first with dots.
   * It names the same day as h01, the first entry, but the two notations differ, so comparing the
   * strings directly would not find them equal. Neither is derived from the other: if the story is
   * given an earlier beginning, both this value and the entries have to be changed.
   */
  sourceStart: string;
  /**
   * The place decides the role, the whole text at index 0 and the summary at index 1. The names in
   * the tuple type are labels for the reader and do not exist at run time, and both places have
   * the same type, so swapped references would compile. The length is fixed at two: a missing or a
   * third reference is a compile error, and code that takes the tuple apart gets both without a
   * check for undefined.
   */
  sourceReferences: readonly [whole: SourceReference, summary: SourceReference];
  /** The entries of each product: short, overview and detailed. */
  levels: Readonly<Record<HistoryProduct, readonly [Ids, Ids, Ids]>>;
  /**
   * The order here is the order of telling, for both products and at every level, because
   * historyEntries filters this list and does not sort it. It is kept by hand from the earliest to
   * the latest. The date strings could not replace it: sorted as text, h03, whose date begins with
   * 01, would land before h01, whose date begins with 30, although it happened later. A new entry
   * goes to its place in time, and its id to the matching place in the lists. The last two entries
   * share a day but belong to different products, so their mutual order shows in neither history.
   */
  entries: readonly HistoryEntry[];
}

/**
 * Turns one row of texts into an entry whose texts are found by language. The texts come last
 * because a rest parameter has to, so an entry without a product must pass undefined explicitly;
 * otherwise its first text would move into the place of product, which the compiler rejects.
 * Unlike the rows given to defineKeyedTexts, this row has no key in front, as the id is a
 * parameter of its own. The texts are matched by position alone: German, English, Dutch, French,
 * Spanish, Portuguese, Russian, Greek. Two swapped translations are both strings, so neither the
 * compiler nor the test notices them.
 */
function entry(id: string, date: string, product: HistoryEntry["product"], ...texts: TextRow): HistoryEntry {
  // Pairs each language with its text. dictionaryPositions does not count the first text of the
  // row, so 1 is added to reach the index in the whole row: position 0 gives texts[1], the English
  // one, and position 6 gives texts[7], the Greek one. A language without a position gets -1 and
  // so lands on texts[0], the German one. The ?? matters here, because position 0 is a valid value
  // that || would replace by -1, which would turn English into German. A language added to
  // LANGUAGES without a position would also read German, without an error.
  const text = LANGUAGES.map((language) => [language, texts[1 + (dictionaryPositions.get(language) ?? -1)]]);
  // Spreading undefined adds nothing, so an entry without a product lacks the key altogether
  // instead of carrying it with the value undefined; a test with "product" in entry tells the two
  // apart. Object.fromEntries does not know which languages the pairs cover, so the cast supplies
  // the type. It also silences the compiler: a position beyond the end of the row would store
  // undefined as a text and surface only when that language is shown. The row must therefore reach
  // as far as the highest position plus one.
  return { id, date, ...(product && { product }), text: Object.fromEntries(text) as HistoryEntry["text"] };
}

/**
 * Built once while the module loads. Every entry() call below runs at that moment, so LANGUAGES
 * and dictionaryPositions must be ready by then, and an import cycle that leaves them
 * uninitialised would break the loading. The lists grow from level to level: kf tells 9, 13 and 14
 * entries, diz 8, 9 and 10. For diz the step to the overview adds h02 and the step to the detailed
 * level adds the entry on radio. An id added to a shorter list must also go into the longer ones,
 * as the test demands. The spreads inside levels merely join two rows of ids into one flat list.
 */
export const developmentHistoryDocument1010: DevelopmentHistory = {
  format: "KFDevelopmentHistory1010",
  schemaVersion: 1,
  sourceStart: "2026-09-30",
  sourceReferences: [
    { libraryFileId: "kf-history-source-01", version: "3", name: "KF-Entwicklungshistorie.txt" },
    { libraryFileId: "kf-history-source-02", version: null, name: "KF-Entwicklungshistorie-Kurzfassung.txt" },
  ],
  levels: {
    kf: [
      [
        "h01",
        "h02",
        "h03",
        "h05",
        "h07",
        "h10",
        "kf1200-20261013",
        "kf1210-20261018",
        "kf1210-sync-20261021",
      ],
      [
        ...["h01", "h02", "h03", "h04", "h05", "h06", "h07", "h10", "h12"],
        ...["kf1200-20261013", "kf1200-photos-20261015", "kf1210-20261018", "kf1210-sync-20261021"],
      ],
      [
        ...["h01", "h02", "h03", "h04", "h05", "h06", "h07", "h10", "h11", "h12"],
        ...["kf1200-20261013", "kf1200-photos-20261015", "kf1210-20261018", "kf1210-sync-20261021"],
      ],
    ],
    diz: [
      ["h01", "h06", "h08", "h09", "h10", "diz200-20261014", "diz200-windows-20261016", "diz300-20261021"],
      [
        ...["h01", "h02", "h06", "h08", "h09", "h10"],
        ...["diz200-20261014", "diz200-windows-20261016", "diz300-20261021"],
      ],
      [
        ...["h01", "h02", "h06", "h08", "h09", "h10"],
        ...["diz200-20261014", "diz200-windows-20261016", "diz200-radio-20261019", "diz300-20261021"],
      ],
    ],
  },
  entries: [
    entry(
      "h01",
      "30.09.2026",
      "both",
      "Am Anfang stand eine gedruckte Liste meiner Platten und CDs. Ich wollte nicht mehr blättern, sondern einen Titel nennen und sofort wissen, in welchem Fach er steht. Deshalb bekam jedes Medium zwei Angaben, die groß auf dem Bildschirm erscheinen: Fach und Nummer.",
      "It began with a printed list of my records and CDs. I no longer wanted to leaf through it, but to name a title and know at once which compartment it stands in. So every item was given two details that appear large on the screen: compartment and number.",
      "Het begon met een gedrukte lijst van mijn platen en cd’s. Ik wilde niet meer bladeren, maar een titel noemen en meteen weten in welk vak hij staat. Daarom kreeg elke drager twee gegevens die groot op het scherm verschijnen: vak en nummer.",
      "Tout a commencé par une liste imprimée de mes disques et de mes CD. Je ne voulais plus la feuilleter, mais nommer un titre et savoir aussitôt dans quel compartiment il se trouve. Chaque support a donc reçu deux indications affichées en grand : le compartiment et le numéro.",
      "Al principio había una lista impresa de mis discos y CD. Ya no quería hojearla, sino nombrar un título y saber al instante en qué compartimento está. Por eso cada medio recibió dos datos que aparecen en grande en la pantalla: compartimento y número.",
      "No início havia uma lista impressa dos meus discos e CD. Eu já não queria folheá-la, mas dizer um título e saber logo em que compartimento está. Por isso, cada suporte recebeu dois dados que aparecem em grande no ecrã: compartimento e número.",
      "Всё началось с печатного списка моих пластинок и CD. Мне надоело его листать: хотелось назвать песню и сразу узнать, в какой ячейке она стоит. Поэтому у каждого носителя появились две крупные надписи на экране: ячейка и номер.",
      "Στην αρχή υπήρχε μια τυπωμένη λίστα με τους δίσκους και τα CD μου. Δεν ήθελα πια να την ξεφυλλίζω, αλλά να λέω έναν τίτλο και να ξέρω αμέσως σε ποια θήκη βρίσκεται. Έτσι κάθε μέσο απέκτησε δύο στοιχεία που φαίνονται μεγάλα στην οθόνη: θήκη και αριθμό.",
    ),
    entry(
      "h02",
      "30.09.–01.10.2026",
      "both",
      "Ich baute die Suche nach Lied, Interpret und Album. Sie sollte auch dann finden, wenn ich Akzente weglasse oder nur den Anfang eines Namens kenne. Dazu kam das Mikrofon: eine Frage stellen, die Antwort hören und direkt zum Regal gehen.",
      "I built the search for track, artist and album. It was to find things even when I leave out accents or know only the beginning of a name. Then came the microphone: ask a question, hear the answer and go straight to the shelf.",
      "Ik bouwde de zoekfunctie voor nummer, artiest en album. Die moest ook vinden wat ik zocht als ik accenten wegliet of alleen het begin van een naam kende. Daarna kwam de microfoon: een vraag stellen, het antwoord horen en direct naar de kast lopen.",
      "J’ai construit la recherche par piste, artiste et album. Elle devait trouver même quand j’oublie les accents ou ne connais que le début d’un nom. Puis vint le microphone : poser une question, entendre la réponse et aller droit à l’étagère.",
      "Construí la búsqueda por canción, intérprete y álbum. Tenía que encontrar también cuando omito los acentos o solo conozco el principio de un nombre. Después llegó el micrófono: hacer una pregunta, oír la respuesta e ir directamente a la estantería.",
      "Construí a pesquisa por faixa, intérprete e álbum. Tinha de encontrar mesmo quando omito os acentos ou só conheço o início de um nome. Depois veio o microfone: fazer uma pergunta, ouvir a resposta e ir diretamente à estante.",
      "Я сделал поиск по композиции, исполнителю и альбому. Он должен был находить нужное, даже если я пропускаю диакритические знаки или помню только начало имени. Затем появился микрофон: задать вопрос, услышать ответ и сразу подойти к полке.",
      "Έφτιαξα την αναζήτηση με κομμάτι, καλλιτέχνη και άλμπουμ. Έπρεπε να βρίσκει ακόμη κι όταν παραλείπω τόνους ή ξέρω μόνο την αρχή ενός ονόματος. Μετά ήρθε το μικρόφωνο: κάνω μια ερώτηση, ακούω την απάντηση και πηγαίνω κατευθείαν στο ράφι.",
    ),
    entry(
      "h03",
      "01.10.2026",
      "kf",
      "Die erste Fassung lief auf meinem Telefon. Ich stand vor dem Regal, tippte drei Buchstaben und hatte die richtige Hülle in der Hand. Schrift und Knöpfe machte ich danach deutlich größer, weil man im Wohnzimmer selten gutes Licht und eine Lesebrille zugleich hat.",
      "The first version ran on my phone. I stood in front of the shelf, typed three letters and had the right case in my hand. After that I made text and buttons much larger, because in a living room you rarely have good light and reading glasses at the same time.",
      "De eerste versie draaide op mijn telefoon. Ik stond voor de kast, typte drie letters en had het juiste hoesje in mijn hand. Daarna maakte ik letters en knoppen veel groter, want in de woonkamer heb je zelden goed licht én een leesbril.",
      "La première version tournait sur mon téléphone. Devant l’étagère, j’ai tapé trois lettres et j’avais le bon boîtier en main. J’ai ensuite nettement agrandi les textes et les boutons, car au salon on a rarement à la fois une bonne lumière et ses lunettes.",
      "La primera versión funcionó en mi teléfono. De pie ante la estantería escribí tres letras y tuve la caja correcta en la mano. Después hice la letra y los botones mucho más grandes, porque en el salón rara vez se tienen a la vez buena luz y gafas de lectura.",
      "A primeira versão funcionou no meu telefone. Diante da estante, escrevi três letras e tinha a caixa certa na mão. Depois aumentei bastante o texto e os botões, porque na sala raramente se tem boa luz e óculos de leitura ao mesmo tempo.",
      "Первая версия заработала на моём телефоне. Я стоял перед полкой, набрал три буквы, и нужная обложка была у меня в руках. После этого я заметно увеличил шрифт и кнопки: в гостиной редко бывают сразу и хороший свет, и очки для чтения.",
      "Η πρώτη έκδοση έτρεξε στο τηλέφωνό μου. Στάθηκα μπροστά στο ράφι, έγραψα τρία γράμματα και κρατούσα τη σωστή θήκη. Έπειτα μεγάλωσα αρκετά τα γράμματα και τα κουμπιά, γιατί στο σαλόνι σπάνια έχει κανείς μαζί καλό φως και γυαλιά.",
    ),
    entry(
      "h04",
      "02.10.2026",
      "kf",
      "Viele Einträge hatten nur Interpret und Albumtitel. Ich lernte, Veröffentlichungen bei Discogs nachzuschlagen und ihre Liedlisten zu übernehmen. Wichtig war mir dabei eine Regel, die bis heute gilt: Eine Zuordnung ändert nie das Fach oder die Nummer im Regal.",
      "Many entries had only an artist and an album title. I learned to look up releases on Discogs and take over their track lists. One rule mattered to me and still holds today: a match never changes the compartment or the number on the shelf.",
      "Veel items hadden alleen een artiest en een albumtitel. Ik leerde uitgaven bij Discogs op te zoeken en hun tracklijsten over te nemen. Eén regel vond ik belangrijk en die geldt nog steeds: een koppeling verandert nooit het vak of het nummer in de kast.",
      "Beaucoup d’entrées n’avaient qu’un artiste et un titre d’album. J’ai appris à chercher les publications sur Discogs et à reprendre leurs listes de pistes. Une règle me tenait à cœur et vaut toujours : une correspondance ne change jamais le compartiment ni le numéro.",
      "Muchos registros solo tenían intérprete y título del álbum. Aprendí a consultar las publicaciones en Discogs y a tomar sus listas de canciones. Me importaba una regla que sigue vigente: una vinculación nunca cambia el compartimento ni el número en la estantería.",
      "Muitos registos só tinham intérprete e título do álbum. Aprendi a consultar as publicações no Discogs e a aproveitar as suas listas de faixas. Uma regra era importante para mim e vale até hoje: uma associação nunca altera o compartimento nem o número na estante.",
      "У многих записей были только исполнитель и название альбома. Я научился находить релизы в Discogs и переносить их списки композиций. Одно правило было для меня важным и действует до сих пор: сопоставление никогда не меняет ячейку и номер на полке.",
      "Πολλές εγγραφές είχαν μόνο καλλιτέχνη και τίτλο άλμπουμ. Έμαθα να βρίσκω τις κυκλοφορίες στο Discogs και να παίρνω τις λίστες κομματιών τους. Ένας κανόνας ήταν σημαντικός και ισχύει ακόμη: μια αντιστοίχιση δεν αλλάζει ποτέ τη θήκη ή τον αριθμό στο ράφι.",
    ),
    entry(
      "h05",
      "03.10.2026 · 1.0.0.0",
      "kf",
      "Die erste Version mit einer Nummer. Sie enthielt Suche, Erfassung und Ansage und brauchte für all das kein Internet. Ich installierte sie auf einem zweiten Telefon und ließ andere suchen. Was sie nicht gleich fanden, habe ich am selben Abend umgebaut.",
      "The first version with a number. It held search, entry and spoken answers, and needed no internet for any of it. I installed it on a second phone and let others search. Whatever they didn’t find at once, I rebuilt the same evening.",
      "De eerste versie met een nummer. Ze bevatte zoeken, invoeren en voorlezen en had daar geen internet voor nodig. Ik installeerde haar op een tweede telefoon en liet anderen zoeken. Wat zij niet meteen vonden, heb ik dezelfde avond omgebouwd.",
      "La première version numérotée. Elle offrait la recherche, la saisie et la lecture vocale, le tout sans Internet. Je l’ai installée sur un second téléphone et j’ai laissé d’autres personnes chercher. Ce qu’elles ne trouvaient pas tout de suite, je l’ai refait le soir même.",
      "La primera versión con número. Incluía búsqueda, registro y lectura en voz alta, y no necesitaba internet para nada de ello. La instalé en un segundo teléfono y dejé que otros buscaran. Lo que no encontraban enseguida lo rehíce esa misma noche.",
      "A primeira versão com número. Tinha pesquisa, registo e leitura em voz alta, e não precisava de internet para nada disso. Instalei-a num segundo telefone e deixei outras pessoas pesquisar. O que não encontravam logo, refiz nessa mesma noite.",
      "Первая версия с номером. В ней были поиск, ввод и озвучивание, и для всего этого не требовался интернет. Я установил её на второй телефон и дал поискать другим. То, что они не находили сразу, я переделал в тот же вечер.",
      "Η πρώτη έκδοση με αριθμό. Είχε αναζήτηση, καταχώριση και εκφώνηση, και δεν χρειαζόταν διαδίκτυο για τίποτε από αυτά. Την εγκατέστησα σε δεύτερο τηλέφωνο και άφησα άλλους να ψάξουν. Ό,τι δεν έβρισκαν αμέσως, το ξαναέφτιαξα το ίδιο βράδυ.",
    ),
    entry(
      "h06",
      "04.10.2026",
      "both",
      "Freunde aus anderen Ländern fragten nach dem Programm. Ich nahm alle Texte aus den Seiten heraus und legte sie in Tabellen mit acht Sprachen. Seitdem wechselt die ganze Oberfläche mit einem Tipp, und neue Seiten entstehen gleich in allen Sprachen.",
      "Friends from other countries asked for the program. I took all texts out of the pages and put them into tables with eight languages. Since then the whole interface changes with one tap, and new pages are made in all languages from the start.",
      "Vrienden uit andere landen vroegen naar het programma. Ik haalde alle teksten uit de pagina’s en zette ze in tabellen met acht talen. Sindsdien wisselt het hele scherm met één tik van taal, en nieuwe pagina’s ontstaan meteen in alle talen.",
      "Des amis d’autres pays ont demandé le programme. J’ai sorti tous les textes des pages et les ai rangés dans des tables en huit langues. Depuis, toute l’interface change d’un seul geste, et les nouvelles pages naissent aussitôt dans toutes les langues.",
      "Amigos de otros países preguntaron por el programa. Saqué todos los textos de las páginas y los puse en tablas con ocho idiomas. Desde entonces toda la interfaz cambia con un toque, y las páginas nuevas nacen ya en todos los idiomas.",
      "Amigos de outros países perguntaram pelo programa. Tirei todos os textos das páginas e coloquei-os em tabelas com oito línguas. Desde então, toda a interface muda com um toque, e as páginas novas nascem logo em todas as línguas.",
      "Друзья из других стран стали спрашивать о программе. Я вынес все тексты из страниц в таблицы на восьми языках. С тех пор весь интерфейс переключается одним касанием, а новые страницы сразу появляются на всех языках.",
      "Φίλοι από άλλες χώρες ζήτησαν το πρόγραμμα. Έβγαλα όλα τα κείμενα από τις σελίδες και τα έβαλα σε πίνακες με οκτώ γλώσσες. Από τότε όλη η εφαρμογή αλλάζει γλώσσα με ένα πάτημα, και οι νέες σελίδες φτιάχνονται αμέσως σε όλες τις γλώσσες.",
    ),
    entry(
      "h07",
      "05.10.2026",
      "kf",
      "Eine Sammlung aus Jahrzehnten darf nicht mit einem falschen Tipp verschwinden. Ich baute die Vollsicherung in eine Datei und davor die Vorschau beim Wiederherstellen. Wer löscht oder ersetzt, bestätigt seitdem zweimal, und zwar von Hand, nie mit der Stimme.",
      "A collection built over decades must not vanish with one wrong tap. I built the full backup to a file, and a preview before anything is restored. Since then, whoever deletes or replaces confirms twice, and always by hand, never by voice.",
      "Een verzameling van tientallen jaren mag niet met één verkeerde tik verdwijnen. Ik bouwde de volledige back-up naar een bestand en een voorbeeld vóór het herstellen. Wie iets verwijdert of vervangt, bevestigt sindsdien twee keer, altijd met de hand, nooit met de stem.",
      "Une collection de plusieurs décennies ne doit pas disparaître d’un geste malheureux. J’ai construit la sauvegarde complète dans un fichier et un aperçu avant toute restauration. Depuis, supprimer ou remplacer demande deux confirmations, à la main, jamais à la voix.",
      "Una colección de décadas no puede desaparecer con un toque equivocado. Construí la copia completa en un archivo y una vista previa antes de restaurar. Desde entonces, quien elimina o sustituye confirma dos veces, siempre a mano, nunca con la voz.",
      "Uma coleção de décadas não pode desaparecer com um toque errado. Construí a cópia completa num ficheiro e uma pré-visualização antes de restaurar. Desde então, quem elimina ou substitui confirma duas vezes, sempre à mão, nunca por voz.",
      "Коллекция, собранная за десятилетия, не должна исчезнуть от одного неверного касания. Я сделал полную копию в файл и предпросмотр перед восстановлением. С тех пор удаление и замену нужно подтвердить дважды, и только рукой, а не голосом.",
      "Μια συλλογή δεκαετιών δεν επιτρέπεται να χαθεί με ένα λάθος πάτημα. Έφτιαξα το πλήρες αντίγραφο σε αρχείο και μια προεπισκόπηση πριν από την επαναφορά. Από τότε η διαγραφή ή η αντικατάσταση επιβεβαιώνεται δύο φορές, με το χέρι και ποτέ με τη φωνή.",
    ),
    entry(
      "h08",
      "06.–07.10.2026",
      "diz",
      "Für lange Abende des Erfassens ist ein Telefon zu klein. Ich begann mit dem Programm für Windows. Es liest dieselben Sicherungen wie die App und hat Platz für Tastatur, Maus und viele Treffer zugleich. Alle Daten liegen in einem Ordner neben dem Programm.",
      "For long evenings of cataloguing a phone is too small. I began the program for Windows. It reads the same backups as the app and has room for a keyboard, a mouse and many results at once. All data lies in one folder beside the program.",
      "Voor lange avonden invoeren is een telefoon te klein. Ik begon aan het programma voor Windows. Het leest dezelfde back-ups als de app en heeft ruimte voor toetsenbord, muis en veel resultaten tegelijk. Alle gegevens liggen in één map naast het programma.",
      "Pour de longues soirées de saisie, un téléphone est trop petit. J’ai commencé le programme pour Windows. Il lit les mêmes sauvegardes que l’application et offre de la place au clavier, à la souris et à de nombreux résultats. Toutes les données sont dans un dossier à côté du programme.",
      "Para largas tardes de registro, un teléfono es demasiado pequeño. Empecé el programa para Windows. Lee las mismas copias que la aplicación y tiene sitio para teclado, ratón y muchos resultados a la vez. Todos los datos están en una carpeta junto al programa.",
      "Para longas noites a registar, um telefone é pequeno demais. Comecei o programa para Windows. Lê as mesmas cópias que a aplicação e tem espaço para teclado, rato e muitos resultados ao mesmo tempo. Todos os dados ficam numa pasta junto do programa.",
      "Для долгих вечеров за вводом данных телефон слишком мал. Я начал программу для Windows. Она читает те же резервные копии, что и приложение, и в ней хватает места для клавиатуры, мыши и множества результатов. Все данные лежат в одной папке рядом с программой.",
      "Για μεγάλα βράδια καταχώρισης το τηλέφωνο είναι μικρό. Ξεκίνησα το πρόγραμμα για Windows. Διαβάζει τα ίδια αντίγραφα με την εφαρμογή και έχει χώρο για πληκτρολόγιο, ποντίκι και πολλά αποτελέσματα μαζί. Όλα τα δεδομένα βρίσκονται σε έναν φάκελο δίπλα στο πρόγραμμα.",
    ),
    entry(
      "h09",
      "08.10.2026",
      "diz",
      "Viele meiner Platten besitze ich auch als Dateien. Also lernte das Programm, sie abzuspielen: ein Player mit Warteschlange, der weiterspielt, während ich in der Sammlung blättere. Die Musikdateien selbst werden nur gelesen und niemals verändert.",
      "I own many of my records as files too. So the program learned to play them: a player with a queue that goes on playing while I browse the collection. The music files themselves are only read and never changed.",
      "Veel van mijn platen heb ik ook als bestanden. Dus leerde het programma ze af te spelen: een speler met wachtrij die doorspeelt terwijl ik door de collectie blader. De muziekbestanden zelf worden alleen gelezen en nooit veranderd.",
      "Je possède beaucoup de mes disques aussi en fichiers. Le programme a donc appris à les lire : un lecteur avec file d’attente, qui continue pendant que je parcours la collection. Les fichiers musicaux sont seulement lus et jamais modifiés.",
      "Muchos de mis discos los tengo también como archivos. Así que el programa aprendió a reproducirlos: un reproductor con cola que sigue sonando mientras recorro la colección. Los archivos de música solo se leen y nunca se modifican.",
      "Muitos dos meus discos também os tenho em ficheiros. Por isso, o programa aprendeu a reproduzi-los: um leitor com fila que continua a tocar enquanto percorro a coleção. Os ficheiros de música só são lidos e nunca alterados.",
      "Многие мои пластинки есть у меня и в виде файлов. Поэтому программа научилась их воспроизводить: появился проигрыватель с очередью, который играет дальше, пока я просматриваю коллекцию. Сами музыкальные файлы только читаются и никогда не меняются.",
      "Πολλούς από τους δίσκους μου τους έχω και σε αρχεία. Έτσι το πρόγραμμα έμαθε να τους παίζει: ένα πρόγραμμα αναπαραγωγής με ουρά που συνεχίζει να παίζει όσο ξεφυλλίζω τη συλλογή. Τα αρχεία μουσικής μόνο διαβάζονται και δεν αλλάζουν ποτέ.",
    ),
    entry(
      "h10",
      "09.10.2026",
      "both",
      "Nun gab es die Sammlung zweimal, auf dem Telefon und auf dem Computer. Ich ließ beide ihre Einträge austauschen und zeigte vorher, was sich ändert. Haben beide Seiten denselben Eintrag geändert, entscheidet der Mensch und nicht die Uhrzeit.",
      "Now the collection existed twice, on the phone and on the computer. I let both exchange their entries and showed beforehand what changes. When both sides have changed the same entry, the person decides and not the clock.",
      "Nu bestond de collectie twee keer, op de telefoon en op de computer. Ik liet beide hun items uitwisselen en toonde vooraf wat er verandert. Hebben beide kanten hetzelfde item gewijzigd, dan beslist de mens en niet de klok.",
      "La collection existait désormais en double, sur le téléphone et sur l’ordinateur. J’ai fait échanger leurs entrées aux deux, en montrant d’abord ce qui change. Si les deux côtés ont modifié la même entrée, c’est la personne qui décide, pas l’heure.",
      "Ahora la colección existía dos veces, en el teléfono y en el ordenador. Hice que ambos intercambiaran sus registros y mostré antes qué cambia. Si los dos lados han modificado el mismo registro, decide la persona y no el reloj.",
      "Agora a coleção existia duas vezes, no telefone e no computador. Fiz com que ambos trocassem os seus registos e mostrei antes o que muda. Se os dois lados alteraram o mesmo registo, decide a pessoa e não o relógio.",
      "Теперь коллекция существовала дважды: на телефоне и на компьютере. Я научил их обмениваться записями и заранее показывать, что изменится. Если одну и ту же запись изменили с обеих сторон, решает человек, а не время на часах.",
      "Τώρα η συλλογή υπήρχε δύο φορές, στο τηλέφωνο και στον υπολογιστή. Τα έβαλα να ανταλλάσσουν τις εγγραφές τους και να δείχνουν πρώτα τι αλλάζει. Αν και οι δύο πλευρές άλλαξαν την ίδια εγγραφή, αποφασίζει ο άνθρωπος και όχι το ρολόι.",
    ),
    entry(
      "h11",
      "10.10.2026",
      "kf",
      "Ein Sammler von Tonbändern schrieb mir, dass ihm die Zählerstände fehlen. Ohne sie findet man auf einem langen Band kein Lied. Ich ergänzte Anfangszähler und Bandgeschwindigkeit und blende beides aus, solange es niemand braucht.",
      "A collector of reel-to-reel tapes wrote to me that he missed the counter readings. Without them you can’t find a track on a long tape. I added start counters and tape speed, and keep both hidden as long as nobody needs them.",
      "Een verzamelaar van spoelenbanden schreef me dat hij de tellerstanden miste. Zonder die vind je op een lange band geen nummer terug. Ik voegde beginstanden en bandsnelheid toe en verberg beide zolang niemand ze nodig heeft.",
      "Un collectionneur de bandes magnétiques m’a écrit que les compteurs lui manquaient. Sans eux, impossible de retrouver une piste sur une longue bande. J’ai ajouté les compteurs de début et la vitesse de bande, masqués tant que personne n’en a besoin.",
      "Un coleccionista de cintas de bobina me escribió que echaba en falta los contadores. Sin ellos no se encuentra una canción en una cinta larga. Añadí contadores iniciales y velocidad de cinta, y los oculto mientras nadie los necesite.",
      "Um colecionador de fitas de bobina escreveu-me que lhe faltavam os contadores. Sem eles não se encontra uma faixa numa fita longa. Acrescentei contadores iniciais e velocidade da fita, e mantenho ambos ocultos enquanto ninguém precisar deles.",
      "Один собиратель магнитных лент написал мне, что ему не хватает показаний счётчика. Без них на длинной ленте не найти нужную песню. Я добавил начальные счётчики и скорость ленты, но скрываю их, пока они никому не нужны.",
      "Ένας συλλέκτης μαγνητοταινιών μού έγραψε ότι του λείπουν οι ενδείξεις μετρητή. Χωρίς αυτές δεν βρίσκεις κομμάτι σε μια μεγάλη ταινία. Πρόσθεσα αρχικές ενδείξεις και ταχύτητα ταινίας, και τα κρύβω όσο δεν τα χρειάζεται κανείς.",
    ),
    entry(
      "h12",
      "12.10.2026",
      undefined,
      "Manche Sammler wollen weiterhin Papier in der Hand halten. Aus der Suche wird deshalb eine Druckliste, nach Fächern geordnet und mit einem eigenen Seitenkopf. Wer lieber rechnet, gibt seine Auswahl als Tabelle weiter. So schloss sich der Kreis zur ersten Liste.",
      "Some collectors still want to hold paper in their hands. So a search becomes a print list, ordered by compartment and with a page header of one’s own. Those who prefer to calculate export their selection as a spreadsheet. That closed the circle to the very first list.",
      "Sommige verzamelaars willen nog steeds papier in handen hebben. Daarom wordt een zoekopdracht een afdruklijst, geordend per vak en met een eigen paginakop. Wie liever rekent, geeft zijn selectie door als tabel. Zo was de cirkel naar de eerste lijst rond.",
      "Certains collectionneurs veulent toujours tenir du papier en main. La recherche devient donc une liste à imprimer, classée par compartiments et dotée d’un en-tête personnel. Qui préfère calculer exporte sa sélection en tableau. La boucle avec la première liste était bouclée.",
      "Algunos coleccionistas siguen queriendo tener papel en la mano. Por eso la búsqueda se convierte en una lista para imprimir, ordenada por compartimentos y con encabezado propio. Quien prefiera calcular exporta su selección como tabla. Así se cerró el círculo con la primera lista.",
      "Alguns colecionadores continuam a querer ter papel na mão. Por isso, a pesquisa torna-se uma lista para impressão, ordenada por compartimentos e com cabeçalho próprio. Quem prefere calcular exporta a seleção como tabela. Assim se fechou o círculo com a primeira lista.",
      "Некоторые коллекционеры по-прежнему хотят держать в руках бумагу. Поэтому результаты поиска превращаются в печатный список по ячейкам и с собственной шапкой. Кто предпочитает считать, выгружает выбранное в таблицу. Так круг замкнулся на самом первом списке.",
      "Κάποιοι συλλέκτες θέλουν ακόμη να κρατούν χαρτί. Έτσι η αναζήτηση γίνεται λίστα εκτύπωσης, ταξινομημένη κατά θήκες και με δική της κεφαλίδα. Όποιος προτιμά υπολογισμούς εξάγει την επιλογή του σε πίνακα. Έτσι ο κύκλος έκλεισε με την πρώτη λίστα.",
    ),
    entry(
      "kf1200-20261013",
      "13.10.2026 · 1.2.0.0",
      undefined,
      "Im Regal stehen nicht nur Platten. Mit dieser Version kamen Videokassetten mit jedem Film und jedem Clip dazu, außerdem Bücher und Comics. Wer etwas davon nicht sammelt, blendet es aus. Was schon erfasst ist, bleibt dabei gespeichert.",
      "A shelf holds more than records. This version added video cassettes with every film and every clip, and books and comics too. Whoever doesn’t collect one of them hides it. What has already been entered stays saved.",
      "In de kast staan niet alleen platen. Met deze versie kwamen videocassettes met elke film en elke clip erbij, en ook boeken en stripboeken. Wie iets daarvan niet verzamelt, verbergt het. Wat al is ingevoerd, blijft bewaard.",
      "Une étagère ne contient pas que des disques. Cette version a ajouté les cassettes vidéo avec chaque film et chaque clip, ainsi que les livres et les bandes dessinées. Qui n’en collectionne pas les masque. Ce qui est déjà saisi reste enregistré.",
      "En la estantería no hay solo discos. Con esta versión llegaron los videocasetes con cada película y cada clip, y también libros y cómics. Quien no coleccione alguno de ellos lo oculta. Lo que ya está registrado sigue guardado.",
      "Na estante não há só discos. Com esta versão chegaram as videocassetes com cada filme e cada clipe, e também livros e banda desenhada. Quem não coleciona algum deles oculta-o. O que já foi registado continua guardado.",
      "На полке стоят не только пластинки. В этой версии появились видеокассеты с каждым фильмом и клипом, а также книги и комиксы. Кто чего-то не собирает, просто скрывает этот вид. Всё уже введённое при этом сохраняется.",
      "Στο ράφι δεν υπάρχουν μόνο δίσκοι. Με αυτή την έκδοση ήρθαν οι βιντεοκασέτες με κάθε ταινία και κάθε κλιπ, καθώς και βιβλία και κόμικς. Όποιος δεν συλλέγει κάτι από αυτά, το κρύβει. Ό,τι έχει ήδη καταχωριστεί παραμένει αποθηκευμένο.",
    ),
    entry(
      "diz200-20261014",
      "14.10.2026 · 2.0.0",
      undefined,
      "Der Player wurde erwachsen. Titel gehen lückenlos oder weich ineinander über, leise und laute Aufnahmen klingen gleich laut. Am meisten freut mich ein kleiner Knopf: Er spielt ein Album aus dem Regal Lied für Lied mit meinen eigenen Dateien.",
      "The player grew up. Tracks follow without a gap or fade gently into each other, and quiet and loud recordings sound equally loud. One small button pleases me most: it plays an album from the shelf, track by track, with my own files.",
      "De speler werd volwassen. Nummers gaan zonder pauze of zacht in elkaar over, en stille en luide opnamen klinken even hard. Het blijst ben ik met een kleine knop: die speelt een album uit de kast nummer voor nummer met mijn eigen bestanden.",
      "Le lecteur est devenu adulte. Les pistes s’enchaînent sans blanc ou en fondu, et les enregistrements faibles et forts ont le même volume. Un petit bouton me réjouit le plus : il lit un album de l’étagère, piste par piste, avec mes propres fichiers.",
      "El reproductor se hizo mayor. Las pistas se suceden sin pausa o se funden suavemente, y las grabaciones bajas y altas suenan igual de fuertes. Lo que más me alegra es un pequeño botón: reproduce un álbum de la estantería, canción a canción, con mis propios archivos.",
      "O leitor tornou-se adulto. As faixas seguem-se sem pausa ou fundem-se suavemente, e as gravações baixas e altas soam com o mesmo volume. O que mais me alegra é um pequeno botão: reproduz um álbum da estante, faixa a faixa, com os meus próprios ficheiros.",
      "Проигрыватель повзрослел. Треки идут без пауз или плавно переходят друг в друга, а тихие и громкие записи звучат одинаково громко. Больше всего меня радует одна маленькая кнопка: она играет альбом с полки, песню за песней, из моих собственных файлов.",
      "Το πρόγραμμα αναπαραγωγής ωρίμασε. Τα κομμάτια διαδέχονται το ένα το άλλο χωρίς κενό ή σβήνουν απαλά, και οι σιγανές και δυνατές ηχογραφήσεις ακούγονται το ίδιο. Πιο πολύ χαίρομαι ένα μικρό κουμπί: παίζει ένα άλμπουμ από το ράφι, κομμάτι κομμάτι, με τα δικά μου αρχεία.",
    ),
    entry(
      "kf1200-photos-20261015",
      "15.10.2026",
      undefined,
      "Abtippen ist der mühsamste Teil jeder Sammlung. Ich probierte, Hüllen zu fotografieren und Text und Barcode daraus zu lesen. Das gelingt nicht immer, deshalb schlägt das Programm nur vor. Übernommen wird erst, was ich geprüft habe.",
      "Typing things out is the most tiresome part of any collection. I tried photographing cases and reading text and barcode from them. That doesn’t always work, so the program only makes suggestions. Nothing is taken over until I have checked it.",
      "Overtypen is het vervelendste deel van elke verzameling. Ik probeerde hoesjes te fotograferen en er tekst en barcode uit te lezen. Dat lukt niet altijd, daarom doet het programma alleen voorstellen. Pas wat ik heb gecontroleerd, wordt overgenomen.",
      "Recopier est la partie la plus pénible de toute collection. J’ai essayé de photographier les boîtiers et d’en lire le texte et le code-barres. Cela ne réussit pas toujours ; le programme ne fait donc que proposer. Seul ce que j’ai vérifié est repris.",
      "Copiar a mano es la parte más pesada de toda colección. Probé a fotografiar las cajas y leer de ellas el texto y el código de barras. No siempre funciona, por eso el programa solo propone. Solo se aplica lo que yo he revisado.",
      "Copiar à mão é a parte mais cansativa de qualquer coleção. Experimentei fotografar as caixas e ler delas o texto e o código de barras. Nem sempre resulta, por isso o programa só sugere. Só é aplicado o que eu verifiquei.",
      "Перепечатывать данные — самая утомительная часть любой коллекции. Я попробовал фотографировать обложки и считывать с них текст и штрихкод. Это удаётся не всегда, поэтому программа только предлагает. Применяется лишь то, что я проверил.",
      "Η αντιγραφή με το χέρι είναι το πιο κουραστικό μέρος κάθε συλλογής. Δοκίμασα να φωτογραφίζω θήκες και να διαβάζω από αυτές κείμενο και γραμμωτό κώδικα. Δεν πετυχαίνει πάντα, γι’ αυτό το πρόγραμμα μόνο προτείνει. Εφαρμόζεται μόνο ό,τι έχω ελέγξει.",
    ),
    entry(
      "diz200-windows-20261016",
      "16.10.2026",
      undefined,
      "An meinem Schreibtisch stehen zwei Bildschirme. Bibliothek, Warteschlange und Frequenzanzeige bekamen deshalb eigene Fenster, die sich ihren Platz merken. Wer nur einen Bildschirm hat, behält alles in einem Fenster und vermisst nichts.",
      "There are two screens on my desk. So the library, the queue and the spectrum display got windows of their own that remember their places. Whoever has only one screen keeps everything in one window and misses nothing.",
      "Op mijn bureau staan twee beeldschermen. Bibliotheek, wachtrij en frequentieweergave kregen daarom eigen vensters die hun plaats onthouden. Wie maar één beeldscherm heeft, houdt alles in één venster en mist niets.",
      "Il y a deux écrans sur mon bureau. La bibliothèque, la file d’attente et l’affichage des fréquences ont donc reçu leurs propres fenêtres, qui retiennent leur place. Avec un seul écran, tout reste dans une fenêtre et rien ne manque.",
      "En mi escritorio hay dos pantallas. Por eso la biblioteca, la cola y el espectro de frecuencias recibieron ventanas propias que recuerdan su sitio. Quien solo tiene una pantalla conserva todo en una ventana y no echa nada en falta.",
      "Na minha secretária há dois ecrãs. Por isso, a biblioteca, a fila e o espetro de frequências ganharam janelas próprias que memorizam o seu lugar. Quem só tem um ecrã mantém tudo numa janela e não sente falta de nada.",
      "На моём столе стоят два монитора. Поэтому библиотека, очередь и индикатор частот получили собственные окна, которые запоминают своё место. У кого монитор один, тот держит всё в одном окне и ничего не теряет.",
      "Στο γραφείο μου υπάρχουν δύο οθόνες. Έτσι η βιβλιοθήκη, η ουρά και η ένδειξη συχνοτήτων απέκτησαν δικά τους παράθυρα που θυμούνται τη θέση τους. Όποιος έχει μία οθόνη τα κρατά όλα σε ένα παράθυρο και δεν του λείπει τίποτα.",
    ),
    entry(
      "kf1210-20261018",
      "18.10.2026 · 1.2.1.0",
      undefined,
      "In dieser Version habe ich wenig Neues gebaut und viel aufgeräumt. Die Suche antwortet schneller, Farben sind besser lesbar, und das Handbuch gibt es in drei Längen. Viele dieser Änderungen gehen auf Fragen von Menschen zurück, die das Programm täglich nutzen.",
      "In this version I built little that is new and tidied up a lot. The search answers faster, colours are easier to read, and the manual comes in three lengths. Many of these changes go back to questions from people who use the program every day.",
      "In deze versie heb ik weinig nieuws gebouwd en veel opgeruimd. De zoekfunctie antwoordt sneller, kleuren zijn beter leesbaar en het handboek is er in drie lengtes. Veel van deze wijzigingen komen van vragen van mensen die het programma dagelijks gebruiken.",
      "Dans cette version, j’ai peu ajouté et beaucoup rangé. La recherche répond plus vite, les couleurs sont plus lisibles et le manuel existe en trois longueurs. Beaucoup de ces changements viennent de questions de personnes qui utilisent le programme chaque jour.",
      "En esta versión construí poco nuevo y ordené mucho. La búsqueda responde más rápido, los colores se leen mejor y el manual existe en tres extensiones. Muchos de estos cambios se deben a preguntas de personas que usan el programa a diario.",
      "Nesta versão construí pouco de novo e arrumei muito. A pesquisa responde mais depressa, as cores leem-se melhor e o manual existe em três tamanhos. Muitas destas alterações vêm de perguntas de pessoas que usam o programa todos os dias.",
      "В этой версии я добавил мало нового и многое привёл в порядок. Поиск отвечает быстрее, цвета легче читаются, а руководство есть в трёх вариантах длины. Многие изменения выросли из вопросов людей, которые пользуются программой каждый день.",
      "Σε αυτή την έκδοση έφτιαξα λίγα καινούργια και τακτοποίησα πολλά. Η αναζήτηση απαντά πιο γρήγορα, τα χρώματα διαβάζονται καλύτερα και το εγχειρίδιο υπάρχει σε τρία μεγέθη. Πολλές αλλαγές ξεκίνησαν από ερωτήσεις ανθρώπων που το χρησιμοποιούν καθημερινά.",
    ),
    entry(
      "diz200-radio-20261019",
      "19.10.2026",
      undefined,
      "Manchmal möchte ich nicht selbst auswählen. Dafür gibt es jetzt das Internet-Radio: Oldies oder Charts, ein Tipp, und es spielt. Meine eigene Musik blendet dabei sanft aus und kehrt danach ebenso sanft zurück.",
      "Sometimes I don’t want to choose for myself. For that there is now internet radio: oldies or charts, one tap, and it plays. My own music fades out gently and comes back afterwards just as gently.",
      "Soms wil ik niet zelf kiezen. Daarvoor is er nu internetradio: oldies of hits, één tik en het speelt. Mijn eigen muziek vloeit daarbij zacht weg en keert daarna even zacht terug.",
      "Parfois, je n’ai pas envie de choisir moi-même. Pour cela, il y a désormais la radio par Internet : des classiques ou les succès du moment, un geste, et la musique joue. Ma propre musique s’efface en douceur et revient ensuite de la même façon.",
      "A veces no quiero elegir yo mismo. Para eso existe ahora la radio por internet: clásicos o éxitos actuales, un toque y suena. Mi propia música se desvanece suavemente y vuelve después del mismo modo.",
      "Às vezes não quero ser eu a escolher. Para isso há agora a rádio pela internet: clássicos ou êxitos atuais, um toque e toca. A minha própria música desvanece suavemente e regressa depois da mesma forma.",
      "Иногда не хочется выбирать самому. Для этого теперь есть интернет-радио: старые песни или хиты, одно касание, и оно играет. Моя собственная музыка при этом плавно затихает, а потом так же плавно возвращается.",
      "Κάποιες φορές δεν θέλω να διαλέγω εγώ. Γι’ αυτό υπάρχει τώρα το διαδικτυακό ραδιόφωνο: παλιές επιτυχίες ή τα σημερινά σουξέ, ένα πάτημα και παίζει. Η δική μου μουσική σβήνει απαλά και μετά επιστρέφει το ίδιο απαλά.",
    ),
    entry(
      "kf1210-sync-20261021",
      "21.10.2026",
      undefined,
      "Telefon und Computer finden sich jetzt im eigenen WLAN oder über einen OneDrive-Ordner. Vor jedem Abgleich entsteht eine Sicherung. Offen ist noch, wie sich mehr als zwei Menschen eine Sammlung bequem teilen können. Daran arbeite ich weiter.",
      "Phone and computer now find each other on the home Wi-Fi or through a OneDrive folder. A backup is made before every synchronisation. Still open is how more than two people can comfortably share one collection. I am still working on that.",
      "Telefoon en computer vinden elkaar nu via het eigen wifi-netwerk of een OneDrive-map. Vóór elke synchronisatie wordt een back-up gemaakt. Nog open is hoe meer dan twee mensen gemakkelijk één collectie kunnen delen. Daar werk ik verder aan.",
      "Le téléphone et l’ordinateur se trouvent désormais par le Wi-Fi de la maison ou par un dossier OneDrive. Une sauvegarde précède chaque synchronisation. Reste à savoir comment plus de deux personnes peuvent partager aisément une collection. J’y travaille encore.",
      "El teléfono y el ordenador se encuentran ahora por la wifi de casa o a través de una carpeta de OneDrive. Antes de cada sincronización se crea una copia. Queda pendiente cómo pueden compartir cómodamente una colección más de dos personas. Sigo trabajando en ello.",
      "O telefone e o computador encontram-se agora pelo Wi-Fi de casa ou através de uma pasta do OneDrive. Antes de cada sincronização é criada uma cópia. Continua em aberto como mais de duas pessoas podem partilhar facilmente uma coleção. Continuo a trabalhar nisso.",
      "Телефон и компьютер теперь находят друг друга в домашней сети Wi-Fi или через папку OneDrive. Перед каждой синхронизацией создаётся резервная копия. Пока открыт вопрос, как удобно вести одну коллекцию больше чем вдвоём. Над этим я ещё работаю.",
      "Το τηλέφωνο και ο υπολογιστής βρίσκονται πλέον μέσω του οικιακού Wi-Fi ή ενός φακέλου OneDrive. Πριν από κάθε συγχρονισμό δημιουργείται αντίγραφο. Ανοιχτό μένει πώς θα μοιράζονται άνετα μια συλλογή περισσότεροι από δύο. Συνεχίζω να το δουλεύω.",
    ),
    entry(
      "diz300-20261021",
      "21.10.2026 · 3.0.0",
      undefined,
      "Sammlung und Musik sind zusammengewachsen. Diese Version zeigt in einer Übersicht, was im Regal steht und was als Datei vorliegt, und bleibt auch bei sehr großen Beständen schnell. Ein Update lässt sich zurücknehmen, ohne dass Daten verloren gehen.",
      "Collection and music have grown together. This version shows in one overview what stands on the shelf and what exists as a file, and stays fast even with very large collections. An update can be taken back without losing any data.",
      "Collectie en muziek zijn samengegroeid. Deze versie toont in één overzicht wat in de kast staat en wat als bestand aanwezig is, en blijft ook bij heel grote collecties snel. Een update is terug te draaien zonder dat er gegevens verloren gaan.",
      "La collection et la musique ne font plus qu’un. Cette version montre en une vue ce qui est sur l’étagère et ce qui existe en fichier, et reste rapide même avec de très grandes collections. Une mise à jour peut être annulée sans perte de données.",
      "La colección y la música han crecido juntas. Esta versión muestra en una vista qué hay en la estantería y qué existe como archivo, y sigue siendo rápida con colecciones muy grandes. Una actualización se puede deshacer sin perder datos.",
      "A coleção e a música cresceram juntas. Esta versão mostra numa só vista o que está na estante e o que existe em ficheiro, e continua rápida mesmo com coleções muito grandes. Uma atualização pode ser anulada sem perder dados.",
      "Коллекция и музыка срослись воедино. Эта версия показывает в одном обзоре, что стоит на полке, а что есть в виде файлов, и остаётся быстрой даже с очень большими собраниями. Обновление можно отменить без потери данных.",
      "Συλλογή και μουσική έγιναν ένα. Αυτή η έκδοση δείχνει σε μία επισκόπηση τι υπάρχει στο ράφι και τι σε αρχεία, και μένει γρήγορη ακόμη και με πολύ μεγάλες συλλογές. Μια ενημέρωση μπορεί να αναιρεθεί χωρίς απώλεια δεδομένων.",
    ),
  ],
};

/**
 * The labels are the same in every language, which is why they are plain strings and not a row of
 * texts passed through entry(). Each joins the product's name and its platform with a middle dot,
 * so code that needs only one of the two would have to split the string. The keys are those of
 * levels, so the product passed to historyEntries also finds its label here. The record type
 * demands a label for each product, and a missing one is a compile error.
 */
export const productLabels: Readonly<Record<HistoryProduct, string>> = {
  kf: "KF · Android",
  diz: "DI-Z · Windows",
};

/** What a product's history tells at a level, from 0 for the short one. */
export function historyEntries(product: HistoryProduct, level: number): HistoryEntry[] {
  // Reads the shared document on each call and keeps nothing between calls, so the same arguments
  // give the same entries in a new array. A caller may sort or shorten that array without touching
  // the document, but the entries in it are the shared objects. The language plays no part here:
  // the caller picks it afterwards from the text of each entry.
  const { entries, levels } = developmentHistoryDocument1010;
  // Walks through all entries and keeps those whose id is in the chosen list. For diz at level 0
  // it keeps h01, drops h02 to h05, keeps h06, drops h07, keeps h08 to h10, and with three later
  // ones returns eight. A level outside 0 to 2 finds no list: for 3 the lookup gives undefined, ?.
  // passes it on, filter takes it as false for each entry, and the result is an empty array
  // instead of an exception. A caller that gets an empty history should thus look at the level it
  // passed. The scan over ids is repeated for each entry, which costs little with twenty entries
  // and at most fourteen ids.
  return entries.filter(({ id }) => levels[product][level]?.includes(id));
}
