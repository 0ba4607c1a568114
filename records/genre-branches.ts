/**
 * Holds a fixed table that groups the names of genres and styles into broad branches such as rock,
 * jazz or spoken word. Each branch with names writes them as one block of text with "|" between
 * them, which list turns into an array once, when the module loads. As a function declaration,
 * list is hoisted, so the table above it can already call it; a const in its place would fail
 * there. Nothing is matched or folded here, so names stay as typed. The last branch has no terms,
 * so no name leads to it.
 */
interface GenreBranch {
  /**
   * Different for each branch and independent of the label, which changes with the language and so
   * can't identify a branch. It needn't resemble the label: "sacred" goes with "Geistliche Musik"
   * and "brass" with "Blas- und Marschmusik". The type is a plain string, so the compiler won't
   * notice if a new branch takes an id that is already in use.
   */
  id: string;
  /** German; translated when shown. */
  label: string;
  /**
   * Capitals, accents and punctuation stand as in the table, so an exact comparison finds
   * "Synth-pop" but not "synth-pop". Even the apostrophes differ: "Children's" has a straight one,
   * "Children’s Music" a curly one. Because "Jazz-Rock" stands under both rock and jazz, a map
   * from each term to a single branch would lose one of the two.
   */
  terms: readonly string[];
}

