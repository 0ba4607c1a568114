import type { Language } from "../shared/languages";

/** The grades of a medium's condition, from worst to best. */
export const conditionGrades = ["P", "F", "G", "G+", "VG", "VG+", "NM", "M"] as const;
export type ConditionGrade = (typeof conditionGrades)[number];

export const conditionNames: Readonly<Record<ConditionGrade, string>> = {
  P: "Poor",
  F: "Fair",
  G: "Good",
  "G+": "Good Plus",
  VG: "Very Good",
  "VG+": "Very Good Plus",
  NM: "Near Mint",
  M: "Mint",
};

/** The word for a condition grade in each language. */
export const conditionLabel: Readonly<Record<Language, string>> = {
  de: "Qualität",
  en: "Condition",
  nl: "Kwaliteit",
  fr: "État",
  es: "Estado",
  pt: "Estado",
  ru: "Состояние",
  el: "Κατάσταση",
};

export function isConditionGrade(value: unknown): value is ConditionGrade {
  return (conditionGrades as readonly unknown[]).includes(value);
}

export function normalizeCondition(value: unknown): ConditionGrade {
  return isConditionGrade(value) ? value : "VG+";
}
