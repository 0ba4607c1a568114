import type { Translations } from "../../../shared/languages";

/** The colour themes, as `data-theme` on the page's root element; their colours stand in themes.css. */
export const themeNames = [
  "green",
  "blue",
  "red",
  "graphite",
  "white",
  "soft",
  "black",
  "orange",
  "rainbow",
  "blueviolet",
] as const;
export type ThemeName = (typeof themeNames)[number];

/** Colours of text and borders in the theme `black`, as `data-black-ink` on the root element. */
export const blackInks = ["red", "blue", "green", "white"] as const;
export type BlackInk = (typeof blackInks)[number];

export interface Swatch<Id> {
  id: Id;
  /** German; translated by `themeTexts`. */
  label: string;
  /** A CSS background. */
  sample: string;
}

/** In the order in which they are offered. */
export const themeSwatches1605: readonly Swatch<ThemeName>[] = [
  { id: "blue", label: "Blau", sample: "#1685ff" },
  { id: "green", label: "Grün", sample: "#20dc78" },
  { id: "red", label: "Rot", sample: "#ff354f" },
  { id: "graphite", label: "Anthrazit", sample: "#343943" },
  { id: "white", label: "Weiß", sample: "#fff" },
  { id: "soft", label: "Weiß blendfrei", sample: "#e5e8ed" },
  { id: "black", label: "Schwarz", sample: "#000" },
  { id: "orange", label: "Orange", sample: "#ff8b25" },
  {
    id: "rainbow",
    label: "Regenbogen 😁",
    sample: "linear-gradient(135deg, #ff385a, #ffc342, #34d985, #42a8ff, #b070ff)",
  },
  { id: "blueviolet", label: "Blau-Violett", sample: "linear-gradient(140deg, #23294f, #52439f)" },
];

export const inkColours1605: readonly Swatch<BlackInk>[] = [
  { id: "red", label: "Rot", sample: "#ff6275" },
  { id: "blue", label: "Blau", sample: "#60b3ff" },
  { id: "green", label: "Grün", sample: "#52ed99" },
  { id: "white", label: "Weiß", sample: "#f4f7fc" },
];

export const themeTexts: Readonly<Record<string, Translations>> = {
  Blau: ["Blue", "Blauw", "Bleu", "Azul", "Azul", "Синий", "Μπλε"],
  Grün: ["Green", "Groen", "Vert", "Verde", "Verde", "Зелёный", "Πράσινο"],
  Rot: ["Red", "Rood", "Rouge", "Rojo", "Vermelho", "Красный", "Κόκκινο"],
  Anthrazit: ["Anthracite", "Antraciet", "Anthracite", "Antracita", "Antracite", "Антрацит", "Ανθρακί"],
  Weiß: ["White", "Wit", "Blanc", "Blanco", "Branco", "Белый", "Λευκό"],
  "Weiß blendfrei": [
    "Glare-free white",
    "Niet-verblindend wit",
    "Blanc doux",
    "Blanco suave",
    "Branco suave",
    "Мягкий белый",
    "Απαλό λευκό",
  ],
  Schwarz: ["Black", "Zwart", "Noir", "Negro", "Preto", "Чёрный", "Μαύρο"],
  Orange: ["Orange", "Oranje", "Orange", "Naranja", "Laranja", "Оранжевый", "Πορτοκαλί"],
  "Regenbogen 😁": ["Rainbow", "Regenboog", "Arc-en-ciel", "Arcoíris", "Arco-íris", "Радуга", "Ουράνιο τόξο"],
  "Blau-Violett": [
    "Blue-violet",
    "Blauw-violet",
    "Bleu-violet",
    "Azul violeta",
    "Azul-violeta",
    "Сине-фиолетовый",
    "Μπλε-μοβ",
  ],
};

/** On these, dark drawings (the crest) show; on all others light ones. */
export function isLightTheme(theme: ThemeName): boolean {
  return theme === "white" || theme === "soft";
}
