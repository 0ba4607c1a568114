/** German names for what only books and video cassettes have. Their editor and their details use the same. */
import type { BookDetails, VideoDetails } from "./record";

export const bookTexts = [
  ["author", "Autor"],
  ["editor", "Herausgeber"],
  ["publisher", "Verlag"],
  ["binding", "Einband"],
  ["category", "Sparte"],
  ["condition", "Zustand"],
  ["isbn", "ISBN"],
] as const satisfies readonly (readonly [keyof BookDetails, string])[];

export const volumeTypes = {
  main: "Hauptreihe",
  special: "Sonderband",
  supplement: "Ergänzung",
} as const satisfies Record<NonNullable<BookDetails["volume_type"]>, string>;

export const contentsStates = {
  detailed: "Inhalte einzeln erfasst",
  not_itemized: "Clips noch nicht einzeln erfasst",
  partial: "Teilweise erfasst",
} as const satisfies Record<NonNullable<VideoDetails["contents_state"]>, string>;
