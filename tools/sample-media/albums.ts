/*
 * Holds invented albums for the sample collection as one constant list, written by hand and much
 * terser than full media records. An entry states what is particular to an album, with its songs
 * packed into a single text instead of a list of tracks. Whatever the plain fields can't express
 * goes into a partial media record, so a box or a single needs no fields of its own here. The list
 * runs in blocks by kind: CD, Schallplatte, MC, TB and MD. Nothing is computed in this module, and
 * its one import is a type, which is gone at run time.
 */
import type { MediaRecord } from "../../ui/collection/rules/record";

/** An invented album, as the sample data tells it. */
export interface Album {
  /**
   * Follows the type of the media record, so the list can't hold a kind that a record wouldn't
   * accept. It has 20 entries of CD, 16 of Schallplatte, 9 of MC, 4 of TB and 4 of MD, 53
   * together. The test of the sample media compares the number of records of each kind with
   * demoKindCounts and expects 100 different ids, so a record added to the sample or taken from it
   * upsets both numbers until they are changed too.
   */
  kind: MediaRecord["kind"];
  /**
   * Not a key, since four artists occur twice: Gossamer Engine with two records, Uhrwald under
   * Schallplatte and TB, Isobar under MC and MD, and the artist of "Vinterträdgård" under CD and
   * MD. Their spelling has to match exactly for the two albums to belong together. Where a title
   * begins with a composer, as in "Emil Thorwald: Die fünf Sinfonien", this field names the
   * performers instead. The sampler has "Verschiedene" here and names its performers in the songs.
   */
  artist: string;
  /**
   * One piece of text whatever marks it contains. The slash in "Neonregen / Anrufbeantworter"
   * joins the two sides of a single, whose songs are still listed separately, and the colon in
   * "Folge 7: Das Geheimnis der siebten Stufe" separates no artist. A title may also state a date
   * that the year has to agree with, as "Konzert im Sendesaal, Herbst 1974" does with 1974.
   */
  title: string;
  /**
   * Runs from 1966 to 2009 in this list. Other texts lean on it, so it can't be changed alone: the
   * story of "Auftritt in der Kulturscheune", from 2004, places it five years before the first
   * album, and "Vinterträdgård" is from 2009. An album that also stands on the shelf as a record
   * gives that record's year separately; in both such entries the two years are the same, 1994 and
   * 1988.
   */
  year: number;
  /**
   * One or two for each album here. They are a list and not one joined text because a name can
   * itself contain the usual separators: "Folk, World, & Country" is a single genre, and so is
   * "Funk / Soul"; splitting at commas would make three pieces of the first. Spelling matters, as
   * the test of the sample media expects genreOverview to leave no record with genres
   * unclassified.
   */
  genres: string[];
  /**
   * Finer than the genres, and again one or two for each album. A style doesn't settle the genre,
   * so neither can be worked out from the other: "Berlin School" stands under Rock and Electronic
   * for "Dritter Mond" but under Electronic alone for "Wetterkarten", and "Ambient" also describes
   * the nature recordings filed under Non-Music. German and English names occur side by side;
   * "Hörspiel" and "Radioplay" are two different values to any comparison of text.
   */
  styles: string[];
  /** An invented record company; home-made recordings have none. */
  label?: string;
  /** What its owner remembers of it. */
  story: string;
  /** Titles, separated by bars; one of a sampler may name its own artist in front of a colon. */
  songs: string;
  /**
   * Playing time of the whole album in full minutes, over all its discs together. The symphonies
   * have 196 for four CDs, which is 49 a disc, and the opera has 127 for three records. The songs
   * carry no lengths, so this is the only measure of time in an entry: 196 minutes over 18
   * movements is nearly 11 each, while the children's album has 33 for 12 songs, less than 3 each.
   * A story may mention a length too, such as the seven-minute version on "Gelato a mezzanotte",
   * which has to fit within the 23 given there.
   */
  minutes: number;
  /** The same album also stands on the shelf as a record. */
  alsoOnVinyl?: { year: number; story: string };
  /**
   * Fields of the media record that the rest of the entry has no place for. All 16 entries of
   * Schallplatte use it for record_format: 13 are "lp", and one each is "single", "maxi" and "ep".
   * The eleven LPs of one disc set nothing else. Among the CDs only the box and the sampler use
   * it. Where discs and format both occur they state the same number twice and must be changed
   * together, as in discs: 4 with "4 × CD, Box". The type would also accept a title or a kind
   * here, which would then compete with the entry's own.
   */
  more?: Partial<MediaRecord>;
}

/**
 * The songs need care when read. In a text between backticks a line break and the indentation
 * after it are part of the text, so "Den lange kaia" in the first entry has a break and six spaces
 * before its last word; cutting at the bars and trimming the ends leaves them inside the title. A
 * colon alone marks no artist either: it does in the sampler's "Kranichzug: Fahrradkeller", but
 * "Kapitel 2: Tinte" is wholly a title. Only the sampler sets compilation. The list is readonly
 * but its entries aren't, so changing a genres array taken from here changes it for every user.
 */
