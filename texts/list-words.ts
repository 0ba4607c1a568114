/** What people and other programs write in lists of their own, beside the words of exported tables. */

const wordsOf = (text: string): readonly string[] => text.split(",").map((word) => word.trim());

/**
 * The titles of columns by what they mean. What says most clearly what it means stands first: a column called "Name" is the
 * title only where nothing else is.
 */
export const columnWords = {
  artist: wordsOf(`
    Künstler, Kuenstler, Künstler / Band, Interpreten, Band, Gruppe, Komponist,
    Artists, Artist name, Album artist name, Band / Artist, Performer, Singer, Composer,
    Artiest, Artiesten, Uitvoerende, Artiste, Artistes, Interprète, Groupe,
    Artista, Artistas, Intérprete, Intérpretes, Grupo, Banda,
    Исполнитель, Артист, Группа, Καλλιτέχνης, Ερμηνευτής, Συγκρότημα,
    Artist name(s), Künstlername, Künstlername(n), Naam van artiest, Nom de l’artiste, Nom(s) de l’artiste,
    Nombre del artista, Nombre(s) del artista, Nome do artista, Nome(s) do artista,
    Имя исполнителя, Όνομα καλλιτέχνη, Όνομα/τα καλλιτέχνη,
    Autor, Autoren, Autorin, Verfasser, Author, Authors, Author details, Primary Author, Writer,
    Auteur, Auteurs, Schrijver, Autores, Автор, Авторы, Συγγραφέας`),
  title: wordsOf(`
    Record, Plattentitel, Buchtitel, Filmtitel, Book title, Movie title, Titre, Título, Disco,
    Название, Τίτλος, Δίσκος,
    Buch, Film, Book, Movie, Boek, Livre, Libro, Película, Livro, Filme, Книга, Фильм, Βιβλίο, Ταινία,
    Name, Naam, Nom, Nombre, Nome, Release`),
  kind: wordsOf(`
    Formats, Formaat, Formato, Формат, Μορφή,
    Medienart, Medientyp, Tonträger, Tonträgerart,
    Media, Media type, Media format, Drager, Binding, Einband, Reliure, Encuadernación,
    Typ, Type, Tipo, Тип, Τύπος, Art`),
  year: wordsOf(`
    Jahr, Erscheinungsjahr, Veröffentlichungsjahr,
    Release year, Year of release, Year released,
    Year published, Original publication year, Original year, Publication year, Pressing year,
    Uitgavejaar, Année de sortie, Année de parution, Année de publication,
    Año de publicación, Año de lanzamiento, Ano de lançamento, Ano de edição,
    Год выпуска, Год издания, Έτος κυκλοφορίας, Έτος έκδοσης`),
  labels: wordsOf(`
    Label, Labels, Plattenlabel, Plattenfirma, Record label, Record company, Platenlabel,
    Maison de disques, Sello, Sello discográfico, Discográfica, Selo, Gravadora,
    Лейбл, Δισκογραφική, Δισκογραφική εταιρεία, Εταιρεία,
    Verlag, Publisher, Uitgever, Uitgeverij, Éditeur, Maison d’édition,
    Editorial, Editora, Издательство, Εκδότης, Εκδόσεις`),
  notes: wordsOf(`
    Notiz, Bemerkung, Bemerkungen, Anmerkung, Anmerkungen, Kommentar, Kommentare,
    Collection notes, Comments, Comment, Remarks, Remark, Private notes, Private comment,
    Notitie, Opmerking, Opmerkingen, Remarque, Remarques, Commentaire, Commentaires,
    Observaciones, Comentario, Comentarios, Observações, Comentário, Comentários,
    Примечание, Комментарий, Комментарии, Заметки, Σημείωση, Σχόλια, Παρατηρήσεις`),
  shelf: wordsOf(`
    Regalbrett-Nummer, Regal, Regalnummer, Schrank, Kiste, Standort, Lagerort,
    Compartment, Location, Physical location, Storage location, Collection location,
    Vak, Kast, Plank, Locatie,
    Compartiment, Casier, Étagère, Rayon, Emplacement, Lieu de rangement, Lieu de stockage,
    Compartimento, Estantería, Estante, Ubicación, Prateleira, Localização,
    Ячейка, Полка, Место хранения, Ράφι, Θήκη,
    Shelf number, Planknummer, Numéro de tablette, Número de balda, Número da prateleira, Номер полки, Αριθμός ραφιού`),
  position: wordsOf(`
    Nummer, Nr, Lfd Nr, Laufende Nummer, Stellplatz, Number, No,
    Numéro, N°, Número, Номер, Αριθμός`),
  id: wordsOf("Book ID, Album ID, Item ID, Record ID, Listing ID"),
  discogs_id: wordsOf("Release ID, Discogs release ID, Discogs number"),
  released: wordsOf(`
    Release date, Erscheinungsdatum, Veröffentlichungsdatum,
    Publication date, Date published, Published at, Release,
    Album release date, Veröffentlichungsdatum des Albums, Date de sortie, Date de sortie de l’album,
    Fecha de lanzamiento, Fecha de lanzamiento del álbum, Data de lançamento, Data de lançamento do álbum`),
  genres: wordsOf("Genres, Musikrichtung, Musikstil, Жанры"),
  styles: wordsOf("Styles, Stile, Estilos"),
  discogs_country: wordsOf("Release country, Herkunftsland"),
  barcode: wordsOf(`
    UPC, GTIN, Strichcode, Code-barres, Código de barras, Штрихкод,
    ISBN13, ISBN, ISBNs, ISBN/UID`),
  quality: wordsOf(`
    Zustand, Erhaltungszustand, Media condition, Collection media condition, Grading, Grade,
    Conditie, Staat, Conservación, Conservação`),
  discs: wordsOf(`
    Anzahl, Anzahl CDs, Anzahl LPs, Anzahl Tonträger, Discs, Number of discs, Disc count,
    Format quantity, Nombre de disques, Número de discos`),
  trackTitle: wordsOf(`
    Song, Songname, Lied, Track title, Track name,
    Chanson, Morceau, Canción, Песня,
    Nummernaam, Nom du titre, Nombre de la canción, Nome da faixa, Название трека, Όνομα κομματιού`),
  trackPosition: wordsOf(`
    Titelnummer, Track Nr, Track no, Numéro du titre, Numéro de piste,
    Número de la canción, Número de pista, Número da faixa`),
  duration: wordsOf("Länge, Dauer, Spielzeit, Length, Time"),
};

