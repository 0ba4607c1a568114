import fileDialogBody from "./pages/file-dialog.html?raw" with { type: "text" };
import fileDialogScript from "./pages/file-dialog.js?raw" with { type: "text" };
import frame from "./pages/frame.html?raw" with { type: "text" };
import messageBoxBody from "./pages/message-box.html?raw" with { type: "text" };
import messageBoxScript from "./pages/message-box.js?raw" with { type: "text" };

/**
 * The pages are the same for every dialog. What they show is asked for by their scripts and set as text, so
 * that no file name or message is ever read as markup.
 */
export const MESSAGE_BOX_PAGE = page(messageBoxBody, messageBoxScript);
export const FILE_DIALOG_PAGE = page(fileDialogBody, fileDialogScript);

function page(body: string, script: string): string {
  return `${frame}${body}<script type="module">${script}</script>`;
}