export const albums: readonly Album[] = [
  {
    kind: "CD",
    artist: "Halvard Sund & Norrlys",
    title: "Sju bruer til havet",
    year: 2004,
    genres: ["Jazz", "Folk, World, & Country"],
    styles: ["Contemporary Jazz", "Folk"],
    label: "Fjordlykt",
    minutes: 54,
    story: "Aus einem Plattenladen in Bergen, in dem es nach Kaffee und Regenjacken roch.",
    songs: `Sju bruer til havet | Tåke over Lyngøya | Fergemannens vals | Snø i april | Brev fra fyret | Den lange
      kaia | Måker og messing | Bestefars radio | Nattbåten nordover | Lys i alle vinduer`,
  },
  {
    kind: "CD",
    artist: "Marisol Quintera",
    title: "Las horas del tranvía",
    year: 1999,
    genres: ["Pop"],
    styles: ["Latin Pop", "Ballad"],
    label: "Discos Azotea",
    minutes: 47,
    story: "Lief einen ganzen Sommer lang in der Küche der Gastfamilie in Valencia.",
    songs: `Las horas del tranvía | Café con luna | Balcones de enero | Nadie baila en la oficina | Tu paraguas rojo |
      La última parada | Carta a una ciudad con mar | Domingo sin relojes | Mandarinas | Dímelo despacio | Escaleras
      arriba | Cuando se apague el neón`,
  },
  {
    kind: "CD",
    artist: "Kranichzug",
    title: "Wir bleiben bis zum Regen",
    year: 2006,
    genres: ["Pop", "Rock"],
    styles: ["Indie Pop", "Pop Rock"],
    label: "Kranichhof",
    minutes: 48,
    story: "Beim Konzert im Jugendzentrum gekauft, alle vier haben auf dem Beiheft unterschrieben.",
    songs: `Fahrradkeller | Wir bleiben bis zum Regen | Halbe Treppe | Das Licht im Treppenhaus | Nichts als Felder |
      Dein Name auf dem Kassenbon | Kranichzug | Mofa ohne Helm | Bis der Bäcker aufmacht | Postkarte an mich selbst |
      Oktober, ungefähr | Letzter Bus nach Lohfeld`,
  },
  {
    kind: "CD",
    artist: "The Lantern Committee",
    title: "Minutes of the Last Meeting",
    year: 1994,
    genres: ["Rock"],
    styles: ["Indie Rock", "Britpop"],
    label: "Damp Paper Records",
    minutes: 44,
    story: "Steht zweimal im Regal: Die CD ist fürs Auto, die Platte für den Sonntag.",
    songs: `Apologies for Absence | Biscuits and Thunder | Any Other Business | The Bus Shelter Choir | Margaret Against
      the Motorway | Umbrella Diplomacy | Second-Hand Sunday | The Treasurer's Daughter | Seaside, Closed for Winter |
      All Those in Favour | Date of Next Meeting`,
    alsoOnVinyl: { year: 1994, story: "Die Erstpressung, für drei Pfund vom Flohmarkt in Brighton." },
  },
  {
    kind: "CD",
    artist: "Odile Vauclair",
    title: "Le quai des absents",
    year: 1991,
    genres: ["Pop"],
    styles: ["Chanson", "Chanson Française"],
    label: "Disques du Vieux Phare",
    minutes: 51,
    story: "Ein Geschenk von Tante Renate, die in Lyon studiert hat und jedes Wort mitsingen kann.",
    songs: `Le quai des absents | Monsieur Lenoir ne dort plus | Valse pour un parapluie | Rue des Trois-Horloges | Les
      gants de ma mère | Un dimanche à crédit | La concierge et l'océan | Je t'écris du wagon-bar | Les chaises du
      jardin | Demain peut attendre | Novembre en robe d'été`,
  },
  {
    kind: "CD",
    artist: "Trio Lindqvist–Marek–Oru",
    title: "Halbes Licht",
    year: 1988,
    genres: ["Jazz"],
    styles: ["Cool Jazz", "Contemporary Jazz"],
    label: "Studio Nordbahnhof",
    minutes: 49,
    story: "Die beste Platte, um Besuch zum Bleiben zu bewegen.",
    songs: `Halbes Licht | Blues für den Hausmeister | Vier Treppen, kein Aufzug | Tallinn, 5 Uhr früh | Marek zählt die
      Sterne | Ballade vom verlorenen Handschuh | Drei gegen die Uhr | Kleine Pause | Schnee auf dem Flügel`,
    alsoOnVinyl: { year: 1988, story: "Klingt wärmer als die CD, behauptet jedenfalls der Nachbar." },
  },
  {
    kind: "CD",
    artist: "Ensemble Fontaluna",
    title: "Aurelio Bentivari: Concerti notturni",
    year: 2001,
    genres: ["Classical"],
    styles: ["Baroque"],
    label: "Edition Mondlaut",
    minutes: 46,
    story: "Ein erfundener Komponist, der seine Konzerte angeblich nur bei Mondschein schrieb.",
    songs: `Concerto I in d-Moll: Allegro | Concerto I in d-Moll: Largo e piano | Concerto I in d-Moll: Presto | Concerto
      II in F-Dur »La civetta«: Vivace | Concerto II in F-Dur »La civetta«: Adagio | Concerto II in F-Dur »La civetta«:
      Allegro assai | Concerto III in g-Moll: Grave – Allegro | Concerto III in g-Moll: Siciliano | Concerto III in
      g-Moll: Giga | Concerto IV in A-Dur »Le lucciole«: Allegro | Concerto IV in A-Dur »Le lucciole«: Andante |
      Concerto IV in A-Dur »Le lucciole«: Finale`,
  },
  {
    kind: "CD",
    artist: "Στέλιος Θεραβλής",
    title: "Το καφενείο της γωνίας",
    year: 1996,
    genres: ["Folk, World, & Country"],
    styles: ["Rebetiko"],
    label: "Δίσκοι Ανεμόμυλος",
    minutes: 45,
    story: "Vom Wirt in Volos empfohlen, der beim dritten Lied das Tablett abstellte.",
    songs: `Το καφενείο της γωνίας | Βροχή στον Βόλο | Η Κατίνα με τα κόκκινα | Ζεϊμπέκικο του ταχυδρόμου | Δυο καρέκλες
      άδειες | Το παλιό μου το παλτό | Μπουζούκι στο μπαλκόνι | Φανάρι του λιμανιού | Σαράντα σκαλοπάτια | Καλημέρα,
      θάλασσα`,
  },
  {
    kind: "CD",
    artist: "Teresa Almofala",
    title: "Rua das Gaivotas",
    year: 2002,
    genres: ["Folk, World, & Country"],
    styles: ["Fado"],
    label: "Edições Maré Alta",
    minutes: 48,
    story: "Im Urlaub in Porto gehört, drei Straßen weiter gekauft.",
    songs: `Rua das Gaivotas | O xaile azul | Cartas que o rio levou | Fado da janela fechada | A viúva do farol | Lisboa
      ao contrário | Meu relógio parado | Sete colinas, sete nomes | Pão e saudade | Barco de papel | Madrugada sem ti`,
  },
  {
    kind: "CD",
    artist: "Северный причал",
    title: "Письма с берега",
    year: 1997,
    genres: ["Rock"],
    styles: ["Folk Rock"],
    label: "Белая пристань",
    minutes: 50,
    story: "Sergej aus der Sprachschule hat dazu alle Texte von Hand abgeschrieben.",
    songs: `Письма с берега | Последний трамвай | Чай на двоих | Город под снегом | Сторож маяка | Ключ под ковриком |
      Ветер в антенне | Пальто на вырост | Полустанок | Зимняя рыбалка | Мы ещё вернёмся`,
  },
  {
    kind: "CD",
    artist: "De Zolderkamer",
    title: "Fietsen in de mist",
    year: 2003,
    genres: ["Pop", "Rock"],
    styles: ["Indie Pop", "Folk Pop"],
    label: "Kaneelplaten",
    minutes: 44,
    story: "Vom Königstag in Utrecht, aus einer Kiste zwischen Waffeln und Rollschuhen.",
    songs: `Fietsen in de mist | Koffie om half vier | Het huis aan de sluis | Natte sokken | Zeg maar niets | Mijn oom
      in Zwolle | Dertien ongelukken | De laatste pont | Onder de dakpannen | Slaap, kleine stad`,
  },
  {
    kind: "CD",
    artist: "Stellwerk 12",
    title: "Fahrplanwechsel",
    year: 1998,
    genres: ["Electronic"],
    styles: ["Techno", "Electro"],
    label: "Gleisbett",
    minutes: 61,
    story: "Läuft beim Putzen. Danach ist die Wohnung sauber und die Nachbarin wach.",
    songs: `Einfahrt | Signal auf Grün | Weiche 4 | Fahrplanwechsel | Nachtsprung | Güterzug, 42 Wagen | Oberleitung |
      Bitte zurückbleiben | Leerfahrt`,
  },
  {
    kind: "CD",
    artist: "Bruna Falchetti",
    title: "Agosto non risponde",
    year: 1989,
    genres: ["Pop"],
    styles: ["Europop", "Ballad"],
    label: "Dischi Lungomare",
    minutes: 51,
    story: "Das Lied mit dem Telefon lief damals an jeder Strandbar zwischen Rimini und Ancona.",
    songs: `Agosto non risponde | Telefono a gettoni | Cinque minuti e poi | Sale sulla pelle | La signora del terzo
      piano | Motorino e vaniglia | Tutta colpa di Bologna | Ombrelloni chiusi | Un bacio al casello | Settembre, scusami`,
  },
  {
    kind: "CD",
    artist: "Ylva Brandmark",
    title: "Vinterträdgård",
    year: 2009,
    genres: ["Folk, World, & Country", "Pop"],
    styles: ["Indie Folk", "Singer-Songwriter"],
    label: "Björkstubben",
    minutes: 52,
    story: "Für lange Winterabende, mit Kerze und ohne Handy.",
    songs: `Vinterträdgård | Rävspår | Kök med utsikt | Min bror bygger en båt | Alla dessa paraplyer | Glasveranda |
      Tolv sorters tystnad | Tåget stannar inte här | Sista äpplet | Ljusare än igår`,
  },
  {
    kind: "CD",
    artist: "Kuzey Vapuru",
    title: "Rıhtımda Sabah",
    year: 2007,
    genres: ["Rock", "Folk, World, & Country"],
    styles: ["Anatolian Rock", "Psychedelic Rock"],
    label: "Martı Plak",
    minutes: 48,
    story: "Von Emres Hochzeit. Die Band hat dort wirklich gespielt, bis die Sonne aufging.",
    songs: `Rıhtımda Sabah | Simitçinin Türküsü | Sarı Dolmuş | Yedi Tepe, Bir Çay | Pencere Önü | Dayımın Radyosu |
      Tuz ve Rüzgâr | Gece Vapuru | Kedi Sokağı | Eve Dönüş`,
  },
  {
    kind: "CD",
    artist: "Hank Dellamore & the Gravel Road Six",
    title: "Last Ferry to Marrow Bay",
    year: 1992,
    genres: ["Blues"],
    styles: ["Chicago Blues", "Electric Blues"],
    label: "Rusty Hinge",
    minutes: 50,
    story: "Hank heißt eigentlich Heinz und kommt aus Herne, aber das merkt man erst in den Ansagen.",
    songs: `Last Ferry to Marrow Bay | My Landlord Plays the Tuba | Two Cents Short of Sorrow | Gravel Road Shuffle | Cold
      Soup Blues | She Took the Good Chair | Rain Don't Pay Rent | Mailman, Walk On By | Sixteen Bars and a Broom |
      Goodnight, Mrs. Delaney`,
  },
  {
    kind: "CD",
    artist: "Die Pfützenkapelle",
    title: "Gummistiefelwetter",
    year: 2005,
    genres: ["Children's"],
    styles: ["Kindermusik"],
    label: "Purzelbaum Ton",
    minutes: 33,
    story: "Die Kinder sind längst aus dem Haus, die Lieder gehen nicht mehr aus dem Kopf.",
    songs: `Gummistiefelwetter | Der Regenwurm hat Geburtstag | Wer hat die Suppe versalzen? | Zehn Zehen | Das
      Nilpferd im Hallenbad | Wackelzahnboogie | Oma fährt Traktor | Leise, der Mond schläft | Schnick, schnack, Schnecke |
      Mein Drachen heißt Herbert | Kissenschlacht | Noch fünf Minuten`,
  },
  {
    kind: "CD",
    artist: "Philharmonisches Kollegium Amberau",
    title: "Emil Thorwald: Die fünf Sinfonien",
    year: 1995,
    genres: ["Classical"],
    styles: ["Romantic", "Symphony"],
    label: "Edition Mondlaut",
    minutes: 196,
    story: "Die Box zum Ruhestand. Sinfonie Nr. 3 ist die mit dem Posthorn.",
    songs: `Sinfonie Nr. 1 c-Moll: Allegro con brio | Sinfonie Nr. 1 c-Moll: Andante | Sinfonie Nr. 1 c-Moll: Scherzo |
      Sinfonie Nr. 1 c-Moll: Finale | Sinfonie Nr. 2 D-Dur »Die Seen«: Ruhig bewegt | Sinfonie Nr. 2 D-Dur »Die Seen«:
      Nachtstück | Sinfonie Nr. 2 D-Dur »Die Seen«: Lebhaft | Sinfonie Nr. 3 Es-Dur: Maestoso | Sinfonie Nr. 3 Es-Dur:
      Adagio mit Posthorn | Sinfonie Nr. 3 Es-Dur: Menuett | Sinfonie Nr. 3 Es-Dur: Rondo | Sinfonie Nr. 4 a-Moll: Allegro
      agitato | Sinfonie Nr. 4 a-Moll: Largo | Sinfonie Nr. 4 a-Moll: Presto | Sinfonie Nr. 5 H-Dur »Der Aufbruch«:
      Einleitung und Allegro | Sinfonie Nr. 5 H-Dur »Der Aufbruch«: Variationen | Sinfonie Nr. 5 H-Dur »Der Aufbruch«:
      Marsch | Sinfonie Nr. 5 H-Dur »Der Aufbruch«: Finale`,
    more: { discs: 4, packaging: "box", format: "4 × CD, Box" },
  },
  {
    kind: "CD",
    artist: "Verschiedene",
    title: "Hofmusik – zehn Jahre Kranichhof",
    year: 2008,
    genres: ["Pop", "Rock"],
    styles: ["Indie Pop", "Indie Rock"],
    label: "Kranichhof",
    minutes: 78,
    story: "Die Jubiläumsausgabe der kleinen Plattenfirma: eine CD für drinnen, eine für draußen.",
    songs: `Kranichzug: Fahrradkeller | Paula Wendehals: Der Hund von nebenan | Kapelle Grenzstein: Feldweg 7 | Mira & das
      Moos: Unter Wasser leiser | Das kleine Einmaleins: Sieben mal gar nichts | Jonte Lüders: Deichkind von gestern |
      Papierflieger Ost: Ohne Landeerlaubnis | Frieda Halbmond: Küchentisch | Die Standlichter: Zweitakt | Kranichzug: Halbe
      Treppe | Paula Wendehals: Kastanien im Mantel | Hafenbecken C: Möwen auf Bewährung | Mira & das Moos: Farn | Jonte
      Lüders: Ebbe im Portemonnaie | Kapelle Grenzstein: Schützenfest, später | Frieda Halbmond: Wecker auf neun | Das
      kleine Einmaleins: Rest drei | Papierflieger Ost: Falten | Die Standlichter: Rückspiegel | Alle zusammen: Hofmusik`,
    more: { discs: 2, compilation: true, format: "2 × CD, Sampler" },
  },
  {
    kind: "CD",
    artist: "Orchester der Lichtburg Tannau",
    title: "Vorhang auf! Filmmusik aus drei Jahrzehnten",
    year: 1993,
    genres: ["Stage & Screen"],
    styles: ["Soundtrack", "Score"],
    label: "Studio Nordbahnhof",
    minutes: 41,
    story: "Keinen der Filme gibt es, aber man sieht sie beim Hören trotzdem.",
    songs: `Der Mann mit dem Regenschirm: Titelmusik | Sieben Stufen zum Meer: Marthas Thema | Grand Hotel Edelweiß: Foxtrott |
      Verfolgung über den Dächern | Die Uhrmacherin: Werkstatt | Die Uhrmacherin: Mitternacht | Karawane nach Samt: Ritt im
      Morgenrot | Kommissar Lindwurm ermittelt | Ein Zimmer mit Wind: Liebesthema | Der letzte Zirkus: Parade | Abspann`,
  },

  {
    kind: "Schallplatte",
    artist: "Gossamer Engine",
    title: "The Clockmaker's Orchard",
    year: 1972,
    genres: ["Rock"],
    styles: ["Progressive Rock", "Symphonic Rock"],
    label: "Copper Owl",
    minutes: 43,
    story: "Klappcover mit ausgestanztem Zifferblatt. Bitte nur mit sauberen Händen.",
    songs: `Overture for Nineteen Clocks | The Clockmaker's Orchard | Pendulum Weather | Moth Cathedral | A Gentleman in
      Amber | The Orchard at Night (Parts I–IV)`,
    more: { record_format: "lp" },
  },
  {
    kind: "Schallplatte",
    artist: "Gossamer Engine",
    title: "Live at the Corn Hall",
    year: 1975,
    genres: ["Rock"],
    styles: ["Progressive Rock"],
    label: "Copper Owl",
    minutes: 83,
    story: "Nach dem Schlagzeugsolo hört man jemanden im Publikum niesen. Seite C, ganz am Ende.",
    songs: `Entrance of the Mechanics | Pendulum Weather | A Gentleman in Amber | Lady of the Ledger | Brass Horses | Drum
      Conversation | Moth Cathedral | The Orchard at Night (Parts I–IV) | Lantern Reprise`,
    more: { record_format: "lp", discs: 2, format: "2 × LP" },
  },
  {
    kind: "Schallplatte",
    artist: "Uhrwald",
    title: "Dritter Mond",
    year: 1973,
    genres: ["Rock", "Electronic"],
    styles: ["Krautrock", "Berlin School"],
    label: "Waldhorn Schallplatten",
    minutes: 41,
    story: "Zwei Drittel Synthesizer, ein Drittel Waschmaschine. Der Bruder schwört darauf.",
    songs:
      "Landeanflug auf Bielstein | Dritter Mond | Farnkraut | Die Antenne träumt | Rückkehr der Pilzsammler",
    more: { record_format: "lp" },
  },
  {
    kind: "Schallplatte",
    artist: "Cosima Lerch und die Matrosen",
    title: "Ein Koffer voller Sommer",
    year: 1968,
    genres: ["Pop"],
    styles: ["Schlager"],
    label: "Lerchenton",
    minutes: 34,
    story: "Aus dem Musikschrank der Großeltern, mit Kaffeerand auf der Rückseite.",
    songs: `Ein Koffer voller Sommer | Matrose, schreib mir mal | Rote Schuhe, blaues Meer | Das Karussell am Kai | Giovanni
      kann nicht schwimmen | Heut' tanzt die ganze Promenade | Drei Muscheln und ein Ring | Der Leuchtturm blinkt für zwei |
      Adieu heißt nicht vorbei | Konfetti im Haar | Morgen scheint die Sonne wieder | Gute Nacht, kleiner Hafen`,
    more: { record_format: "lp" },
  },
  {
    kind: "Schallplatte",
    artist: "Orchester Willi Harkort",
    title: "Tanztee im Grandhotel",
    year: 1966,
    genres: ["Jazz", "Pop"],
    styles: ["Big Band", "Easy Listening"],
    label: "Lerchenton",
    minutes: 33,
    story: "Zu Seite B haben sich die Eltern kennengelernt. Sagt jedenfalls der Vater.",
    songs: `Bitte Platz zu nehmen | Foxtrott für Fräulein Ilse | Der Kellner tanzt | Samba im Wintergarten | Langsamer Walzer
      Nr. 3 | Zwei Stück Zucker | Swing auf Zimmer 212 | Cha-Cha für den Portier | Tango der Garderobenfrau | Mondschein über
      dem Parkplatz | Quickstep mit Sahne | Auf Wiedersehen, meine Herrschaften`,
    more: { record_format: "lp" },
  },
  {
    kind: "Schallplatte",
    artist: "Maeve Arkwright",
    title: "Hedges and Harbours",
    year: 1971,
    genres: ["Folk, World, & Country"],
    styles: ["Folk", "Contemporary Folk"],
    label: "Thistle & Thread",
    minutes: 46,
    story: "Beim Auflegen knistert es genau an der Stelle mit dem Lagerfeuer.",
    songs: `The Ropemaker's Wife | Hedges and Harbours | Barley Moon | Seven Miles to Wexcombe | The Tinker Wore Velvet | A
      Penny for the Ferryman | Cold Frost Carol | The Heron's Daughter | Bread, Salt and Thyme | Lay Down Your Lantern`,
    more: { record_format: "lp" },
  },
  {
    kind: "Schallplatte",
    artist: "Orquesta Faro Azul",
    title: "Noche en la azotea",
    year: 1979,
    genres: ["Latin"],
    styles: ["Salsa", "Son Cubano"],
    label: "Discos Azotea",
    minutes: 39,
    story: "Macht jede Gartenparty zwei Stunden länger.",
    songs: `Noche en la azotea | El vecino toca el bongó | Azúcar para Ramona | Guaguancó del cartero | Se perdió mi sombrero |
      Mambo número cualquiera | Sopa de estrellas | La suegra baila sola | Hasta que llegue el hielo`,
    more: { record_format: "lp" },
  },
  {
    kind: "Schallplatte",
    artist: "Ruby Castellane",
    title: "Kitchen Light Burning",
    year: 1974,
    genres: ["Funk / Soul"],
    styles: ["Soul", "Southern Soul"],
    label: "Peachtown",
    minutes: 42,
    story: "Ein Blindkauf wegen des Covers und seitdem die meistgespielte Platte im Haus.",
    songs: `Kitchen Light Burning | You Left Your Hat (And That's All) | Slow Train, Sweet Potato | Half a Sunday | Mama Knew
      Your Number | Don't Iron My Sorrow | Velvet on a Weekday | Call Me When It's Raining | One More Plate on the Table |
      Amen to That`,
    more: { record_format: "lp" },
  },
  {
    kind: "Schallplatte",
    artist: "King Tamarind & the Harbour Lights",
    title: "Harbour Road Sunday",
    year: 1978,
    genres: ["Reggae"],
    styles: ["Roots Reggae", "Rocksteady"],
    label: "Pelican Steps",
    minutes: 36,
    story: "Der Bass lässt die Gläser im Schrank wandern, also vorher die Tür zumachen.",
    songs: `Harbour Road Sunday | Fisherman Don't Hurry | Tin Roof Telegraph | Mango Tax | Grandfather's Compass | Pressure on
      the Pier | Sister Pearl's Radio | Rise Up Slowly | Harbour Road Dub`,
    more: { record_format: "lp" },
  },
  {
    kind: "Schallplatte",
    artist: "Notausgang Süd",
    title: "Bitte nicht anlehnen",
    year: 1981,
    genres: ["Rock"],
    styles: ["Punk", "Neue Deutsche Welle"],
    label: "Kellerpresse",
    minutes: 27,
    story: "Die Hülle ist fotokopiert, das Loch sitzt leicht neben der Mitte. So gehört das.",
    songs: `Bitte nicht anlehnen | Beamtenlaufbahn | Rolltreppe kaputt | Mein Hamster wählt mich ab | 1000 Watt Langeweile |
      Kein Anschluss | Butterfahrt | Gebührenmarke | Tapetenwechsel | Ruhe im Karton | Wir müssen draußen bleiben |
      Pfandflasche | Feierabend | Noch Fragen?`,
    more: { record_format: "lp" },
  },
  {
    kind: "Schallplatte",
    artist: "Telefon Nr. 5",
    title: "Neonregen / Anrufbeantworter",
    year: 1982,
    genres: ["Electronic", "Pop"],
    styles: ["Synth-pop", "Neue Deutsche Welle"],
    label: "Gleisbett",
    minutes: 7,
    story: "Die Single aus dem Freibadkiosk. Auf der Rückseite piept es genau siebenmal.",
    songs: "Neonregen | Anrufbeantworter",
    more: { record_format: "single", format: "Single" },
  },
  {
    kind: "Schallplatte",
    artist: "Gina Valmare",
    title: "Gelato a mezzanotte",
    year: 1984,
    genres: ["Electronic", "Pop"],
    styles: ["Italo-Disco"],
    label: "Dischi Lungomare",
    minutes: 23,
    story: "Die lange Fassung ist sieben Minuten lang und keine Sekunde zu kurz.",
    songs: `Gelato a mezzanotte (Extended) | Gelato a mezzanotte (Instrumental) | Pista numero due | Pista numero due (Dub)`,
    more: { record_format: "maxi", format: "Maxi-Single" },
  },
  {
    kind: "Schallplatte",
    artist: "Paper Lifeboats",
    title: "Four Songs for a Small Boat",
    year: 1983,
    genres: ["Rock"],
    styles: ["Post-Punk", "New Wave"],
    label: "Damp Paper Records",
    minutes: 14,
    story: "Nummer 212 von 500, von Hand gestempelt.",
    songs: "Oars | The Weatherman Lied | The Compass Says No | Land, Possibly",
    more: { record_format: "ep", format: "EP" },
  },
  {
    kind: "Schallplatte",
    artist: "Quatuor Sérignol",
    title: "Mathilde Aubrecour: Streichquartette",
    year: 1977,
    genres: ["Classical"],
    styles: ["Impressionism", "Chamber Music"],
    label: "Disques du Vieux Phare",
    minutes: 44,
    story: "Knistert nur im langsamen Satz, und da gehört es fast dazu.",
    songs: `Quartett Nr. 1 »Les volets bleus«: Assez vif | Quartett Nr. 1 »Les volets bleus«: Très lent | Quartett Nr. 1 »Les
      volets bleus«: Animé | Quartett Nr. 2: Comme une barque | Quartett Nr. 2: Scherzo des hirondelles | Quartett Nr. 2:
      Lent, presque immobile | Quartett Nr. 2: Final`,
    more: { record_format: "lp" },
  },
  {
    kind: "Schallplatte",
    artist: "Coro e Orchestra del Teatro Ombrosa",
    title: "Lorenzo Maravelli: Il faro di Santa Brina",
    year: 1969,
    genres: ["Classical"],
    styles: ["Opera"],
    label: "Teatro Vivo",
    minutes: 127,
    story: "Oper in drei Akten mit Textbuch. Der Tenor ertrinkt, singt aber noch elf Minuten weiter.",
    songs: `Ouvertüre | Akt I: La nebbia sale | Akt I: Chi bussa al faro? | Akt I: Duett Livia – Corrado | Akt I: Chor der
      Fischer | Akt I: Finale | Akt II: Vorspiel | Akt II: Livias Arie »Luce che giri« | Akt II: Brindisi | Akt II: Terzett |
      Akt II: Gebet | Akt II: Sturmszene | Akt III: Vorspiel | Akt III: Corrados Arie »Mare, padre mio« | Akt III: Chor der
      Frauen | Akt III: Duett »Spegni la lanterna« | Akt III: Schlussszene`,
    more: { record_format: "lp", discs: 3, packaging: "box", format: "3 × LP, Box" },
  },
  {
    kind: "Schallplatte",
    artist: "Blaskapelle Oberkirchlohe",
    title: "Frühschoppen am See",
    year: 1976,
    genres: ["Brass & Military"],
    styles: ["Brass Band", "Marches"],
    label: "Lerchenton",
    minutes: 31,
    story: "Onkel Alfons spielt die zweite Posaune. Auf dem Foto ist er der mit geschlossenen Augen.",
    songs: `Frühschoppen am See | Der fesche Kassenwart | Marsch der freiwilligen Feuerwehr | Polka für Resi | Grüße vom
      Bootssteg | Die Tuba hat Durst | Abendläuten | Alte Freunde, neue Hüte | Wendelinmarsch | Pfüat di, Oberkirchlohe`,
    more: { record_format: "lp" },
  },

  {
    kind: "MC",
    artist: "Die Spürnasen vom Leuchtturm",
    title: "Folge 7: Das Geheimnis der siebten Stufe",
    year: 1986,
    genres: ["Non-Music", "Children's"],
    styles: ["Hörspiel"],
    label: "Purzelbaum Ton",
    minutes: 47,
    story: "Einmal vom Recorder gefressen, mit Bleistift und Geduld gerettet.",
    songs: `Ankunft auf der Insel | Eine Stufe zu viel | Der Mann mit dem gelben Ölzeug | Nachts im Turm | Die Botschaft in der
      Flasche | Falsche Fährte | Gefangen im Lampenraum | Kapitän Brackwasser redet Klartext`,
  },
  {
    kind: "MC",
    artist: "Viertelstunde Verspätung",
    title: "Linie 4 nach Hause",
    year: 1993,
    genres: ["Hip Hop"],
    styles: ["Boom Bap", "Conscious Hip Hop"],
    label: "Kellerpresse",
    minutes: 42,
    story: "Das Demo der Jungs aus der Parallelklasse. Einer von ihnen ist heute Zahnarzt.",
    songs: `Durchsage | Linie 4 nach Hause | Waschbeton | Taschengeld | Meine Mutter hört mit | Freistunde | Rückbank | Block C,
      zweiter Stock | Kein Kleingeld | Endstation`,
  },
  {
    kind: "MC",
    artist: "Esperança Moural",
    title: "Varanda",
    year: 1985,
    genres: ["Latin"],
    styles: ["Bossa Nova", "MPB"],
    label: "Edições Maré Alta",
    minutes: 46,
    story: "Die Hängematte dazu hat den Umzug nicht überlebt, die Kassette schon.",
    songs: `Varanda | Samba do guarda-chuva | Laranja e limão | Dona Zulmira no elevador | Chuva fina | O gato da vizinha | Canção
      de ninar cidade | Bicicleta sem freio | Três degraus | Até logo, verão`,
  },
  {
    kind: "MC",
    artist: "Nordlichter-Chor Flensholm",
    title: "Stille Fenster – Lieder zur Winterzeit",
    year: 1990,
    genres: ["Folk, World, & Country"],
    styles: ["Choral"],
    label: "Studio Nordbahnhof",
    minutes: 47,
    story: "Kommt jedes Jahr am ersten Advent aus der Schublade und keinen Tag früher.",
    songs: `Stille Fenster | Es schneit auf alle Dächer | Der Lampenanzünder | Ein Licht geht um | Vom Apfel und vom Stern | Hirten
      am Deich | Wiegenlied für den Wind | Zwölf Nächte | Kommt in die warme Stube | Das alte Jahr legt den Mantel ab`,
  },
  {
    kind: "MC",
    artist: "Hanka Wielgórska",
    title: "Pociąg do morza",
    year: 1983,
    genres: ["Jazz", "Pop"],
    styles: ["Vocal Jazz"],
    label: "Płyty Bursztyn",
    minutes: 48,
    story: "Im Austausch gegen zwei Tafeln Schokolade auf einem Campingplatz bei Danzig.",
    songs: `Pociąg do morza | Kawiarnia pod zegarem | Parasolka | Sąsiad gra na saksofonie | Bursztynowy walc | List bez znaczka |
      Ostatni stolik | Sopot po sezonie | Dobranoc, panie kierowco`,
  },
  {
    kind: "MC",
    artist: "Dusty Harlan Pike",
    title: "Two Suitcases and a Radio",
    year: 1987,
    genres: ["Folk, World, & Country"],
    styles: ["Country", "Honky Tonk"],
    label: "Rusty Hinge",
    minutes: 46,
    story: "Aus der Raststätte Hunsrück, zusammen mit einem Duftbaum und einem Kartenspiel.",
    songs: `Two Suitcases and a Radio | Diner at the End of the World | My Horse Has a Better Lawyer | Dust on Her Photograph | Exit
      49 | Whiskey, Widows and Wire | Truck Stop Prayer | Mama's Tin Guitar | Long Way to Nowhere Much | Sundown Motel`,
  },
  {
    kind: "MC",
    artist: "Slavka Horvatinec",
    title: "Vino i kiša",
    year: 1988,
    genres: ["Folk, World, & Country", "Pop"],
    styles: ["Ballad"],
    label: "Studio Galebica",
    minutes: 47,
    story: "Vom Markt in Split. Der Händler hat zum Beweis die ganze erste Seite vorgespielt.",
    songs: `Vino i kiša | Stari tramvaj | Ključ od mora | Mandolina na prozoru | Svjetla Splita | Moja teta Mara | Posljednji trajekt |
      Lavanda | Nedjelja popodne | Laku noć, grade`,
  },
  {
    kind: "MC",
    artist: "Ballymorrow Ceilidh Six",
    title: "The Lamp in the Window",
    year: 1984,
    genres: ["Folk, World, & Country"],
    styles: ["Irish Folk", "Celtic"],
    label: "Thistle & Thread",
    minutes: 43,
    story: "Nach dem Abend im Pub direkt aus dem Geigenkasten verkauft.",
    songs: `The Postman's Bicycle / Mind the Gate | The Lamp in the Window | Granny Tuohy's Teapot | Rain on the Turf Stack | The
      Goat That Ate the Hymnal | Farewell to Ballymorrow Strand | Three Left Boots | The Widow Keane's Fancy | Last Bus from Ennismore |
      The Kettle's On`,
  },
  {
    kind: "MC",
    artist: "Isobar",
    title: "Wetterkarten",
    year: 1989,
    genres: ["Electronic"],
    styles: ["Ambient", "Berlin School"],
    label: "Gleisbett",
    minutes: 45,
    story: "Zum Einschlafen. Seite B kennt bis heute niemand.",
    songs:
      "Hoch über den Azoren | Okklusion | Schwachwind aus Nordost | Luftdruck fallend | Nebelbank | Aussichten bis Sonntag",
  },

  {
    kind: "TB",
    artist: "Radio-Sinfonieorchester Weidenrode",
    title: "Öffentliches Konzert vom 14. März 1969",
    year: 1969,
    genres: ["Classical"],
    styles: ["Romantic", "Orchestra"],
    minutes: 71,
    story: "Mit dem Mikrofon vor dem Radio aufgenommen. In der Pause bellt Nachbars Dackel.",
    songs: `Thorwald: Ouvertüre »Der Müller von Amberau« | Thorwald: Violinkonzert e-Moll, 1. Satz |
      Thorwald: Violinkonzert e-Moll, 2. Satz | Thorwald: Violinkonzert e-Moll, 3. Satz | Aubrecour: »Les marées« | Zugabe: Kleiner Walzer`,
  },
  {
    kind: "TB",
    artist: "Uhrwald",
    title: "Konzert im Sendesaal, Herbst 1974",
    year: 1974,
    genres: ["Rock", "Electronic"],
    styles: ["Krautrock", "Space Rock"],
    minutes: 62,
    story: "Nie auf Platte erschienen. Wer das Band leihen will, muss es hier anhören.",
    songs: "Einschalten | Dritter Mond | Farnkraut | Zehn Minuten Strom | Die Antenne träumt | Ausschalten",
  },
  {
    kind: "TB",
    artist: "Familie Brandlechner",
    title: "Weihnachten 1971 – Oma erzählt",
    year: 1971,
    genres: ["Non-Music"],
    styles: ["Spoken Word"],
    minutes: 38,
    story: "Das wichtigste Band im ganzen Regal. Eine Kopie liegt bei der Schwester.",
    songs: `Ist das Ding jetzt an? | Die Geschichte vom gestohlenen Karpfen | Wie Opa den Bus verpasste | Flötenvorspiel, erster Versuch |
      Flötenvorspiel, zweiter Versuch | Das Rezept für die Vanillekipferl | Alle singen durcheinander | Gute Nacht, Oma`,
  },
  {
    kind: "TB",
    artist: "Hörspielgruppe Lohfeld",
    title: "Der Zug hält nicht in Lohfeld",
    year: 1967,
    genres: ["Non-Music"],
    styles: ["Radioplay"],
    minutes: 54,
    story: "Sonntagabend im Dritten. Wer dazwischenredete, musste den Abwasch machen.",
    songs: "Bahnsteig 1 | Der Vorsteher schweigt | Ein Koffer ohne Namen | Nebel | 23 Uhr 14 | Bahnsteig 2",
  },

  {
    kind: "MD",
    artist: "Isobar",
    title: "Nachtfenster – Livemitschnitt im Planetarium",
    year: 1999,
    genres: ["Electronic"],
    styles: ["Ambient", "Space Ambient"],
    minutes: 58,
    story: "Direkt vom Mischpult, mit freundlicher Erlaubnis und einem Bier als Bezahlung.",
    songs: "Kuppel | Hoch über den Azoren | Langsame Planeten | Nebelbank | Erdaufgang | Zugabe im Dunkeln",
  },
  {
    kind: "MD",
    artist: "Roland Quendelbach",
    title: "Moor im April – Naturaufnahmen",
    year: 2001,
    genres: ["Non-Music"],
    styles: ["Ambient"],
    minutes: 49,
    story: "Vier kalte Morgen, zwei nasse Füße, ein Kranich.",
    songs: `5:10 Uhr – Nebel, Stille | Bekassine | Frösche, erst drei, dann alle | Ein Kranich | Wind im Wollgras | Regen auf der Kapuze |
      Der Traktor von gegenüber | Abendruhe`,
  },
  {
    kind: "MD",
    artist: "Johanna Vierlinger",
    title: "Der Kartograf von Samt – gelesen von der Autorin",
    year: 2002,
    genres: ["Non-Music"],
    styles: ["Hörbuch", "Spoken Word"],
    minutes: 73,
    story: "Von der Lesung in der Stadtbibliothek. Im vierten Kapitel fällt eine Tasse um.",
    songs: `Kapitel 1: Die weiße Stelle | Kapitel 2: Tinte | Kapitel 3: Ein Fluss zu viel | Kapitel 4: Der Bruder des Fährmanns | Kapitel 5:
      Nordnordwest | Kapitel 6: Gespräch über Berge | Kapitel 7: Samt`,
  },
  {
    kind: "MD",
    artist: "Ylva Brandmark",
    title: "Auftritt in der Kulturscheune",
    year: 2004,
    genres: ["Folk, World, & Country"],
    styles: ["Indie Folk", "Singer-Songwriter"],
    minutes: 34,
    story: "Fünf Jahre vor dem ersten Album. Damals waren wir elf im Publikum.",
    songs: `Rävspår | Hej, hej, Tyskland | Min bror bygger en båt | Stolarna är hårda här | Sista äpplet | Visan om väskan | Glasveranda | Tack och
      god natt`,
  },
];
