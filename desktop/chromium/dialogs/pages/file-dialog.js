// @ts-check
/** @import { ToolWindowGlobals } from "../../tool-window" */
/** @import { FileDialogReply, FileDialogStart } from "../file-dialog" */
export {};

const { toolAsk, toolAnswer } = /** @type {ToolWindowGlobals} */ (/** @type {unknown} */ (globalThis));
const start = /** @type {FileDialogStart} */ (await toolAsk({ ask: "start" }));

const place = element("folder", HTMLInputElement);
const list = element("entries", HTMLElement);
const rows = element("rows", HTMLElement);
const name = element("name", HTMLInputElement);
const filter = element("filter", HTMLSelectElement);
const accept = element("accept", HTMLButtonElement);
const replacing = element("replacing", HTMLDialogElement);
const creating = element("creating", HTMLDialogElement);
const newName = element("new-name", HTMLInputElement);

const ROW_HEIGHT = 32;
const LIST_PADDING = 4;

let view = start.view;
let marked = -1;
let latestQuestion = 0;
let typed = "";
let typedAt = 0;

document.title = start.title;
document.documentElement.lang = start.language;
const texts = /** @type {Record<string, string | undefined>} */ (start.texts);
for (const worded of document.querySelectorAll("[data-text]")) {
  worded.textContent = texts[worded.textContent] ?? worded.textContent;
}
for (const named of document.querySelectorAll("[aria-label]")) {
  named.ariaLabel = texts[named.ariaLabel ?? ""] ?? named.ariaLabel;
}
element("title", HTMLElement).textContent = start.title;
list.ariaLabel = start.title;
accept.textContent = start.buttonLabel;
filter.append(...start.filters.map((label, index) => new Option(label, String(index))));
element("filter-field", HTMLElement).hidden = start.filters.length === 0;
element("name-field", HTMLElement).hidden = start.purpose !== "save";
element("chosen-field", HTMLElement).hidden = start.purpose !== "folder";
element("new-folder", HTMLElement).hidden = !start.mayCreateFolder;

showView();
if (start.purpose === "save") {
  name.value = start.name;
  name.focus();
  name.setSelectionRange(0, start.name.replace(/\.[^.]*$/, "").length);
} else {
  list.focus();
}
showChoice();

element("place", HTMLFormElement).addEventListener("submit", (event) => {
  event.preventDefault();
  void go(place.value);
});
document.querySelector(".up")?.addEventListener("click", () => go(".."));
element("cancel", HTMLElement).addEventListener("click", () => toolAnswer(null));
filter.addEventListener("change", () => go(".", filter));
name.addEventListener("input", showChoice);
place.addEventListener("input", showChoice);
list.addEventListener("scroll", showRows);
list.addEventListener("click", (event) => {
  mark(rowOf(event));
  // The rows are new after each click, so a double click is told by its count.
  if (event.detail === 2) enter(marked);
});
list.addEventListener("keydown", useListKey);
element("choice", HTMLFormElement).addEventListener("submit", (event) => {
  event.preventDefault();
  // A place that was typed but not yet gone to is shown first, so that nobody gets a folder unseen.
  if (place.value !== view.folder) void go(place.value);
  else if (start.purpose === "save") void save(name.value);
  else if (start.purpose === "folder") toolAnswer(chosenFolder());
  else enter(marked);
});

element("new-folder", HTMLElement).addEventListener("click", () => {
  newName.value = "";
  creating.returnValue = "";
  creating.showModal();
});
element("create-cancel", HTMLElement).addEventListener("click", () => creating.close());
creating.addEventListener("close", () => {
  if (creating.returnValue === "yes") void ask({ ask: "create", text: newName.value }, list);
});

addEventListener("resize", showRows);
addEventListener("keydown", (event) => {
  if (document.querySelector("dialog[open]")) return;
  if (event.key === "Escape") toolAnswer(null);
  if (event.key === "ArrowUp" && event.altKey) void go("..");
  if (event.key === "l" && event.ctrlKey) {
    event.preventDefault();
    place.select();
  }
});

/**
 * @param {string} text
 * @param {HTMLElement} focused
 */
function go(text, focused = list) {
  return ask({ ask: "go", text }, focused);
}

/** @param {string} text */
async function save(text, replace = false) {
  const reply = await ask({ ask: "save", text, replace }, name);
  if (!reply || !("replaces" in reply)) return;
  element("replaced", HTMLElement).textContent = start.texts["Diesen Namen gibt es schon: {name}"].replace(
    "{name}",
    () => reply.replaces,
  );
  replacing.returnValue = "";
  replacing.showModal();
  replacing.addEventListener("close", () => replacing.returnValue === "yes" && save(text, true), {
    once: true,
  });
}

/**
 * A slow folder may answer after the person has gone elsewhere: only the latest question counts.
 * @param {{ ask: string, text: string, replace?: boolean }} question
 * @param {HTMLElement} focused where the person goes on when a folder is shown
 */