/** The branches that genres and styles are sorted into. A term may stand in two of them. */
export const genreBranches: readonly GenreBranch[] = [
  {
    id: "rock",
    label: "Rock",
    terms: list(`
      Rock | Rock & Roll | Rockabilly | Beat | Beat Music | Krautrock | Progressive Rock |
      Psychedelic Rock | Art Rock | Space Rock | Blues Rock | Southern Rock | Hard Rock |
      Classic Rock | Soft Rock | Pop Rock | Folk Rock | Country Rock | Symphonic Rock | Arena Rock |
      Alternative Rock | Indie Rock | Post-Rock | Acid Rock | Pub Rock | Surf | Twist | AOR | Glam |
      Glam Rock | Grunge | Britpop | New Wave | Jazz-Rock | Rock Opera | Metal | Heavy Metal |
      Speed Metal | Folk Metal | Thrash Metal | Power Metal | Doom Metal | Death Metal | Black Metal |
      Progressive Metal | Symphonic Metal | Industrial Metal | Alternative Metal | Nu Metal |
      Sludge Metal | Stoner Metal | Punk | Punk Rock | Hardcore Punk | Post-Punk | Pop Punk |
      Anarcho-Punk | Crust Punk | D-Beat | Garage Punk | Horror Punk | Ska Punk | Street Punk |
      Post-Hardcore | Emo | Screamo | Industrial Rock | Noise Rock | No Wave | Reggae Rock
    `),
  },
  {
    id: "electronic",
    label: "Elektronisch",
    terms: list(`
      Electronic | Electronica | Ambient | Dark Ambient | Space Ambient | Berlin School |
      Progressive Electronic | Synth-pop | Electropop | Synthwave | Vaporwave | Chillwave |
      Dungeon Synth | Industrial | Electro-Industrial | EBM | Aggrotech | Power Electronics | Electro |
      Downtempo | Trip Hop | Illbient | IDM | Glitch | Techno | Detroit Techno | Acid Techno |
      Minimal Techno | Dub Techno | Trance | Progressive Trance | Goa Trance | Psytrance |
      Vocal Trance | Hard Trance | Hardstyle | Hardcore Techno | Gabber | Happy Hardcore | House |
      Euro House | Acid House | Deep House | Tech House | Progressive House | Electro House |
      French House | Chicago House | Funky House | Gospel House | Afro House | Amapiano |
      Garage House | UK Garage | Speed Garage | Hip-House | Breakbeat | Big Beat | Breakbeat Hardcore |
      Jungle | Drum and Bass | Liquid Funk | Neurofunk | Techstep | Dubstep | Future Garage |
      Future Bass | Bassline | Footwork | Breakcore | Bass Music | New Beat | Eurodance | Italodance |
      Italo-Disco | Euro-Disco | Hi NRG | Freestyle | Dance-pop | New Age | Musique Concrète |
      Electroacoustic | Leftfield
    `),
  },
  {
    id: "jazz",
    label: "Jazz",
    terms: list(`
      Jazz | Dixieland | Swing | Bebop | Hard Bop | Cool Jazz | Free Jazz | Avant-Garde Jazz | Fusion |
      Jazz-Rock | Jazz-Funk | Soul-Jazz | Latin Jazz | Afro-Cuban Jazz | Gypsy Jazz | Smooth Jazz |
      Contemporary Jazz | Big Band | Nu Jazz | Vocal Jazz
    `),
  },
  {
    id: "blues",
    label: "Blues",
    terms: list(`
      Blues | Acoustic Blues | Electric Blues | Modern Electric Blues | Delta Blues | Chicago Blues |
      Texas Blues | Piedmont Blues | Country Blues | Louisiana Blues | Swamp Blues | Jump Blues |
      Boogie-Woogie | British Blues | Blues Rock
    `),
  },
  {
    id: "pop",
    label: "Pop / Schlager",
    terms: list(`
      Pop | Pop Rock | Dance-pop | Electropop | Synth-pop | Art Pop | Indie Pop | Dream Pop |
      Schlager | Chanson | Chanson Française | Yé-Yé | Europop | J-Pop | K-Pop | Cantopop | City Pop |
      Bubblegum | Ballad | Easy Listening | NDW | Neue Deutsche Welle | Britpop | Latin Pop |
      Country Pop | Ethno-pop | C-Pop | Mandopop | Enka | Trot
    `),
  },
  {
    id: "soul-funk",
    label: "Soul / Funk",
    terms: list(`
      Funk / Soul | Soul | Funk | Rhythm & Blues | Contemporary R&B | Alternative R&B | Neo Soul |
      Blue-Eyed Soul | Northern Soul | Southern Soul | Philly Soul | Psychedelic Soul |
      New Jack Swing | RnB/Swing | Doo-Wop | P.Funk | Deep Funk | Jazz-Funk | Afro-Funk | Synth Funk |
      Boogie | Disco | Italo-Disco | Euro-Disco | Hi NRG | Nu Disco | Disco Polo | Bayou Funk |
      Soul-Jazz
    `),
  },
  {
    id: "folk-country",
    label: "Country / Folk / Weltmusik",
    terms: list(`
      Folk, World, & Country | Folk | World | World Music | Weltmusik | Country | Bluegrass |
      Americana | Country Rock | Country Pop | Alternative Country | Outlaw Country | Honky Tonk |
      Western Swing | Bakersfield Sound | Nashville Sound | Country Folk | Hillbilly |
      Contemporary Folk | Folk Rock | Folk Pop | Indie Folk | Alternative Folk | Progressive Folk |
      Psychedelic Folk | Freak Folk | Chamber Folk | Anti-Folk | Singer-Songwriter | Liedermacher |
      Volksmusik | Irish Folk | Celtic | Fado | Fado De Coimbra | Flamenco | Nuevo Flamenco |
      Rebetiko | Klezmer | Polka | Finnish Tango | Joik | Hungarian Folk | Sea Shanties | African |
      Afrobeat | Afrobeats | Highlife | Jùjú | Fuji | Soukous | Congolese Rumba | Makossa | Bikutsi |
      Mbalax | Benga | Mbaqanga | Kwaito | Ethio-Jazz | Raï | Algerian Chaabi | Moroccan Chaabi |
      Gnawa | Andalusian Classical | Al Jeel | Shaabi | Mahraganat | Turkish Classical | Turkish Folk |
      Arabesk | Anatolian Rock | Persian Classical | Muzika Mizrahit | Hindustani Classical |
      Carnatic Classical | Dhrupad | Khyal | Ghazal | Qawwali | Bhajan | Bhangra | Filmi | Baul Gaan |
      Lavani | Baila | Chinese Classical | Japanese Classical | Korean Classical | Gagaku | Gamelan |
      Balinese Gamelan | Dangdut | Keroncong | Luk Thung | Mor Lam
    `),
  },
  {
    id: "reggae",
    label: "Reggae / Ska",
    terms: list(`
      Reggae | Ska | Rocksteady | Roots Reggae | Dub | Dancehall | Ragga | Lovers Rock | Reggae Rock |
      Reggae-Pop | 2 Tone | Ska Punk
    `),
  },
  {
    id: "classical",
    label: "Klassik",
    terms: list(`
      Classical | Western Classical | Contemporary Classical | Modern Classical | Minimalism |
      Post-Minimalism | Neoclassicism | Impressionism | Impressionist | Expressionism | Serialism |
      Spectralism | Microtonal Classical | Post-Classical | Baroque | Romantic | Renaissance | Choral |
      Opera | Symphony | Tone Poem | Orchestra | Chamber Music
    `),
  },
  {
    id: "hip-hop",
    label: "Hip-Hop / Rap",
    terms: list(`
      Hip Hop | Rap | Hip Hop Rap | Pop Rap | Old School Hip Hop | Boom Bap | Gangsta | Gangsta Rap |
      Conscious Hip Hop | Alternative Hip Hop | Jazz Rap | G-Funk | Southern Hip Hop | Trap | Drill |
      Cloud Rap | Horrorcore | Grime | Hip-House
    `),
  },
  {
    id: "latin",
    label: "Latin",
    terms: list(`
      Latin | Latin Pop | Latin Jazz | Afro-Cuban | Afro-Cuban Jazz | Salsa | Son Cubano | Cha-Cha |
      Chachachá | Bolero | Cumbia | Merengue | Bachata | Tango | Mariachi | Ranchera | Reggaeton |
      Calypso | Soca | Zouk | Rumba | Lambada | Mambo | Samba | Bossa Nova | Choro | MPB | Tropicália |
      Baião | Forró | Frevo | Axé | Maracatu | Sertanejo | Pagode | Funk Carioca | Mangue Beat
    `),
  },
  {
    id: "stage-screen",
    label: "Bühne / Film",
    terms: list(`
      Stage & Screen | Soundtrack | Score | Theme | Musical | Cabaret | Rock Opera | Film Music
    `),
  },
  {
    id: "sacred",
    label: "Geistliche Musik",
    terms: list(`
      Gospel | Traditional Black Gospel | Contemporary Gospel | Urban Contemporary Gospel |
      Spirituals | Sacred Harp | Gregorian Chant | Byzantine Chant | Nasheed | Qawwali | Bhajan |
      Tibetan Buddhist Chant
    `),
  },
  {
    id: "spoken",
    label: "Sprache / Hörspiel",
    terms: list(`
      Non-Music | Spoken Word | Radioplay | Speech | Dialogue | Poetry | Comedy | Parody | Hörspiel |
      Hörbuch | Audiobook
    `),
  },
  {
    id: "children",
    label: "Kinder",
    terms: list(`
      Children's | Children | Children’s Music | Kinder | Kindermusik | Nursery Rhymes
    `),
  },
  {
    id: "brass",
    label: "Blas- und Marschmusik",
    terms: list(`
      Brass & Military | Military | Marches | Brass Band | March | Military Band
    `),
  },
  { id: "other", label: "Weitere / unzugeordnet", terms: [] },
];

/**
 * Only "|" separates terms, so "Folk, World, & Country", "Funk / Soul" and "RnB/Swing" each stay
 * one term. In a block of several lines, each line but the last has to end with "|": without it,
 * the last term of one line and the first of the next would become one, with the line break in its
 * middle. A "|" after the very last term would add an empty one. Repeated terms aren't removed.
 */
function list(text: string): string[] {
  // Trimming takes the line breaks and indentation around a term but leaves the spaces within it:
  // "Rock | Hard Rock |" with "Surf" on the next line gives "Rock", "Hard Rock" and "Surf". Blank
  // text would give one empty term rather than none, because split returns the whole text where it
  // finds no separator. That is why the branch without terms needs a literal empty array instead
  // of a call.
  return text.split("|").map((term) => term.trim());
}
