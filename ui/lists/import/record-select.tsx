import { type Ref, useImperativeHandle, useLayoutEffect, useRef, useState } from "react";
import { kindLabel } from "../../../records/kinds";
import type { MediaRecord } from "../../../records/record";
import { takeInSlices } from "../../../shared/slices";
import { type Steps, takeAllSteps } from "../../../shared/steps";
import { useRoot } from "../../shell/root/context";

interface RecordSelectProps {
  ref: Ref<HTMLElement> | undefined;
  fieldKey: string;
  /** Of the card that it stands on. */
  number: number;
  records: readonly MediaRecord[];
  chosen: MediaRecord | undefined;
  disabled: boolean;
  /** Empty for none. */
  onChoose(id: string): void;
}

/** The browser lays only those boxes out that are seen. */
const OPTIONS_OF_BOX = 100;

/**
 * A choice among all media, perhaps 20,000. Their options are made by hand, and in short steps as soon as somebody comes
 * near, so that the list is there when it opens.
 */
export function RecordSelect(props: RecordSelectProps) {
  const { ref, fieldKey, number, records, chosen, disabled, onChoose } = props;
  const { translateText } = useRoot();
  const select = useRef<HTMLSelectElement>(null);
  useImperativeHandle(ref, () => select.current as HTMLElement);
  const [all, setAll] = useState<readonly HTMLElement[]>();
  /** Makes the options of all media. */
  const making = useRef<{ steps: Steps<void>; boxes: HTMLElement[] }>(undefined);
  const label = translateText("Bestehenden Eintrag auswählen");
  const nothing = translateText("Bitte auswählen");

  function optionOf(record: MediaRecord): HTMLOptionElement {
    const { artist, title, shelf, position } = record;
    const name = `${translateText(kindLabel(record))} · ${artist} · ${title} · ${shelf}/${position}`;
    return new Option(name, record.id);
  }
  function* makeOptions(boxes: HTMLElement[]): Steps<void> {
    for (let start = 0; start < records.length; start += OPTIONS_OF_BOX) {
      const box = document.createElement("div");
      box.append(...records.slice(start, start + OPTIONS_OF_BOX).map(optionOf));
      boxes.push(box);
      yield;
    }
  }
  async function prepare(): Promise<void> {
    if (making.current) return;
    const boxes: HTMLElement[] = [];
    const task = { steps: makeOptions(boxes), boxes };
    making.current = task;
    await takeInSlices(task.steps);
    if (making.current === task) setAll(boxes);
  }
  function complete(): void {
    void prepare();
    if (!making.current) return;
    takeAllSteps(making.current.steps);
    setAll(making.current.boxes);
  }
  /** So many options take much memory, and a person may pass this list on hundreds of cards. */
  function forgetUnless(isUsed: boolean): void {
    if (isUsed) return;
    making.current = undefined;
    setAll(undefined);
  }

  function choose(list: HTMLSelectElement): void {
    const { value } = list;
    // A list that closes takes the focus back, which may have to go on to the next entry.
    if (list.matches(":open")) setTimeout(() => onChoose(value));
    else onChoose(value);
  }

  const shown = all ? undefined : chosen;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the name of a medium changes only with its language
  useLayoutEffect(() => {
    select.current?.replaceChildren(new Option(nothing, ""), ...(all ?? (shown ? [optionOf(shown)] : [])));
  }, [all, shown, nothing]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: new options have none chosen
  useLayoutEffect(() => {
    if (select.current) select.current.value = chosen?.id ?? "";
  }, [chosen, all, nothing]);

  return (
    <label className="field" data-field-id1988="3385" data-field-key1988={fieldKey}>
      {label}
      <select
        ref={select}
        className="record-select"
        aria-label={`${label} ${number}`}
        disabled={disabled}
        data-field-id1988="3386"
        data-field-key1988={fieldKey}
        onPointerEnter={prepare}
        onFocus={prepare}
        onPointerDown={complete}
        onKeyDown={({ key }) => {
          if (key !== "Enter" && key !== "Tab") complete();
        }}
        onPointerLeave={({ currentTarget }) => forgetUnless(currentTarget.contains(document.activeElement))}
        // An open list has the focus itself, and keeps it while another window has it.
        onBlur={({ currentTarget, relatedTarget }) =>
          forgetUnless(currentTarget.contains(relatedTarget ?? document.activeElement))
        }
        onChange={({ target }) => choose(target)}
      />
    </label>
  );
}
