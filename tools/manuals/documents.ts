/** Every manual that ships: which text it shows, how much of it, and the files under `manuals/` that hold it. */
import type { Language } from "../../shared/languages";
import type { Level } from "./source";

export const SOURCES = [
  "flyer",
  "manual",
  "functions",
  "news",
  "sample-media",
  "genres",
  "print-list",
] as const;
export type SourceName = (typeof SOURCES)[number];

interface ManualDocument {
  source: SourceName;
  level: Level;
  /** Without their endings. */
  html: string[];
  pdf: string[];
}

export function manualDocuments(language: Language, release: string): ManualDocument[] {
  const code = language.toUpperCase();
  const ofRelease = (name: string) => `${release}-${name}-${code}`;
  // The program also has a sister for telephones; both offer the same texts.
  const ofProgram = (name: string) => ["DI-Z", "KF"].map((program) => `pdf/${program}-${name}-${code}`);
  const flyer = ofRelease("Flyer");
  const functions = ofRelease("Funktionen");
  const update = ofRelease("Update");
  return [
    { source: "flyer", level: "short", html: [flyer], pdf: [flyer, ...ofProgram("Flyer")] },
    { source: "manual", level: "short", html: [], pdf: ofProgram("Kurzanleitung") },
    { source: "manual", level: "standard", html: [], pdf: ofProgram("Handbuch") },
    { source: "manual", level: "detailed", html: [], pdf: ofProgram("Ausfuehrlich") },
    { source: "functions", level: "short", html: [functions], pdf: [functions] },
    { source: "news", level: "short", html: [`KF-1.2.1.0-Neuerungen-${code}`], pdf: [] },
    { source: "news", level: "standard", html: [update], pdf: [update] },
    { source: "sample-media", level: "short", html: [`Klangfach-Demo-Handbuch-${code}`], pdf: [] },
    { source: "genres", level: "short", html: [`Klangfach-Genres-${code}`], pdf: [] },
    { source: "print-list", level: "short", html: [`Klangfach-Drucken-${code}`], pdf: [] },
  ];
}
