/** What people and other programs call the columns of their lists. */
import type { ColumnMapping, ImportField } from "./fields";

/**
 * Beside the titles of exported tables, in all languages of the program. What says most clearly what it means stands first:
 * a column called "Name" is the title only where nothing else is.
 */
const headings: Partial<Record<ImportField, string>> = {
  artist: `
    Künstler, Kuenstler, Künstler / Band, Interpreten, Band, Gruppe, Komponist,
    Artists, Artist name, Album artist name, Band / Artist, Performer, Singer, Composer,
    Artiest, Artiesten, Uitvoerende, Artiste, Artistes, Interprète, Groupe,
    Artista, Artistas, Intérprete, Intérpretes, Grupo, Banda,
    Исполнитель, Артист, Группа, Καλλιτέχνης, Ερμηνευτής, Συγκρότημα,
    Artist name(s), Künstlername, Künstlername(n), Naam van artiest, Nom de l’artiste, Nom(s) de l’artiste,
    Nombre del artista, Nombre(s) del artista, Nome do artista, Nome(s) do artista,
    Имя исполнителя, Όνομα καλλιτέχνη, Όνομα/τα καλλιτέχνη,
    Autor, Autoren, Autorin, Verfasser, Author, Authors, Author details, Primary Author, Writer,
    Auteur, Auteurs, Schrijver, Autores, Автор, Авторы, Συγγραφέας`,
  title: `
    Record, Plattentitel, Buchtitel, Filmtitel, Book title, Movie title, Titre, Título, Disco,
    Название, Τίτλος, Δίσκος,
    Buch, Film, Book, Movie, Boek, Livre, Libro, Película, Livro, Filme, Книга, Фильм, Βιβλίο, Ταινία,
    Name, Naam, Nom, Nombre, Nome, Release`,
  kind: `
    Formats, Formaat, Formato, Формат, Μορφή,
    Medienart, Medientyp, Tonträger, Tonträgerart,
    Media, Media type, Media format, Drager, Binding, Einband, Reliure, Encuadernación,
    Typ, Type, Tipo, Тип, Τύπος, Art`,
  year: `
    Jahr, Erscheinungsjahr, Veröffentlichungsjahr,
    Release year, Year of release, Year released,
    Year published, Original publication year, Original year, Publication year, Pressing year,
    Uitgavejaar, Année de sortie, Année de parution, Année de publication,
    Año de publicación, Año de lanzamiento, Ano de lançamento, Ano de edição,
    Год выпуска, Год издания, Έτος κυκλοφορίας, Έτος έκδοσης`,
  labels: `
    Label, Labels, Plattenlabel, Plattenfirma, Record label, Record company, Platenlabel,
    Maison de disques, Sello, Sello discográfico, Discográfica, Selo, Gravadora,
    Лейбл, Δισκογραφική, Δισκογραφική εταιρεία, Εταιρεία,
    Verlag, Publisher, Uitgever, Uitgeverij, Éditeur, Maison d’édition,
    Editorial, Editora, Издательство, Εκδότης, Εκδόσεις`,
  notes: `
    Notiz, Bemerkung, Bemerkungen, Anmerkung, Anmerkungen, Kommentar, Kommentare,
    Collection notes, Comments, Comment, Remarks, Remark, Private notes, Private comment,
    Notitie, Opmerking, Opmerkingen, Remarque, Remarques, Commentaire, Commentaires,
    Observaciones, Comentario, Comentarios, Observações, Comentário, Comentários,
    Примечание, Комментарий, Комментарии, Заметки, Σημείωση, Σχόλια, Παρατηρήσεις`,
  shelf: `
    Regal, Regalnummer, Schrank, Kiste, Standort, Lagerort,
    Compartment, Location, Physical location, Storage location, Collection location,
    Vak, Kast, Plank, Locatie,
    Compartiment, Casier, Étagère, Rayon, Emplacement, Lieu de rangement, Lieu de stockage,
    Compartimento, Estantería, Estante, Ubicación, Prateleira, Localização,
    Ячейка, Полка, Место хранения, Ράφι, Θήκη`,
  position: `
    Nummer, Nr, Lfd Nr, Laufende Nummer, Stellplatz, Number, No,
    Numéro, N°, Número, Номер, Αριθμός`,
  id: "Book ID, Album ID, Item ID, Record ID, Listing ID",
  discogs_id: "Release ID, Discogs release ID, Discogs number",
  released: `
    Release date, Erscheinungsdatum, Veröffentlichungsdatum,
    Publication date, Date published, Published at, Release,
    Album release date, Veröffentlichungsdatum des Albums, Date de sortie, Date de sortie de l’album,
    Fecha de lanzamiento, Fecha de lanzamiento del álbum, Data de lançamento, Data de lançamento do álbum`,
  genres: "Genres, Musikrichtung, Musikstil, Жанры",
  styles: "Styles, Stile, Estilos",
  discogs_country: "Release country, Herkunftsland",
  barcode: `
    UPC, GTIN, Strichcode, Code-barres, Código de barras, Штрихкод,
    ISBN13, ISBN, ISBNs, ISBN/UID`,
  quality: `
    Zustand, Erhaltungszustand, Media condition, Collection media condition, Grading, Grade,
    Conditie, Staat, Conservación, Conservação`,
  discs: `
    Anzahl, Anzahl CDs, Anzahl LPs, Anzahl Tonträger, Discs, Number of discs, Disc count,
    Format quantity, Nombre de disques, Número de discos`,
  trackTitle: `
    Song, Songname, Lied, Track title, Track name,
    Chanson, Morceau, Canción, Песня,
    Nummernaam, Nom du titre, Nombre de la canción, Nome da faixa, Название трека, Όνομα κομματιού`,
  trackPosition: `
    Titelnummer, Track Nr, Track no, Numéro du titre, Numéro de piste,
    Número de la canción, Número de pista, Número da faixa`,
  duration: "Länge, Dauer, Spielzeit, Length, Time",
};

