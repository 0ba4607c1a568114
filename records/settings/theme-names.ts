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
