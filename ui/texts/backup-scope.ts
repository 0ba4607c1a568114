import type { Language } from "../../shared/languages";
import { defineKeyedTexts } from "./define";
import { keyedText } from "./read";

const keys = [
  "title",
  "all",
  "hint",
  "fullHint",
  "partialHint",
  "restoreHint",
  "conflicts",
  "kept",
  "full",
  "partial",
] as const;
export type BackupScopeTexts = Readonly<Record<(typeof keys)[number], string>>;

/** Choosing the kinds of media that a backup or a restore covers. */
export const backupScopeTexts = defineKeyedTexts([
  [
    "title",
    "Medienarten auswählen",
    "Choose media types",
    "Soorten dragers kiezen",
    "Choisir les types de supports",
    "Elegir tipos de medios",
    "Escolher tipos de suporte",
    "Выбрать виды носителей",
    "Επιλογή ειδών μέσων",
  ],
  ["all", "ALLES", "ALL", "ALLES", "TOUT", "TODO", "TUDO", "ВСЁ", "ΟΛΑ"],
  [
    "hint",
    "Wähle eine oder mehrere Medienarten.",
    "Choose one or more media types.",
    "Kies een of meer soorten dragers.",
    "Choisissez un ou plusieurs types de supports.",
    "Elige uno o varios tipos de medios.",
    "Escolha um ou mais tipos de suporte.",
    "Выберите один или несколько видов носителей.",
    "Επιλέξτε ένα ή περισσότερα είδη μέσων.",
  ],
  [
    "fullHint",
    "Eine Vollsicherung enthält alle Medienarten und globale Einstellungen.",
    "A full backup includes all media types and global settings.",
    "Een volledige back-up bevat alle soorten dragers en algemene instellingen.",
    "Une sauvegarde complète contient tous les types de supports et les réglages généraux.",
    "Una copia completa contiene todos los tipos de medios y los ajustes generales.",
    "Uma cópia completa contém todos os tipos de suporte e as definições gerais.",
    "Полная копия содержит все виды носителей и общие настройки.",
    "Ένα πλήρες αντίγραφο περιέχει όλα τα είδη μέσων και τις γενικές ρυθμίσεις.",
  ],
  [
    "partialHint",
    "Eine Teilsicherung enthält nur die gewählten Medienarten. Andere Medienarten und globale Einstellungen bleiben beim Einlesen erhalten.",
    "A partial backup includes only the chosen media types. Importing it preserves other media types and global settings.",
    "Een gedeeltelijke back-up bevat alleen de gekozen soorten dragers. Andere soorten en algemene instellingen blijven bij het herstellen behouden.",
    "Une sauvegarde partielle ne contient que les types de supports choisis. Les autres types et les réglages généraux sont conservés lors de la restauration.",
    "Una copia parcial contiene solo los tipos de medios elegidos. Al restaurarla, los demás tipos y los ajustes generales se conservan.",
    "Uma cópia parcial contém apenas os tipos de suporte escolhidos. Ao restaurá-la, os outros tipos e as definições gerais são mantidos.",
    "Частичная копия содержит только выбранные виды носителей. При восстановлении другие виды и общие настройки сохраняются.",
    "Ένα μερικό αντίγραφο περιέχει μόνο τα επιλεγμένα είδη μέσων. Κατά την επαναφορά τα άλλα είδη και οι γενικές ρυθμίσεις διατηρούνται.",
  ],
  [
    "restoreHint",
    "Nur die ausgewählten Medienarten werden ersetzt. Vorher wird der vollständige Bestand gesichert.",
    "Only the selected media types are replaced. The complete collection is backed up first.",
    "Alleen de gekozen soorten dragers worden vervangen. Eerst wordt een back-up van de volledige collectie gemaakt.",
    "Seuls les types de supports choisis sont remplacés. La collection complète est d’abord sauvegardée.",
    "Solo se sustituyen los tipos de medios elegidos. Antes se guarda una copia de toda la colección.",
    "Só os tipos de suporte escolhidos são substituídos. Antes é guardada uma cópia de toda a coleção.",
    "Заменяются только выбранные виды носителей. Сначала создаётся копия всей коллекции.",
    "Αντικαθίστανται μόνο τα επιλεγμένα είδη μέσων. Πρώτα δημιουργείται αντίγραφο ολόκληρης της συλλογής.",
  ],
  [
    "conflicts",
    "Gemeinsame Discogs-Angaben weichen ab",
    "Shared Discogs details differ",
    "Gedeelde Discogs-gegevens wijken af",
    "Les données Discogs communes diffèrent",
    "Los datos comunes de Discogs difieren",
    "Os dados comuns do Discogs diferem",
    "Общие данные Discogs различаются",
    "Τα κοινά στοιχεία Discogs διαφέρουν",
  ],
  [
    "kept",
    "Vorhandene gemeinsame Angaben bleiben erhalten",
    "Existing shared details are retained",
    "Bestaande gedeelde gegevens blijven behouden",
    "Les données communes existantes sont conservées",
    "Los datos comunes existentes se conservan",
    "Os dados comuns existentes são mantidos",
    "Имеющиеся общие данные сохраняются",
    "Τα υπάρχοντα κοινά στοιχεία διατηρούνται",
  ],
  [
    "full",
    "Vollsicherung",
    "Full backup",
    "Volledige back-up",
    "Sauvegarde complète",
    "Copia completa",
    "Cópia completa",
    "Полная копия",
    "Πλήρες αντίγραφο",
  ],
  [
    "partial",
    "Teilsicherung",
    "Partial backup",
    "Gedeeltelijke back-up",
    "Sauvegarde partielle",
    "Copia parcial",
    "Cópia parcial",
    "Частичная копия",
    "Μερικό αντίγραφο",
  ],
]);

export function backupScopeTextsFor(language: Language): BackupScopeTexts {
  const texts = keys.map((key) => [key, keyedText(backupScopeTexts, language, key)]);
  return Object.fromEntries(texts) as BackupScopeTexts;
}
