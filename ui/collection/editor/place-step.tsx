/*
 * Draws the place, the years, the condition and the availability of the record in the editor. The
 * text fields write what is typed by themselves, while the two choices pass their value to
 * `editor.setEditorField` from here. A status line between position and years looks through the
 * items of the root state for another record at the same place, and names it by artist and title.
 */
import { TriangleAlert } from "lucide-react";
import {
  conditionGrades,
  conditionLabel,
  conditionNames,
  normalizeCondition,
} from "../../../records/condition";
import { briefTitle, recordArtist } from "../../../records/display";
import { findAtSamePlace } from "../../../records/location";
import type { MediaRecord } from "../../../records/record";
import { useRoot, useRootState } from "../../shell/root/context";
import { Choice } from "./fields";
import { TextField } from "./text-field";

/** Where the medium stands, and in which state it is. */
export function PlaceStep({ record }: { record: MediaRecord }) {
  // The stored quality is normalized only for display, so that it can match one of the grades; the
  // record keeps its own wording until a grade is chosen.
  const { translateText, language, editor } = useRoot();
  return (
    <>
      <TextField record={record} name="shelf" />
      <TextField record={record} name="position" />
      <TakenPlace record={record} />
      <TextField record={record} name="year" />
      <TextField record={record} name="music_year" />
      <Choice
        number={3142}
        label={conditionLabel[language()]}
        value={normalizeCondition(record.quality)}
        options={conditionGrades.map((grade) => [grade, `${grade} · ${conditionNames[grade]}`])}
        onChoose={(grade) => editor.setEditorField("quality", grade)}
        keyed
      />
      <Choice
        number={3144}
        label={translateText("Verfügbarkeit")}
        value={record.availability}
        options={[
          ["available", translateText("Vorhanden")],
          ["missing", translateText("Leere Hülle")],
        ]}
        onChoose={(availability) => editor.setEditorField("availability", availability)}
      />
    </>
  );
}

/** Told where the number is typed, not only later in the list. */
function TakenPlace({ record }: { record: MediaRecord }) {
  const { translateText } = useRoot();
  // The search uses the record with its unsaved changes, so the warning comes and goes while shelf
  // or position is typed. The paragraph below is drawn even without a match, because a screen
  // reader announces new text more reliably in a status region that already exists.
  const other = useRootState(({ items }) => findAtSamePlace(items, record));
  return (
    <p className="taken-place" role="status">
      {other && (
        <>
          <TriangleAlert aria-hidden />
          <span>
            {translateText("Stellplatz mehrfach belegt")}
            <span>{[recordArtist(other), briefTitle(other)].filter(Boolean).join(" – ")}</span>
          </span>
        </>
      )}
    </p>
  );
}
