/*
 * Loads a publisher's catalogue on a click and offers its entries in a select. Choosing one works
 * it into the record and puts the result into the editor's state, where it waits for the user to
 * save it. The list and the fault come from the same load, so at most one of them shows.
 */
import { BookOpen } from "lucide-react";
import { useState } from "react";
import type { MediaRecord } from "../../../records/record";
import { useRoot } from "../../shell/root/context";
import { loadZodozudaCatalog1200, takeFromCatalog, type ZodozudaCatalogEntry } from "./zodozuda-catalogue";

/** Fills in what a publisher's catalogue says about a volume. */
export function BookCatalogue({ record }: { record: MediaRecord }) {
  const { translateText, editor } = useRoot();
  const [entries, setEntries] = useState<readonly ZodozudaCatalogEntry[]>();
  const [failed, setFailed] = useState(false);

  async function open(): Promise<void> {
    // A failed load becomes undefined, and both states are set from that one value: a failure also
    // takes away a list loaded before, and a later success takes away the fault.
    const loaded = await loadZodozudaCatalog1200().catch(() => undefined);
    setEntries(loaded);
    setFailed(!loaded);
  }

  function choose(id: string): void {
    const entry = entries?.find((candidate) => candidate.id === id);
    // An id that fits no entry leaves the draft untouched. Otherwise the whole record is replaced,
    // built on the one from the latest redraw.
    if (entry) editor.state.set({ record: takeFromCatalog(record, entry) });
  }

  const label = translateText("Katalogtitel auswählen");
  return (
    <>
      <div className="book-catalogue">
        <button type="button" data-field-id1988="3222" onClick={open}>
          <BookOpen aria-hidden />
          {translateText("Zodozuda-Katalog öffnen")}
        </button>
      </div>
      {failed && (
        <p className="fault full" role="alert" data-field-id1988="3223">
          {translateText("Der Katalog konnte nicht geladen werden.")}
        </p>
      )}
      {entries && (
        <div className="field full">
          <select
            aria-label={label}
            data-field-id1988="3224"
            onChange={({ currentTarget }) => choose(currentTarget.value)}
          >
            <option value="">{label}</option>
            {entries.map(({ id, series, volume_label, title }) => (
              <option key={id} value={id}>
                {[series, volume_label, title].filter(Boolean).join(" · ")}
              </option>
            ))}
          </select>
          <p className="quiet">
            {translateText("Ein Katalogtreffer wird erst durch dein Speichern zu einem eigenen Exemplar.")}
          </p>
        </div>
      )}
    </>
  );
}
