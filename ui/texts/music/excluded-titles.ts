import { defineKeyedTexts, type KeyedTexts } from "../define";

/** The titles that queues and searches skip. */
export const excludedTitleTexts: KeyedTexts = defineKeyedTexts([
  [
    "title",
    "Abgewählte Titel",
    "Excluded tracks",
    "Uitgesloten nummers",
    "Pistes exclues",
    "Pistas excluidas",
    "Faixas excluídas",
    "Исключённые треки",
    "Αποκλεισμένα κομμάτια",
  ],
  [
    "restore",
    "Abwahl aufheben",
    "Allow again",
    "Weer toestaan",
    "Autoriser à nouveau",
    "Volver a permitir",
    "Voltar a permitir",
    "Снова разрешить",
    "Επαναφορά",
  ],
  [
    "none",
    "Keine abgewählten Titel",
    "No excluded tracks",
    "Geen uitgesloten nummers",
    "Aucune piste exclue",
    "Ninguna pista excluida",
    "Sem faixas excluídas",
    "Исключённых треков нет",
    "Κανένα αποκλεισμένο κομμάτι",
  ],
  [
    "retry",
    "Erneut versuchen",
    "Try again",
    "Opnieuw proberen",
    "Réessayer",
    "Reintentar",
    "Tentar novamente",
    "Повторить попытку",
    "Νέα προσπάθεια",
  ],
]);
