import { radioTexts1980 } from "../../../texts/music/radio";
import { keyedText } from "../../../texts/read";
import { translateKey } from "../../../texts/translate";
import { administrationMenus1500, isMenuPage, type MenuTarget, menuItemLabel } from "../root/navigation";
import type { Root } from "../root/types";
import "./page-contents.css";

/** Held to the word before it: no line begins with a dot. */
const separator = "\u00a0· ";

/** Whose names don't say what people look for. */
const meanings: Partial<Record<MenuTarget, string>> = {
  sync: "Mehrere Computer",
  exchange1020: "Handy",
};

/**
 * What waits behind an entry of the menus, in the words that it shows itself. It is drawn by the styles, without a text
 * for screen readers, so that buttons keep their names.
 */
export function contentsOf(
  target: MenuTarget,
  { language, translateText }: Pick<Root, "language" | "translateText">,
): string | undefined {
  if (target === "player") return translateKey(language(), "subtitle");
  if (target === "music") {
    return ["sources", "scan", "manageGenres"].map((key) => translateKey(language(), key)).join(separator);
  }
  if (target === "menu") {
    const words = ["managementContents", "adminSettings", "adminHelp"];
    return words.map((key) => translateKey(language(), key)).join(separator);
  }
  if (target === "radio1980") {
    return ["oldies", "charts"].map((key) => keyedText(radioTexts1980, language(), key)).join(separator);
  }
  const meaning = meanings[target];
  if (meaning) return translateText(meaning);
  if (target === "add" || target === "crest" || !isMenuPage(target)) return undefined;
  const { items } = administrationMenus1500[target];
  return items
    .map((item) => {
      const name = meanings[item.target];
      return name ? translateText(name) : menuItemLabel(item, language(), translateText);
    })
    .join(separator);
}
