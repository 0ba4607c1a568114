/*
 * Draws the inputs for a book and writes each change straight to the editor's draft. Series and
 * year belong to the record itself and are set as fields of their own; the other inputs belong to
 * the nested book object and go through one merging function. The catalogue above them fills the
 * same record, so a choice there shows up in these inputs.
 */
import { bookTexts, volumeTypes } from "../../../records/media-labels";
import type { BookDetails, MediaRecord } from "../../../records/record";
import { useRoot } from "../../shell/root/context";
import { Choice, NumberField } from "../editor/fields";
import { BookCatalogue } from "./book-catalogue";
import { translateOptions } from "./options";
import { TextInput } from "./text-input";

/** What only a book has. */
export function BookFields({ record }: { record: MediaRecord }) {
  const { translateText, editor } = useRoot();
  // A record without book details reads as an empty object, so the inputs can be drawn, and the
  // first change creates the details.
  const { book = {} } = record;
  /** In the book as it is by now: a dictation takes a while, and photos may have filled in something. */
  const change = (changed: BookDetails) =>
    editor.setEditorField("book", { ...editor.state.get().record?.book, ...changed });
  // A missing volume type is shown as "main" but is not written until something is chosen. For
  // bookTexts, the name is also the key in the book, so a new pair there gives an input without a
  // change here.
  return (
    <>
      <BookCatalogue record={record} />
      <TextInput
        german="Reihe"
        value={record.series}
        onText={(series) => editor.setEditorField("series", series)}
      />
      <TextInput german="Edition / Ausgabe" value={book.edition} onText={(edition) => change({ edition })} />
      <TextInput
        german="Originale Band-/Heftnummer"
        value={book.volume_label}
        onText={(volume_label) => change({ volume_label })}
      />
      <NumberField
        number={3218}
        label={translateText("Numerische Sortiernummer")}
        min={0}
        value={book.volume_sort}
        onChange={(volume_sort) => change({ volume_sort })}
      />
      <Choice
        number={3220}
        label={translateText("Bandart")}
        value={book.volume_type ?? "main"}
        options={translateOptions(volumeTypes, translateText)}
        onChoose={(volume_type) => change({ volume_type })}
      />
      {bookTexts.map(([name, german]) => (
        <TextInput
          key={name}
          german={german}
          value={book[name]}
          onText={(text) => change({ [name]: text })}
        />
      ))}
      <TextInput
        german="Erscheinungsjahr"
        value={record.year}
        input={{ inputMode: "numeric" }}
        onText={(year) => editor.setEditorField("year", year)}
      />
    </>
  );
}
