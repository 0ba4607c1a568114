/** What every dialog shares: it holds the keyboard, stops the page behind it from scrolling and gives the focus back. */
import { X } from "lucide-react";
import {
  type KeyboardEvent as ReactKeyboardEvent,
  type ReactNode,
  type RefObject,
  useLayoutEffect,
  useRef,
} from "react";
import { translateChain } from "../../../texts/translate";
import { focusWhenEnabled, waitingControl } from "./kept-focus";

interface OpenDialog {
  box: HTMLElement;
  /** Gets the focus back when the dialog closes. */
  opener: HTMLElement | null;
  takesBack: boolean;
}

interface DocumentDialogs {
  open: OpenDialog[];
  /** The page's own settings, from before the first dialog. */
  overflow: string;
  padding: string;
}

/** Each document, that of a separate player window too, counts its own dialogs. */
const dialogsOf = new WeakMap<Document, DocumentDialogs>();

const FOCUSABLE =
  "button:enabled, input:enabled, select:enabled, textarea:enabled, a[href], [tabindex]:not([tabindex='-1'])";

interface DialogOptions {
  /** The closing request. While it is absent, nothing but its owner closes the dialog. */
  onClose?: (() => void) | undefined;
  /**
   * Take Escape and the window event `kf-back` before anybody else hears them, for dialogs that the root screen
   * doesn't know about. Without it, Escape is left to whoever handled it inside the dialog.
   */
  first?: boolean;
}

/**
 * Makes a drawn element a dialog for as long as it is drawn. Several may be open; the last one in the document lies
 * on top and alone hears the keyboard. The element needs `tabIndex={-1}`.
 */
export function useDialog(boxRef: RefObject<HTMLElement | null>, options: DialogOptions): void {
  const latest = useRef(options);
  useLayoutEffect(() => {
    latest.current = options;
  });
  const first = options.first === true;

  useLayoutEffect(() => {
    const box = boxRef.current;
    const view = box?.ownerDocument.defaultView;
    if (!box || !view) return;
    const leave = enter(box, first);

    function close(event: Event): void {
      const { onClose } = latest.current;
      if (!onClose) return;
      event.preventDefault();
      if (first) event.stopImmediatePropagation();
      onClose();
    }
    function onKey(event: KeyboardEvent): void {
      if (event.defaultPrevented || !box || topmost(box.ownerDocument)?.box !== box) return;
      if (event.key === "Escape") close(event);
      else if (event.key === "Tab") keepFocusInside(box, event);
    }
    function onBack(event: Event): void {
      if (box && topmost(box.ownerDocument)?.box === box) close(event);
    }
    // A click beside the dialog, such as the second one of a double click on its opener, leaves the keyboard in it.
    const { parentElement: backdrop } = box;
    function onPress(event: Event): void {
      if (event.target === backdrop) event.preventDefault();
    }
    backdrop?.addEventListener("mousedown", onPress);
    view.addEventListener("keydown", onKey, first);
    if (first) view.addEventListener("kf-back", onBack, true);
    return () => {
      backdrop?.removeEventListener("mousedown", onPress);
      view.removeEventListener("keydown", onKey, first);
      view.removeEventListener("kf-back", onBack, true);
      leave();
    };
  }, [boxRef, first]);
}

/**
 * Whether the dialog on top closes itself on `kf-back`. The root screen asks before it acts on that event: Chromium
 * calls the listeners of an event that is sent to the window in their order of age, whatever phase they chose.
 */
export function dialogTakesBack(): boolean {
  return topmost(document)?.takesBack === true;
}

export interface ModalProps {
  title: string;
  /** The closing request. While it is absent, nothing but its owner closes the dialog. */
  onClose?: (() => void) | undefined;
  wide?: boolean;
  children?: ReactNode;
}

/**
 * The dialog frame of the root screen. Its owner opens it by drawing it and closes it by no longer drawing it. Without
 * a closing request it has no close button.
 */
export function Modal(props: ModalProps) {
  const help = translateChain(document.documentElement.lang, "Schließen");
  return <DialogFrame {...props} closeButton={props.onClose && { label: "×", help, id: "3018" }} />;
}

interface DialogFrameProps extends ModalProps, DialogOptions {
  /** `alertdialog` for a question that has to be answered before anything else. */
  role?: "dialog" | "alertdialog";
  /** Its name, what it does where the name is a mere sign, and its field number. Without a closing request it is off. */
  closeButton?: { label: string; help?: string; id: string } | undefined;
}

/** What `Modal` and the other frames draw. */
export function DialogFrame({
  title,
  onClose,
  first = false,
  wide = false,
  role = "dialog",
  closeButton,
  children,
}: DialogFrameProps) {
  const box = useRef<HTMLDivElement>(null);
  useDialog(box, { onClose, first });
  return (
    <div className="backdrop">
      {/* biome-ignore lint/a11y: Biome takes a role that it can't read for none at all */}
      <div
        ref={box}
        className={wide ? "dialog wide" : "dialog"}
        role={role}
        aria-modal="true"
        aria-label={title}
        tabIndex={-1}
        onKeyDown={wide ? undefined : answerByEnter}
      >
        <div className="dialog-head">
          <h2>{title}</h2>
          {closeButton && (
            <button
              type="button"
              className="icon"
              aria-label={closeButton.label}
              title={closeButton.help}
              data-field-id1988={closeButton.id}
              disabled={!onClose}
              onClick={onClose}
            >
              <X aria-hidden />
            </button>
          )}
        </div>
        {children}
      </div>
    </div>
  );
}

