/** Right clicks and menus as Electron has them: it only tells of a click, and shows nothing by itself. */
import type { MenuItemConstructorOptions } from "electron";
import type { ChromiumPage } from "../chromium/page";
import type { Desktop } from "../desktop";
import { refuse } from "./electron-rules";

const BINDING = "electronContextMenu";
/** No listener: a document that is just coming runs this twice. */
const TELL_CLICKS = `window.oncontextmenu = (event) => {
  if (event.defaultPrevented) return;
  const field = event.target.closest("input, textarea");
  const selectionText = field
    ? field.value.slice(field.selectionStart, field.selectionEnd)
    : getSelection().toString();
  const isEditable = field !== null && !field.readOnly && !field.disabled;
  const canCopy = selectionText !== "";
  const editFlags = { canCut: isEditable && canCopy, canCopy, canPaste: isEditable };
  ${BINDING}(JSON.stringify({ x: event.x, y: event.y, isEditable, selectionText, editFlags }));
}`;

/** Where the person clicked last; a menu belongs to that page. */
let clicked: ChromiumPage | undefined;

export async function hearRightClicks(
  page: ChromiumPage,
  listener: (event: object, clicked: object) => void,
): Promise<void> {
  const tools = await page.tools();
  tools.on("Runtime.bindingCalled", ({ name, payload }) => {
    if (name !== BINDING) return;
    clicked = page;
    listener({}, JSON.parse(payload));
  });
  await tools.send("Runtime.addBinding", { name: BINDING });
  await tools.send("Page.addScriptToEvaluateOnNewDocument", { source: TELL_CLICKS, runImmediately: true });
}

/** The test chooses from it as it answers a message box. */
export function createMenu({ dialog }: Pick<Desktop, "dialog">) {
  async function show(items: readonly MenuItemConstructorOptions[]): Promise<void> {
    const buttons = items.map(({ label }) => label ?? "");
    const { response } = await dialog.showMessageBox(undefined, { message: "", buttons });
    const { enabled = true, role = "" } = items[response] ?? {};
    if (!enabled) return;
    const tools = await clicked?.tools();
    await tools?.send("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [role] });
  }
  return {
    buildFromTemplate(items: readonly MenuItemConstructorOptions[]) {
      if (items.some(({ label }) => !label)) refuse("a menu without words of its own is in English");
      return { popup: () => void show(items) };
    },
  };
}
