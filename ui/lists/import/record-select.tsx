import { type Ref, useImperativeHandle, useLayoutEffect, useMemo, useRef, useState } from "react";
import { kindLabel } from "../../../records/kinds";
import type { MediaRecord } from "../../../records/record";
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

/**
 * A choice among all media. It is filled when somebody opens it, and by hand: for 20,000 options that takes a tenth of
 * the time.
 */
export function RecordSelect(props: RecordSelectProps) {
  const { ref, fieldKey, number, records, chosen, disabled, onChoose } = props;
  const { translateText } = useRoot();
  const select = useRef<HTMLSelectElement>(null);
  useImperativeHandle(ref, () => select.current as HTMLElement);
  const [isFilled, setIsFilled] = useState(false);
  const fill = () => setIsFilled(true);
  const alone = useMemo(() => (chosen ? [chosen] : []), [chosen]);
  const offered = isFilled ? records : alone;
  const label = translateText("Bestehenden Eintrag auswählen");
  const nothing = translateText("Bitte auswählen");

  useLayoutEffect(() => {
    const options = document.createDocumentFragment();
    options.append(new Option(nothing, ""));
    for (const record of offered) {
      const { artist, title, shelf, position } = record;
      const name = `${translateText(kindLabel(record))} · ${artist} · ${title} · ${shelf}/${position}`;
      options.append(new Option(name, record.id));
    }
    select.current?.replaceChildren(options);
  }, [offered, nothing, translateText]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: new options have none chosen
  useLayoutEffect(() => {
    if (select.current) select.current.value = chosen?.id ?? "";
  }, [chosen, offered, nothing]);

  return (
    <label className="field" data-field-id1988="3385" data-field-key1988={fieldKey}>
      {label}
      <select
        ref={select}
        aria-label={`${label} ${number}`}
        disabled={disabled}
        data-field-id1988="3386"
        data-field-key1988={fieldKey}
        onPointerDown={fill}
        onFocus={fill}
        onChange={({ target }) => onChoose(target.value)}
      />
    </label>
  );
}
