import type { MediaKind } from "../records/kinds";
import type { Language } from "../shared/languages";
import { defineKeyedTexts } from "./define";
import { keyedText } from "./read";

/** What stands behind a number, in all forms that the language has: for one, for few (Russian only), for many. */
export const countedTexts = defineKeyedTexts([
  [
    "results",
    "Treffer|Treffer",
    "result|results",
    "resultaat|resultaten",
    "résultat|résultats",
    "resultado|resultados",
    "resultado|resultados",
    "результат|результата|результатов",
    "αποτέλεσμα|αποτελέσματα",
  ],
  [
    "tracks",
    "Lied|Lieder",
    "track|tracks",
    "nummer|nummers",
    "piste|pistes",
    "canción|canciones",
    "faixa|faixas",
    "композиция|композиции|композиций",
    "κομμάτι|κομμάτια",
  ],
  [
    "media",
    "Medium|Medien",
    "item|items",
    "drager|dragers",
    "support|supports",
    "medio|medios",
    "suporte|suportes",
    "носитель|носителя|носителей",
    "μέσο|μέσα",
  ],
  [
    "withoutTracks",
    "Medium ohne Liedliste – Liedsuche unvollständig.|Medien ohne Liedliste – Liedsuche unvollständig.",
    "item without a track list — track search is incomplete.|items without track lists — track search is incomplete.",
    "drager zonder tracklijst — zoeken naar nummers is onvolledig.|dragers zonder tracklijst — zoeken naar nummers is onvolledig.",
    "support sans liste de pistes : recherche de pistes incomplète.|supports sans liste de pistes : recherche de pistes incomplète.",
    "medio sin lista de canciones: búsqueda incompleta.|medios sin lista de canciones: búsqueda incompleta.",
    "suporte sem lista de faixas: pesquisa de faixas incompleta.|suportes sem lista de faixas: pesquisa de faixas incompleta.",
    "носитель без списка композиций — поиск композиций неполный.|носителя без списка композиций — поиск композиций неполный.|носителей без списка композиций — поиск композиций неполный.",
    "μέσο χωρίς λίστα κομματιών — η αναζήτηση κομματιών είναι ελλιπής.|μέσα χωρίς λίστα κομματιών — η αναζήτηση κομματιών είναι ελλιπής.",
  ],
  [
    "pages",
    "Seite|Seiten",
    "page|pages",
    "pagina|pagina’s",
    "page|pages",
    "página|páginas",
    "página|páginas",
    "страница|страницы|страниц",
    "σελίδα|σελίδες",
  ],
  [
    "entries",
    "Eintrag|Einträge",
    "entry|entries",
    "item|items",
    "entrée|entrées",
    "registro|registros",
    "registo|registos",
    "запись|записи|записей",
    "εγγραφή|εγγραφές",
  ],
  [
    "collectionEntries",
    "Sammlungseintrag|Sammlungseinträge",
    "collection entry|collection entries",
    "collectie-item|collectie-items",
    "entrée de collection|entrées de collection",
    "registro de la colección|registros de la colección",
    "registo da coleção|registos da coleção",
    "запись коллекции|записи коллекции|записей коллекции",
    "εγγραφή συλλογής|εγγραφές συλλογής",
  ],
  [
    "trackEntries",
    "Lied-Eintrag|Lied-Einträge",
    "track entry|track entries",
    "nummervermelding|nummervermeldingen",
    "entrée de piste|entrées de piste",
    "registro de canción|registros de canciones",
    "registo de faixa|registos de faixas",
    "запись композиции|записи композиций|записей композиций",
    "εγγραφή κομματιού|εγγραφές κομματιών",
  ],
  ["CD", "CD|CDs", "CD|CDs", "CD|CDs", "CD|CDs", "CD|CDs", "CD|CDs", "CD|CDs", "CD|CDs"],
  [
    "Schallplatte",
    "Platte|Platten",
    "record|records",
    "plaat|platen",
    "disque vinyle|disques vinyle",
    "disco de vinilo|discos de vinilo",
    "disco de vinil|discos de vinil",
    "пластинка|пластинки|пластинок",
    "δίσκος βινυλίου|δίσκοι βινυλίου",
  ],
  [
    "VC",
    "Videokassette|Videokassetten",
    "video cassette|video cassettes",
    "videocassette|videocassettes",
    "cassette vidéo|cassettes vidéo",
    "videocasete|videocasetes",
    "videocassete|videocassetes",
    "видеокассета|видеокассеты|видеокассет",
    "βιντεοκασέτα|βιντεοκασέτες",
  ],
  [
    "MC",
    "Kassette|Kassetten",
    "cassette|cassettes",
    "muziekcassette|muziekcassettes",
    "cassette audio|cassettes audio",
    "casete|casetes",
    "cassete|cassetes",
    "аудиокассета|аудиокассеты|аудиокассет",
    "κασέτα|κασέτες",
  ],
  [
    "TB",
    "Tonband|Tonbänder",
    "reel-to-reel tape|reel-to-reel tapes",
    "spoelenband|spoelenbanden",
    "bande magnétique|bandes magnétiques",
    "cinta de bobina|cintas de bobina",
    "fita de bobina|fitas de bobina",
    "магнитная лента|магнитные ленты|магнитных лент",
    "μαγνητοταινία|μαγνητοταινίες",
  ],
  [
    "MD",
    "MiniDisc|MiniDiscs",
    "MiniDisc|MiniDiscs",
    "MiniDisc|MiniDiscs",
    "MiniDisc|MiniDiscs",
    "MiniDisc|MiniDiscs",
    "MiniDisc|MiniDiscs",
    "MiniDisc|MiniDisc",
    "MiniDisc|MiniDisc",
  ],
  [
    "Buch",
    "Band|Bände",
    "volume|volumes",
    "deel|delen",
    "volume|volumes",
    "volumen|volúmenes",
    "volume|volumes",
    "том|тома|томов",
    "τόμος|τόμοι",
  ],
]);

/** The word that belongs to a number of things, such as "results" to 12. */
export function countedWord(
  language: Language,
  thing:
    | "results"
    | "tracks"
    | "media"
    | "withoutTracks"
    | "pages"
    | "entries"
    | "collectionEntries"
    | "trackEntries"
    | MediaKind,
  count: number,
): string {
  return keyedText(countedTexts, language, thing, { count });
}