const catalogueNumbers = `
  Catalog#, Cat#, Catno, Cat No, Catalog number, Catalogue number, Catalogue no,
  Katalognummer, Katalog-Nr., Bestellnummer, Catalogusnummer, Numéro de catalogue, Référence,
  Número de catálogo, Referencia, Каталожный номер, Αριθμός καταλόγου`;

/** Whoever has one of these beside a title writes of songs. */
const albums = `
  Album, Albumtitel, Albumname, Album title, Album name, Titre de l’album, Título del álbum, Título do álbum,
  Álbum, Альбом, Άλμπουμ,
  Albumnaam, Nom de l’album, Nombre del álbum, Nome do álbum, Название альбома, Όνομα άλμπουμ`;
const songs = "Title, Titel, Titre, Título, Название, Τίτλος";
/** Where there is no artist, it may be theirs. */
const names = "Name, Naam, Nom, Nombre, Nome";

/** The words of a text that lists them. */
export const listOf = (text: string): string[] => text.split(",").map((word) => word.trim());

/** The same with and without accents, for many people leave them out. */
export function headingKey(text: string): string {
  return text
    .normalize("NFKD")
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, "");
}

const keysOf = (text: string) => listOf(text).map(headingKey);
const fieldKeys = Object.entries(headings).map(
  ([field, titles]) => [field as ImportField, keysOf(titles)] as const,
);
const catalogueKeys = keysOf(catalogueNumbers);
const albumKeys = keysOf(albums);
const songKeys = keysOf(songs);
const nameKeys = keysOf(names);
const TRACK = headingKey("Track");

/** The column with the numbers under which the labels sell their records; -1 for none. */
export function findCatalogueNumbers(headers: readonly string[]): number {
  return headers.findIndex((header) => catalogueKeys.includes(headingKey(header)));
}

/** Adds the columns whose titles anybody would understand, where no exported title has claimed the field. */
export function familiarColumns(headers: readonly string[], known: ColumnMapping): ColumnMapping {
  const mapping = { ...known };
  const keys = headers.map(headingKey);
  const album = keys.findIndex((key) => albumKeys.includes(key));
  if (album !== -1) mapping.title = album;
  const used = new Set(Object.values(mapping));
  const take = (field: ImportField, titles: readonly string[]) => {
    const isFree = (column: number) => column !== -1 && !used.has(column);
    const column = titles.map((title) => keys.indexOf(title)).find(isFree);
    if (column === undefined || mapping[field] !== undefined) return;
    mapping[field] = column;
    used.add(column);
  };
  for (const [field, titles] of fieldKeys) take(field, titles);
  if (album !== -1 && mapping.title === album) {
    take("trackTitle", mapping.artist === undefined ? songKeys : [...songKeys, ...nameKeys]);
  }
  // Nobody numbers songs without naming them: "Track" is their title then.
  const { trackPosition = -1 } = mapping;
  if (mapping.trackTitle === undefined && keys[trackPosition] === TRACK) {
    mapping.trackTitle = trackPosition;
    delete mapping.trackPosition;
  }
  // Some lists know the year only from the day of the release.
  if (mapping.released !== undefined) mapping.year ??= mapping.released;
  return mapping;
}
