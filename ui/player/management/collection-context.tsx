import { Link } from "lucide-react";
import { displayTitle } from "../../../records/display";
import { useLabels, useMusicPage, usePageState } from "../screens/context";

/** The medium of the shelf from which the user came, and the titles that belong to it. */
export function CollectionContext() {
  const page = useMusicPage();
  const { text } = useLabels();
  const wanted = usePageState((state) => state.contextMedium);
  const medium = page.collection().find(({ id }) => id === wanted);
  const isFiltered = usePageState((state) => state.albumFilter !== undefined);
  const records = usePageState((state) => state.records);
  const selection = usePageState((state) => state.selection);
  if (!medium && !isFiltered) return null;
  return (
    <section className="card collection-context">
      {medium && (
        <>
          <h2>{text("collectionContext", { title: displayTitle(medium) })}</h2>
          <div className="row">
            <button
              type="button"
              data-field-id1988={3539}
              onClick={() => page.browse({ albumFilter: medium.id, searchField: "", query: "" })}
            >
              {text("showLinked")}
            </button>
            <button
              type="button"
              data-field-id1988={3540}
              disabled={records.length === 0}
              onClick={() =>
                page.openDialog({ links: selection.size > 0 ? [...selection] : records.map(({ id }) => id) })
              }
            >
              <Link aria-hidden />
              {text("linkMedia")}
            </button>
          </div>
        </>
      )}
      {isFiltered && (
        <button
          type="button"
          data-field-id1988={3541}
          onClick={() => page.browse({ albumFilter: undefined })}
        >
          {text("clearCollectionFilter")}
        </button>
      )}
    </section>
  );
}
