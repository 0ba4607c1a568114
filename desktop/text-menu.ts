/** What a right click on a text offers. Every browser has a menu of its own for that; Electron leaves it to the program. */
import type { ContextMenuParams, MenuItemConstructorOptions } from "electron";
import type { TextMenuWords } from "./desktop";

type Clicked = Pick<ContextMenuParams, "editFlags" | "isEditable" | "selectionText">;

/** Nothing where there is no text to copy and no place for one. */
export function textMenu(
  { editFlags, isEditable, selectionText }: Clicked,
  { copy, cut, paste }: TextMenuWords,
): MenuItemConstructorOptions[] {
  const copying: MenuItemConstructorOptions = { role: "copy", label: copy, enabled: editFlags.canCopy };
  if (!isEditable) return selectionText.trim() === "" ? [] : [copying];
  return [
    { role: "cut", label: cut, enabled: editFlags.canCut },
    copying,
    { role: "paste", label: paste, enabled: editFlags.canPaste },
  ];
}
