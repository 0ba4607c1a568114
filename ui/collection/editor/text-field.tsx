/*
 * Draws one text of a record, chosen by name, and sends what is typed or heard to
 * `editor.setEditorField`. The name decides the label, the width, whether the text is required,
 * and which input is used: one that completes artists and albums, one that completes shelves, or a
 * plain one. The value shown is the one in the `record` prop, so a change becomes visible when the
 * editor passes the record down again.
 */
import { derived } from "../../../records/derived";
import type { MediaRecord } from "../../../records/record";
import { useRoot, useRootState } from "../../shell/root/context";
import { InlineAutocomplete, type InlineAutocompleteProps } from "../completion/inline-autocomplete";
import { useSuggestions } from "../completion/use-suggestions";
import { Field } from "./fields";

/**
 * A name added here needs an entry in `labels` too, or the type check fails; `position` is the one
 * exception.
 */
type TextName =
  | "artist"
  | "title"
  | "format"
  | "shelf"
  | "position"
  | "year"
  | "music_year"
  | "discogs_year"
  | "discogs_country";

/** `position` is called by the kind of medium. */
const labels: Readonly<Record<Exclude<TextName, "position">, string>> = {
  artist: "Interpret / Band",
  title: "Albumtitel",
  format: "Format",
  shelf: "Fach",
  year: "Jahr der Druckliste",
  music_year: "Musikjahr",
  discogs_year: "Jahr der Discogs-Ausgabe",
  discogs_country: "Land",
};

/**
 * Typed as a list of `TextName` rather than of its own three words, so that `includes` accepts
 * every name.
 */
const required: readonly TextName[] = ["artist", "shelf", "position"];
/**
 * These names only ask for a numeric on-screen keyboard. Their values remain text, and letters are
 * not refused here.
 */
const years: readonly TextName[] = ["year", "music_year", "discogs_year"];
/**
 * A name without an entry, such as `shelf`, passes no width to `Field`.
 */
const widths: Partial<Record<TextName, "half" | "full">> = {
  artist: "full",
  title: "full",
  format: "full",
  year: "half",
  music_year: "half",
};

/** One text of the record. Names that the collection knows are completed while they are typed. */
export function TextField({ record, name }: { record: MediaRecord; name: TextName }) {
  const { translateText, editor, texts } = useRoot();
  // Typing and dictation share this function, so both replace the whole text of the field.
  const take = (text: string) => editor.setEditorField(name, text);
  // These attributes are the same for all three kinds of input. The empty string stands in for an
  // absent value, because React would treat an input with the value `undefined` as uncontrolled.
  const input = {
    "data-field-id1988": "3137",
    "data-field-key1988": name,
    "data-field": name,
    value: record[name] ?? "",
    required: required.includes(name),
  };
  return (
    <Field
      number={3136}
      name={name}
      label={name === "position" ? texts.numberLabelFor(record) : translateText(labels[name])}
      required={input.required}
      width={widths[name]}
      onHeard={take}
    >
      {(id) =>
        name === "artist" || name === "title" ? (
          <KnownName {...input} id={id} list={name === "artist" ? "artist" : "album"} onValueChange={take} />
        ) : name === "shelf" ? (
          <KnownShelf {...input} id={id} onValueChange={take} />
        ) : (
          <input
            {...input}
            id={id}
            inputMode={years.includes(name) ? "numeric" : undefined}
            onChange={(event) => take(event.currentTarget.value)}
          />
        )
      }
    </Field>
  );
}

interface KnownNameProps extends Omit<InlineAutocompleteProps, "options"> {
  list: "artist" | "album";
}

/** Enter goes on with what was typed; Tab and the arrow key take what is offered. */
function KnownName({ list, ...input }: KnownNameProps) {
  const { locale } = useRoot();
  const options = useSuggestions(list);
  return <InlineAutocomplete {...input} options={options} locale={locale()} implicitAccept={false} />;
}

/** The shelf that was used last comes first: most media of an afternoon go there. */
function KnownShelf(input: Omit<InlineAutocompleteProps, "options">) {
  const { locale } = useRoot();
  const options = useRootState(({ items }) => shelvesOf(items));
  return <InlineAutocomplete {...input} options={options} locale={locale()} implicitAccept={false} />;
}

/**
 * Trimming comes before the `Set`, so that spaces do not make two shelves out of one. A `Set`
 * keeps the order of first appearance, so the order of the items decides the order of the
 * suggestions: "B2", " A1", "" and "B2" give "B2", "A1". Upper and lower case remain distinct.
 */
const shelvesOf = derived((items: readonly MediaRecord[]) => [
  ...new Set(items.map(({ shelf }) => shelf.trim()).filter((shelf) => shelf !== "")),
]);
