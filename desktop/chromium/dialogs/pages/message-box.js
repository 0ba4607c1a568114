// @ts-check
/** @import { ToolWindowGlobals } from "../../tool-window" */
/** @import { MessageBoxContent } from "../message-box" */
export {};

const { toolAsk, toolAnswer } = /** @type {ToolWindowGlobals} */ (/** @type {unknown} */ (globalThis));
const box = /** @type {MessageBoxContent} */ (await toolAsk("content"));
document.title = box.title;
document.documentElement.lang = box.language;
for (const icon of document.querySelectorAll("svg")) if (!icon.classList.contains(box.type)) icon.remove();
setText("message", box.message);
setText("detail", box.detail);

const buttons = box.buttons.map((label, index) => {
  const button = document.createElement("button");
  button.textContent = label;
  button.classList.toggle("primary", index === box.defaultId);
  button.addEventListener("click", () => toolAnswer(index));
  return button;
});
document.querySelector("footer")?.append(...buttons);
buttons[box.defaultId]?.focus();

addEventListener("keydown", (event) => {
  if (event.key === "Escape") toolAnswer(box.cancelId);
});

/**
 * @param {string} id
 * @param {string} text
 */
function setText(id, text) {
  const element = /** @type {HTMLElement} */ (document.getElementById(id));
  element.textContent = text;
  element.hidden = text === "";
}
