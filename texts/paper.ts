import { defineKeyedTexts } from "./define";

/** Words of printed sheets that the tables of German texts hold in another sense: there "Seite" is a record's side. */
export const paperTexts = defineKeyedTexts([
  ["page", "Seite", "Page", "Pagina", "Page", "Página", "Página", "Страница", "Σελίδα"],
]);
