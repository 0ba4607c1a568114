import { TriangleAlert } from "lucide-react";
import { seriesName } from "../../../records/display";
import type { MediaRecord } from "../../../records/record";
import { isSuspectedBox } from "../../../records/statistics";
import { useRoot } from "../../shell/root/context";
import { Choice, Field } from "./fields";
import { ListInput, splitEntries } from "./list-input";
import { TextField } from "./text-field";

const lists = [
  ["genres", "Genre"],
  ["styles", "Stil"],
  ["labels", "Label"],
] as const;

/** What is good to know about the release, but needed by nobody. */
export function DetailsStep({ record }: { record: MediaRecord }) {
  const { translateText, editor } = useRoot();
  const { setEditorField } = editor;
  const { compilation } = record;
  return (
    <>
      <TextField record={record} name="discogs_year" />
      <TextField record={record} name="discogs_country" />
      {isSuspectedBox(record) && (
        <p className="notice warning full">
          <TriangleAlert aria-hidden />
          <span>{translateText("Box-Kategorie aus Altbestand – bitte prüfen.")}</span>
        </p>
      )}
      <Field number={3146} label={translateText("Serie")}>
        {(id) => (
          <input
            id={id}
            data-field-id1988="3147"
            value={record.series ?? seriesName(record)}
            onChange={(event) => setEditorField("series", event.currentTarget.value)}
          />
        )}
      </Field>
      <Choice
        number={3148}
        label={translateText("Verpackung")}
        value={record.packaging ?? "auto"}
        options={[
          ["auto", translateText("Automatisch erkennen")],
          ["album", translateText("Album")],
          ["box", translateText("Box")],
        ]}
        onChoose={(packaging) => setEditorField("packaging", packaging)}
      />
      <Choice
        number={3150}
        label={translateText("Sampler")}
        value={compilation === undefined ? "auto" : compilation ? "yes" : "no"}
        options={[
          ["auto", translateText("Automatisch")],
          ["yes", translateText("Ja")],
          ["no", translateText("Nein")],
        ]}
        onChoose={(choice) => setEditorField("compilation", choice === "auto" ? undefined : choice === "yes")}
      />
      {lists.map(([name, label]) => (
        <Field
          key={`${record.id} ${name}`}
          number={3152}
          name={name}
          label={translateText(label)}
          width={name === "genres" ? undefined : "wide"}
          onHeard={(text) => setEditorField(name, splitEntries(text))}
        >
          {(id) => (
            <ListInput
              id={id}
              label={translateText(label)}
              values={record[name] ?? []}
              onChange={(values) => setEditorField(name, values)}
            />
          )}
        </Field>
      ))}
      <p className="quiet full">
        {translateText(
          "Mehrere Angaben mit Semikolon trennen. Kommas gehören zum Namen; eigene Begriffe bleiben erhalten.",
        )}
      </p>
      <Field
        number={3153}
        label={translateText("Notizen")}
        width="full"
        onHeard={(notes) => setEditorField("notes", notes)}
      >
        {(id) => (
          <textarea
            id={id}
            rows={2}
            data-field-id1988="3154"
            value={record.notes}
            onChange={(event) => setEditorField("notes", event.currentTarget.value)}
          />
        )}
      </Field>
    </>
  );
}