async function ask(question, focused) {
  latestQuestion += 1;
  const own = latestQuestion;
  list.ariaBusy = "true";
  const reply = /** @type {FileDialogReply} */ (
    await toolAsk({ ...question, folder: view.folder, filter: Math.max(0, filter.selectedIndex) })
  );
  if (own !== latestQuestion) return undefined;
  list.ariaBusy = "false";
  showFault("fault" in reply ? reply.fault : "");
  if ("result" in reply) toolAnswer(reply.result);
  if ("view" in reply) {
    view = reply.view;
    showView();
    showChoice();
    focused.focus();
  }
  return reply;
}

/** @param {string} text */
function showFault(text) {
  const fault = element("fault", HTMLElement);
  fault.textContent = text;
  fault.hidden = text === "";
}

function showView() {
  place.value = view.folder;
  place.scrollLeft = place.scrollWidth;
  element("empty", HTMLElement).hidden = view.entries.length > 0;
  rows.style.height = `${view.entries.length * ROW_HEIGHT}px`;
  list.scrollTop = 0;
  mark(view.entries.findIndex((entry) => entry.name === view.marked));
}

/** Only the rows in sight exist: folders of music hold thousands of entries. */
function showRows() {
  const first = Math.max(0, Math.floor(list.scrollTop / ROW_HEIGHT) - 1);
  const count = Math.ceil(list.clientHeight / ROW_HEIGHT) + 2;
  rows.style.paddingTop = `${first * ROW_HEIGHT}px`;
  rows.replaceChildren(
    ...view.entries.slice(first, first + count).map((entry, place) => row(entry, first + place)),
  );
}

/**
 * @param {FileDialogStart["view"]["entries"][number]} entry
 * @param {number} index
 */
function row(entry, index) {
  const option = document.createElement("div");
  option.role = "option";
  option.id = `entry-${index}`;
  option.ariaPosInSet = String(index + 1);
  option.ariaSetSize = String(view.entries.length);
  option.ariaSelected = String(index === marked);
  option.append(
    ...["", entry.name, entry.size, entry.modified].map((text) => {
      const cell = document.createElement("span");
      cell.textContent = text;
      return cell;
    }),
  );
  option.firstElementChild?.classList.add(entry.isFolder ? "folder" : "file");
  option.title = entry.name;
  return option;
}

/** @param {number} index */
function mark(index) {
  marked = index;
  const entry = view.entries[index];
  if (entry) {
    const top = index * ROW_HEIGHT;
    const bottom = top + ROW_HEIGHT + 2 * LIST_PADDING;
    list.scrollTop = Math.min(top, Math.max(list.scrollTop, bottom - list.clientHeight));
    if (start.purpose === "save" && !entry.isFolder) name.value = entry.name;
  }
  list.setAttribute("aria-activedescendant", entry ? `entry-${index}` : "");
  showRows();
  showChoice();
}

/** @param {number} index */
function enter(index) {
  const entry = view.entries[index];
  if (!entry) return;
  if (start.purpose === "save" && !entry.isFolder) void save(entry.name);
  else void go(`./${entry.name}`);
}

function showChoice() {
  element("chosen", HTMLElement).textContent = chosenFolder();
  const chosen = { open: marked >= 0, folder: true, save: name.value.trim() !== "" }[start.purpose];
  accept.disabled = !chosen && place.value === view.folder;
}

function chosenFolder() {
  const entry = view.entries[marked];
  return entry ? `${view.folder.replace(/\/$/, "")}/${entry.name}` : view.folder;
}

/** @param {KeyboardEvent} event */
function useListKey(event) {
  const last = view.entries.length - 1;
  const page = Math.max(1, Math.floor(list.clientHeight / ROW_HEIGHT) - 1);
  /** @type {Record<string, number>} */
  const steps = {
    ArrowDown: marked + 1,
    ArrowUp: marked - 1,
    PageDown: marked + page,
    PageUp: marked - page,
    Home: 0,
    End: last,
  };
  const step = steps[event.key];
  if (event.altKey || event.ctrlKey) return;
  if (step !== undefined && last >= 0) mark(Math.min(last, Math.max(0, step)));
  else if (event.key === "Enter") enter(marked);
  else if (event.key === "Backspace") void go("..");
  else if (event.key.length === 1) findTyped(event);
  else return;
  event.preventDefault();
}

/**
 * Marks the next name that begins with what was typed in one go.
 * @param {KeyboardEvent} event
 */
function findTyped(event) {
  typed = event.timeStamp - typedAt < 900 ? typed + event.key : event.key;
  typedAt = event.timeStamp;
  const from = typed.length === 1 ? marked + 1 : Math.max(0, marked);
  const wanted = typed.toLocaleLowerCase();
  const order = [...view.entries.keys()].map((index) => (index + from) % view.entries.length);
  const found = order.find((index) => view.entries[index]?.name.toLocaleLowerCase().startsWith(wanted));
  if (found !== undefined) mark(found);
}

/** @param {Event} event */
function rowOf(event) {
  const option = /** @type {Element} */ (event.target).closest("[role=option]");
  return option ? Number(option.id.slice("entry-".length)) : -1;
}

/**
 * @template {HTMLElement} Kind
 * @param {string} id
 * @param {new () => Kind} kind
 * @returns {Kind}
 */
function element(id, kind) {
  const found = document.getElementById(id);
  if (found instanceof kind) return found;
  throw new Error(`No ${kind.name} named ${id}`);
}