/** The numbers under which the labels sell their records. */
export const numberWords = wordsOf(`
  Catalog#, Cat#, Catno, Cat No, Catalog number, Catalogue number, Catalogue no,
  Katalognummer, Katalog-Nr., Bestellnummer, Catalogusnummer, Numéro de catalogue, Référence,
  Número de catálogo, Referencia, Каталожный номер, Αριθμός καταλόγου`);

/** Whoever has one of these beside a title writes of songs. */
export const albumWords = wordsOf(`
  Album, Albumtitel, Albumname, Album title, Album name, Titre de l’album, Título del álbum, Título do álbum,
  Álbum, Альбом, Άλμπουμ,
  Albumnaam, Nom de l’album, Nombre del álbum, Nome do álbum, Название альбома, Όνομα άλμπουμ`);
/** These are their titles then. */
export const songWords = wordsOf("Title, Titel, Titre, Título, Название, Τίτλος");
/** Where a list has albums but no artists, it may be theirs. */
export const nameWords = wordsOf("Name, Naam, Nom, Nombre, Nome");

/** The kinds of media. "Kassette" isn't among them: it may be a video. */
export const kindWords = {
  CD: wordsOf(
    "CD, CDs, CDr, CD-R, SACD, Compact Disc, Compact Disk, Disque compact, Disco compacto, Компакт-диск",
  ),
  Schallplatte: wordsOf(`
    LP, LPs, Vinyl, Vinyls, Platte, Platten, Schallplatte, Schallplatten, Schellack,
    Record, Records, Shellac, Flexi-disc, Lathe Cut, Vinyle, Vinyles, Vinilo, Vinilos, Vinil, Пластинка, Винил, Βινύλιο,
    7 inch, 10 inch, 12 inch, 7 Zoll, 10 Zoll, 12 Zoll, 33 RPM, 45 RPM, 78 RPM, 33 tours, 45 tours, 78 tours, 78er`),
  VC: wordsOf(`
    VC, VHS, VHS-C, Video cassette, Video cassettes, Videocassette, Videocassettes, Videokassette, Videokassetten,
    Videocasete, Videocasetes, Videocassete, Videocassetes, Cassette vidéo, Cassettes vidéo,
    Видеокассета, Видеокассеты, Βιντεοκασέτα, Βιντεοκασέτες`),
  MC: wordsOf(`
    MC, MCs, Musikkassette, Musikkassetten, Audiokassette, Audiokassetten, Cassette, Cassettes, Cass, K7,
    Muziekcassette, Muziekcassettes, Casete, Cassete, Аудиокассета, Κασέτα`),
  TB: wordsOf(`
    TB, Tonband, Tonbänder, Reel-to-reel, Open reel, Spoelenband, Bande magnétique, Cinta de bobina, Fita de bobina,
    Магнитная лента, Μαγνητοταινία`),
  MD: wordsOf("MD, MDs, Minidisc, Minidiscs, Mini-Disc, Mini-Discs"),
  Buch: wordsOf(`
    Buch, Bücher, Buecher, Book, Books, Boek, Boeken, Livre, Livres, Libro, Libros, Livro, Livros, Книга, Книги, Βιβλίο, Βιβλία,
    Comic, Comics, Manga, Hardcover, Paperback, Taschenbuch, Gebunden, Broschiert, Broché, Relié, Tapa dura, Tapa blanda`),
};
