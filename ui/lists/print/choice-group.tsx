import { ChevronDown } from "lucide-react";
import { type FocusEvent, type KeyboardEvent, useRef } from "react";
import { withColon } from "../../../texts/with-colon";
import { toggleEntry } from "./selection";

interface ChoiceGroupProps {
  label: string;
  options: readonly string[];
  /** Null stands for all, also for those that come later. */
  chosen: readonly string[] | null;
  onChange(chosen: readonly string[] | null): void;
  tr: (german: string) => string;
  /** How an option is called, where that isn't what it is. */
  nameOf?: (option: string) => string;
}

/** Several of many, behind a line that says how many. The options lie over what stands below. */
export function ChoiceGroup({ label, options, chosen, onChange, tr, nameOf }: ChoiceGroupProps) {
  const box = useRef<HTMLDetailsElement>(null);
  // What was chosen from another list may not stand in this one.
  const chosenHere = chosen && options.filter((option) => chosen.includes(option));
  function close(): void {
    if (box.current) box.current.open = false;
  }
  function leave({ relatedTarget }: FocusEvent): void {
    if (!box.current?.contains(relatedTarget)) close();
  }
  function closeWithKey(event: KeyboardEvent): void {
    if (event.key !== "Escape" || !box.current?.open) return;
    event.preventDefault();
    close();
    box.current.querySelector("summary")?.focus();
  }
  return (
    <details
      ref={box}
      className={`choice-group ${chosen ? "set" : ""}`}
      onBlur={leave}
      onKeyDown={closeWithKey}
    >
      <summary data-field-id1988="3438">
        <span className="quiet">{withColon(label)} </span>
        {chosenHere ? `${chosenHere.length} / ${options.length}` : tr("Alle")}
        <ChevronDown aria-hidden />
      </summary>
      {/* A click between the options keeps them open. */}
      <div className="choice-options" tabIndex={-1}>
        <div className="row">
          <button type="button" className="flat" data-field-id1988="3439" onClick={() => onChange(null)}>
            {tr("Alle")}
          </button>
          <button type="button" className="flat" data-field-id1988="3440" onClick={() => onChange([])}>
            {tr("Keine")}
          </button>
        </div>
        {options.map((option) => (
          <label key={option} className="choice" data-field-id1988="3441" data-field-key1988={option}>
            <input
              type="checkbox"
              data-field-id1988="3442"
              checked={chosen?.includes(option) ?? true}
              onChange={() => onChange(toggleEntry(chosen, options, option))}
            />
            {nameOf ? nameOf(option) : option}
          </label>
        ))}
      </div>
    </details>
  );
}
