import { defineKeyedTexts, type KeyedTexts } from "../define";

/** A list of music files that was made elsewhere and spares the first search for them. */
export const indexImportTexts: KeyedTexts = defineKeyedTexts([
  [
    "import",
    "Musikindex übernehmen",
    "Import music index",
    "Muziekindex importeren",
    "Importer l’index musical",
    "Importar índice musical",
    "Importar índice musical",
    "Импорт музыкального индекса",
    "Εισαγωγή ευρετηρίου μουσικής",
  ],
  [
    "imported",
    "Titel übernommen. Klangfach neu starten.",
    "Tracks imported. Restart Klangfach.",
    "Nummers geïmporteerd. Herstart Klangfach.",
    "Pistes importées. Redémarrez Klangfach.",
    "Pistas importadas. Reinicie Klangfach.",
    "Faixas importadas. Reinicie Klangfach.",
    "Треки импортированы. Перезапустите Klangfach.",
    "Τα κομμάτια εισήχθησαν. Επανεκκινήστε το Klangfach.",
  ],
]);