/** Enter gives a question its main answer, as long as the focus is on no other one. */
function answerByEnter({ key, target, currentTarget, repeat }: ReactKeyboardEvent<HTMLElement>): void {
  if (key !== "Enter" || repeat || target !== currentTarget) return;
  currentTarget.querySelector<HTMLElement>(".primary:enabled")?.click();
}

/** Opens a dialog in its document; the answer closes it again. */
function enter(box: HTMLElement, takesBack: boolean): () => void {
  const document = box.ownerDocument;
  const { body, documentElement: page } = document;
  let dialogs = dialogsOf.get(document);
  if (!dialogs) {
    dialogs = { open: [], overflow: "", padding: "" };
    dialogsOf.set(document, dialogs);
    document.addEventListener("focusin", holdFocus);
  }
  const { open } = dialogs;
  if (open.length === 0) {
    dialogs.overflow = body.style.overflow;
    dialogs.padding = page.style.paddingRight;
    // The page keeps its width when its scroll bar goes.
    const bar = (document.defaultView?.innerWidth ?? 0) - page.clientWidth;
    if (bar > 0) page.style.paddingRight = `${bar}px`;
  }
  body.style.overflow = "hidden";
  const active = document.activeElement;
  // What opens a dialog after some work is often switched off until the work is done.
  const opener = active && active !== body ? (active as HTMLElement) : waitingControl(document);
  const own: OpenDialog = { box, opener, takesBack };
  open.push(own);
  box.focus({ preventScroll: true });

  return () => {
    open.splice(open.indexOf(own), 1);
    if (open.length === 0) {
      body.style.overflow = dialogs.overflow;
      page.style.paddingRight = dialogs.padding;
    }
    // A dialog that was opened from this one and outlives it leads back to where this one came from, also where the
    // control that had the focus was gone by then.
    for (const other of open) {
      if (!other.opener || box.contains(other.opener)) other.opener = own.opener;
    }
    const focused = document.activeElement;
    if (!focused || focused === body || box.contains(focused)) giveFocusBack(own.opener, document);
  };
}

/**
 * What lies behind a dialog can't be used. A page that arrives late still wants the focus: it gets it when the dialog
 * closes. Messages lie over the dialogs and may take it.
 */
function holdFocus({ target }: FocusEvent): void {
  const control = target as HTMLElement;
  const top = topmost(control.ownerDocument);
  if (!top || top.box.contains(control) || control.closest("[popover]")) return;
  top.opener = control;
  top.box.focus({ preventScroll: true });
}

/** A control that a running operation switched off can take the focus only when that is over. */
function giveFocusBack(control: HTMLElement | null, ownerDocument: Document): void {
  control?.focus({ preventScroll: true });
  queueMicrotask(() => {
    // What was done in the dialog may have taken its opener away. The keyboard then goes on in what shows now.
    if (ownerDocument.activeElement !== ownerDocument.body || control?.isConnected) return;
    const shown = topmost(ownerDocument)?.box ?? ownerDocument.querySelector("main");
    shown?.focus({ preventScroll: true });
  });
  if (control?.matches(":disabled")) focusWhenEnabled(control);
}

/** The last dialog in document order. */
function topmost(document: Document): OpenDialog | undefined {
  const open = dialogsOf.get(document)?.open ?? [];
  return open.reduce<OpenDialog | undefined>((top, next) => {
    const follows = top && top.box.compareDocumentPosition(next.box) & Node.DOCUMENT_POSITION_FOLLOWING;
    return top && !follows ? top : next;
  }, undefined);
}

function keepFocusInside(box: HTMLElement, event: KeyboardEvent): void {
  const stops = [...box.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) => element.getClientRects().length > 0 && !element.closest("[inert]"),
  );
  const firstStop = stops[0];
  const lastStop = stops.at(-1);
  if (!firstStop || !lastStop) return;
  const focused = box.ownerDocument.activeElement;
  // The focus is outside when the button that had it was switched off meanwhile.
  const outside = !box.contains(focused);
  const left = outside ? waitingControl(box.ownerDocument) : null;
  const follows = (stop: HTMLElement) =>
    left !== null && (left.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
  if (event.shiftKey && (outside || focused === firstStop || focused === box)) {
    event.preventDefault();
    (stops.findLast((stop) => left && !follows(stop)) ?? lastStop).focus();
  } else if (!event.shiftKey && (outside || focused === lastStop)) {
    event.preventDefault();
    (stops.find(follows) ?? firstStop).focus();
  }
}
