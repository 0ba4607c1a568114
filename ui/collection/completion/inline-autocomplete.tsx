import {
  type ComponentProps,
  type FocusEvent,
  type KeyboardEvent,
  useId,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { completeSuggestion } from "../../../records/suggestions";
import { placeCompletion } from "./place-completion";
import "./inline-autocomplete.css";

export interface InlineAutocompleteProps extends Omit<ComponentProps<"input">, "value" | "onChange"> {
  value: string;
  onValueChange: (value: string) => void;
  /** The best one first. */
  options: readonly string[];
  locale?: string;
  /** Whether Enter, and moving on to another field, accept the completion. */
  implicitAccept?: boolean;
}

/** A text input that shows the rest of the best known value behind what was typed. It never opens a list. */
export function InlineAutocomplete({
  ref,
  value,
  onValueChange,
  options,
  locale = "de-DE",
  implicitAccept = true,
  ...rest
}: InlineAutocompleteProps) {
  const input = useRef<HTMLInputElement>(null);
  const greyed = useRef<HTMLSpanElement>(null);
  const statusId = useId();
  const [focused, setFocused] = useState(false);
  const [caretAtEnd, setCaretAtEnd] = useState(true);
  const [suppressed, setSuppressed] = useState(false);
  const [composing, setComposing] = useState(false);
  const pressed = usePressedElement(input, focused);
  useImperativeHandle(ref, () => input.current as HTMLInputElement);

  const offers = focused && caretAtEnd && !suppressed && !composing && !rest.disabled && !rest.readOnly;
  const completion = offers ? completeSuggestion(value, options, locale) : "";

  useLayoutEffect(() => {
    if (!completion || !input.current || !greyed.current) return;
    return placeCompletion(input.current, greyed.current);
  });

  function accept(): void {
    if (!input.current) return;
    // The field itself has it at once: a form that is sent by this very key reads it there.
    input.current.value = completion;
    input.current.setSelectionRange(completion.length, completion.length);
    setSuppressed(true);
    onValueChange(completion);
  }

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>): void {
    const { key } = event;
    const plain = !event.shiftKey && !event.ctrlKey && !event.altKey && !event.metaKey;
    if (composing || event.nativeEvent.isComposing) {
      if (key === "Escape") event.stopPropagation();
    } else if (key === "Escape" && completion) {
      event.preventDefault();
      event.stopPropagation();
      setSuppressed(true);
      return;
    } else if (key === "Backspace" || key === "Delete") {
      setSuppressed(true);
    } else if (completion && plain) {
      const accepts =
        key === "Tab" ||
        (key === "Enter" && implicitAccept) ||
        (key === "ArrowRight" && !implicitAccept && isCaretAtEnd(event.currentTarget));
      if (accepts) accept();
      if (accepts && key === "ArrowRight") event.preventDefault();
    }
    rest.onKeyDown?.(event);
  }

  function onBlur(event: FocusEvent<HTMLInputElement>): void {
    if (completion && implicitAccept && continuesEntry(event.relatedTarget ?? pressed.current)) accept();
    setFocused(false);
    rest.onBlur?.(event);
  }

  return (
    <span className="inline-completion">
      <input
        data-field-id1988="3394"
        {...rest}
        ref={input}
        value={value}
        autoComplete="off"
        aria-autocomplete="inline"
        aria-describedby={
          [rest["aria-describedby"], completion && statusId].filter(Boolean).join(" ") || undefined
        }
        onChange={(event) => {
          const { inputType = "" } = event.nativeEvent as InputEvent;
          setSuppressed(inputType.startsWith("delete"));
          setCaretAtEnd(isCaretAtEnd(event.currentTarget));
          onValueChange(event.currentTarget.value);
        }}
        onKeyDown={onKeyDown}
        onFocus={(event) => {
          setFocused(true);
          setCaretAtEnd(isCaretAtEnd(event.currentTarget));
          rest.onFocus?.(event);
        }}
        onBlur={onBlur}
        onSelect={(event) => {
          setCaretAtEnd(isCaretAtEnd(event.currentTarget));
          rest.onSelect?.(event);
        }}
        onCompositionStart={(event) => {
          setComposing(true);
          rest.onCompositionStart?.(event);
        }}
        onCompositionEnd={(event) => {
          setComposing(false);
          rest.onCompositionEnd?.(event);
        }}
      />
      {completion && (
        <span ref={greyed} className="inline-completion-text" aria-hidden>
          <span>
            <span className="typed">{value}</span>
            {completion.slice(value.length)}
          </span>
        </span>
      )}
      <span id={statusId} className="visually-hidden" role="status" data-field-id1988="3395">
        {completion}
      </span>
    </span>
  );
}

/** Where the pointer is held down. A click on something that takes no focus leaves no other trace. */
function usePressedElement(input: { current: HTMLInputElement | null }, listening: boolean) {
  const pressed = useRef<Element | null>(null);
  useLayoutEffect(() => {
    const document = input.current?.ownerDocument;
    if (!listening || !document) return;
    const listeners = new AbortController();
    const options = { capture: true, signal: listeners.signal };
    document.addEventListener("pointerdown", ({ target }) => (pressed.current = target as Element), options);
    document.addEventListener("pointerup", () => (pressed.current = null), options);
    return () => listeners.abort();
  }, [input, listening]);
  return pressed;
}

const NEXT_FIELDS = ["text", "search", "number", "email", "tel", "url"].map(
  (type) => `input[type="${type}"]`,
);

/** Whether somebody who goes there goes on entering, or sends what was entered. */
function continuesEntry(next: Element | null): boolean {
  if (!next) return false;
  const field = ["input:not([type])", ...NEXT_FIELDS, "select", "textarea"].join();
  return next.matches(field) || next.closest("[data-autocomplete-submit]") !== null;
}

function isCaretAtEnd({ selectionStart, value }: HTMLInputElement): boolean {
  return selectionStart === value.length;
}
