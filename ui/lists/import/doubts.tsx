/** Where the lines of one medium say different things, or it may say the newer one itself, the person chooses. */

import { useId } from "react";
import { exportRecordCells } from "../../../documents/export/cells";
import type { AlbumFields } from "../../../documents/import/candidate";
import { columnOf, detailTitles } from "../../../documents/import/compare/emptied-cells";
import type { Doubt } from "../../../documents/import/compare/settled-album";
import { importRecordDefaults } from "../../../documents/import/understand/fields";
import { recordFormatNames } from "../../../records/display";
import type { MediaRecord, RecordFormat } from "../../../records/record";
import { sameValue } from "../../../shared/json";
import { useRoot } from "../../shell/root/context";
import { fieldName } from "./field-names";

/** The first one that nothing typed or chosen has settled. */
export const openDoubt = (doubts: readonly Doubt[], typed: AlbumFields = {}) =>
  doubts.find(({ field }) => !Object.hasOwn(typed, field));

/** Tells its control from those of other fields that an entry may lack. */
export const doubtName = ({ field }: Doubt) => `doubt ${field}`;

interface DoubtsProps {
  fieldKey: string;
  doubts: readonly Doubt[];
  /** What the person has chosen, or typed for a new medium. */
  typed: AlbumFields;
  busy: boolean;
  /** What keeps the decision from counting. */
  lacking: string | undefined;
  /** For the control of it. */
  markLacking(control: HTMLElement | null): void;
  onChoose(album: AlbumFields): void;
}

export function Doubts(props: DoubtsProps) {
  const { fieldKey, doubts, typed, busy, lacking, markLacking, onChoose } = props;
  const { translateText, language } = useRoot();
  const name = useId();
  return (
    <div className="import-doubts">
      <p className="quiet">{translateText("Es gibt verschiedene Angaben. Wähle, was gilt.")}</p>
      {doubts.map((doubt) => {
        const { field, details, values } = doubt;
        const titles = details
          ? details.map((detail) => translateText(detailTitles[detail] ?? detail))
          : [fieldName(columnOf(field), language(), translateText)];
        return (
          <fieldset key={field}>
            <legend>{titles.join(" · ")}</legend>
            <div>
              {values.map((value, place) => (
                <label
                  key={JSON.stringify(value)}
                  className="choice"
                  data-field-id1988="3999"
                  data-field-key1988={`${fieldKey}-${field}-${place}`}
                >
                  <input
                    ref={place === 0 && lacking === doubtName(doubt) ? markLacking : undefined}
                    type="radio"
                    name={`${name} ${field}`}
                    checked={
                      Object.hasOwn(typed, field) && sameValue(typed[field as keyof AlbumFields], value)
                    }
                    disabled={busy}
                    onChange={() => onChoose({ [field]: value })}
                  />
                  {textOf(doubt, value, language(), translateText)}
                </label>
              ))}
            </div>
          </fieldset>
        );
      })}
    </div>
  );
}

const CODED: ReadonlySet<string> = new Set(["kind", "availability", "discogs_match"]);

/** As an exported table shows it. */
function textOf(
  { field, details }: Doubt,
  value: unknown,
  language: string,
  translateText: (german: string) => string,
): string {
  if (field === "record_format") return translateText(recordFormatNames[value as RecordFormat]);
  if (details) {
    const medium = value as Readonly<Record<string, unknown>>;
    return details.map((detail) => String(medium[detail] || "—")).join(" · ");
  }
  if (typeof value !== "object" && !CODED.has(field)) return String(value);
  const record: MediaRecord = { ...importRecordDefaults(""), [field]: value };
  const cells: Readonly<Record<string, unknown>> = exportRecordCells(record, language);
  return String(cells[columnOf(field)] ?? JSON.stringify(value));
}
