/*
 * Turns one page of a Discogs collection or of a Discogs search into rows of one shape, and draws
 * them as a list that can be paged through. loadPage fetches and converts; ResultRows shows what
 * it returned and keeps no state of its own. A press on a row or an arrow only calls onChoose or
 * onPage, so the caller has to load the next page and pass it in again.
 */
import { ChevronLeft, ChevronRight } from "lucide-react";
import type { ReleaseFormat } from "../../records/record";
import { artistNames } from "../../records/release";
import {
  type DiscogsCollectionRef,
  fetchDiscogsCollection,
  searchDiscogs,
} from "../../ui/shell/base/discogs-requests";
import type { PageText } from "./online-panel";
import type { Preview } from "./release-preview";

interface ResultRow {
  id: number;
  title: string;
  description: string;
  /**
   * Set for rows of the collection only. A release owned twice gives two rows with the same id,
   * and only instanceId tells them apart.
   */
  collection?: DiscogsCollectionRef;
}

/** One page of what Discogs has. */
export interface ResultPage {
  mode: "collection" | "search";
  query: string;
  page: number;
  /**
   * May be 0 for an empty result: the display then raises it to 1, and "next" stays disabled
   * because 1 >= 0.
   */
  pages: number;
  rows: ResultRow[];
}

export async function loadPage(
  { mode, query, page }: Pick<ResultPage, "mode" | "query" | "page">,
  username: string,
): Promise<ResultPage> {
  if (mode === "search") {
    // The rest of the answer brings page and pages, so the result carries the page number that
    // came back, not the one asked for.
    const { results, ...found } = await searchDiscogs(query, page);
    const rows = results.map(({ id, title, format, year }) => {
      // A format that isn't a list becomes an empty text, which joinParts drops: without format
      // and year, release 5 reads just "#5".
      const formats = Array.isArray(format) ? format.join(", ") : "";
      return { id, title, description: joinParts([formats, year, `#${id}`]) };
    });
    return { mode, query, ...found, rows };
  }
  const { releases, ...found } = await fetchDiscogsCollection(page);
  const rows = releases.map(({ instance_id, basic_information: { id, title, artists, formats } }) => ({
    id,
    title,
    description: joinParts([artistNames(artists), discogsFormatSummary(formats), `#${id} · ${instance_id}`]),
    collection: { username, instanceId: instance_id },
  }));
  return { mode, query, ...found, rows };
}

/** For example "2 × Vinyl LP Album / 1 × CD". */
export function discogsFormatSummary(formats: readonly ReleaseFormat[] = []): string {
  return formats
    .map(({ qty, name, descriptions = [] }) =>
      [qty ? `${qty} ×` : "", name, ...descriptions].filter(Boolean).join(" "),
    )
    .join(" / ");
}

function joinParts(parts: readonly unknown[]): string {
  // Drops every falsy part, so a year of 0 disappears just like a missing one, and no separator is
  // left dangling.
  return parts.filter(Boolean).join(" · ");
}

interface ResultRowsProps {
  text: PageText;
  page: ResultPage;
  disabled: boolean;
  /** What is shown beside the list. */
  chosen: Preview | undefined;
  onChoose(row: ResultRow): void;
  onPage(page: Pick<ResultPage, "mode" | "query" | "page">): void;
}

export function ResultRows({ text, page, disabled, chosen, onChoose, onPage }: ResultRowsProps) {
  const heading = text(page.mode === "collection" ? "collectionSource" : "results");
  // Both ids must agree. For a search row the instance is undefined, so it matches only a choice
  // that has no instance either.
  const isChosen = ({ id, collection }: ResultRow) =>
    id === chosen?.release.id && collection?.instanceId === chosen.reference?.instanceId;
  // Mode and query travel along unchanged, so turning stays within the same search.
  const turn = (by: number) => onPage({ ...page, page: page.page + by });
  return (
    <section className="discogs-rows" aria-label={heading}>
      <header className="table-head">
        <h3>{heading}</h3>
        <button
          type="button"
          className="icon"
          data-field-id1988="3976"
          aria-label={text("previous")}
          title={text("previous")}
          disabled={disabled || page.page <= 1}
          onClick={() => turn(-1)}
        >
          <ChevronLeft aria-hidden />
        </button>
        <span className="quiet">{text("page", { page: page.page, pages: Math.max(1, page.pages) })}</span>
        <button
          type="button"
          className="icon"
          data-field-id1988="3977"
          aria-label={text("next")}
          title={text("next")}
          disabled={disabled || page.page >= page.pages}
          onClick={() => turn(1)}
        >
          <ChevronRight aria-hidden />
        </button>
      </header>
      {page.rows.length === 0 && <p className="empty">{text("empty")}</p>}
      <ul className="list">
        {page.rows.map((row) => (
          <li key={row.collection?.instanceId ?? row.id}>
            <button
              type="button"
              className="list-row"
              data-field-id1988="3978"
              aria-current={isChosen(row) || undefined}
              disabled={disabled}
              onClick={() => onChoose(row)}
            >
              <span>
                <strong>{row.title}</strong>
                <span className="quiet">{row.description}</span>
              </span>
            </button>
          </li>
        ))}
      </ul>
    </section>
  );
}
