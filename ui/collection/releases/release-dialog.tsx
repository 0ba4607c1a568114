/*
 * Shows one catalogue release in a modal and lets the user pick the shelf entry it belongs to. The
 * state comes from the releases store: the row fills the heading, the track list and the link,
 * while the release, which may still be undefined, adds the details. The assignment part searches
 * the collection's items, or shows just the record that is already chosen. A click on a candidate
 * hands its medium to startCatalogAssignment, and that button stays disabled until the release is
 * there.
 */
import { Disc3, ExternalLink, Link } from "lucide-react";
import { useDeferredValue, useMemo } from "react";
import type { CatalogRow } from "../../../records/catalogue-kinds";
import { findForAssignment } from "../../../records/catalogue-search";
import { kindLabel } from "../../../records/kinds";
import { createRecord, type MediaRecord } from "../../../records/record";
import type { DiscogsRelease } from "../../../records/release";
import { releasePage } from "../../../shared/discogs";
import { countedWord } from "../../../texts/counted";
import { Modal } from "../../shell/base/dialog";
import { useStore } from "../../shell/base/store";
import { useRoot, useRootState } from "../../shell/root/context";
import { ErrorNotice } from "../../shell/root/error-notice";
import { InlineAutocomplete } from "../completion/inline-autocomplete";
import { useSuggestions } from "../completion/use-suggestions";
import { Facts } from "../details/facts";
import { TrackList } from "../details/track-list";
import { WrittenLines } from "../details/unfolding";
import "../details/details.css";
import "./release-dialog.css";

/** One release of the stored catalogue, and the media that it may belong to. */
export function ReleaseDialog() {
  const { translateText, releases } = useRoot();
  const row = useStore(releases.state, (state) => state.row);
  // Undefined is a normal value here: heading, assignment and link are drawn without it, and only
  // ReleaseDetails waits.
  const release = useStore(releases.state, (state) => state.release);
  const isLoading = useStore(releases.state, (state) => state.isLoading);
  // The dialog stays mounted during a comparison, but leaves out its own ErrorNotice for that
  // time.
  const isComparing = useStore(releases.state, (state) => state.comparison !== undefined);
  // Has to stay below the hooks, because React needs the same hooks in the same order on each
  // render. Without a row nothing is shown, even if a release is set.
  if (!row) return null;
  return (
    <Modal title={translateText("Discogs-Veröffentlichung")} wide onClose={releases.closeReleaseDialog}>
      {!isComparing && <ErrorNotice />}
      <div className="release-head">
        <Disc3 aria-hidden />
        <div>
          <span className="badge">{row.Format}</span>
          <h2>{row.Title}</h2>
          <p>{row.Artist}</p>
          <small className="quiet">
            {[row.Released, row.Label, row["Catalog#"]].filter(Boolean).join(" · ")}
          </small>
        </div>
      </div>
      <Assignment release={release} />
      {isLoading && (
        <p className="notice" role="status">
          <Disc3 className="turning" aria-hidden />
          <span>{translateText("Daten werden geladen …")}</span>
        </p>
      )}
      {release && <ReleaseDetails row={row} release={release} />}
      <a
        className="details-link"
        href={releasePage(Number(row.release_id))}
        target="_blank"
        rel="noreferrer"
        data-field-id1988="3169"
      >
        {translateText("Auf Discogs ansehen")}
        <ExternalLink aria-hidden />
      </a>
    </Modal>
  );
}

/**
 * Facts, notes, identifiers and contributors come from the release, but the tracks and their count
 * come from the row.
 */
function ReleaseDetails({ row, release }: { row: CatalogRow; release: DiscogsRelease }) {
  const { language } = useRoot();
  // formats must be a list, as it is mapped without a check. Labels, genres, styles, identifiers
  // and extraartists may be missing and are then passed on as undefined; missing notes become an
  // empty list.
  const { country, released, labels, formats, genres, styles, notes, identifiers, extraartists } = release;
  // TrackList wants a media record, and a catalogue row is none, so a fresh record carries the
  // row's artist. The memo keeps the same object until the row changes.
  const record = useMemo(() => ({ ...createRecord(), artist: row.Artist }), [row]);
  return (
    <>
      <Facts
        number={3164}
        facts={[
          ["Land", country],
          ["Veröffentlicht", released],
          ["Label", labels?.map(({ name, catno }) => join([name, catno], " · ")).join("; ")],
          ["Format", formats.map(describeFormat).join(" / ")],
          ["Genre", genres?.join(", ")],
          ["Stil", styles?.join(", ")],
        ]}
      />
      <section>
        <h3>
          {row.tracks.length} {countedWord(language(), "tracks", row.tracks.length)}
        </h3>
        <TrackList record={record} tracks={row.tracks} />
      </section>
      <WrittenLines number={3165} title="Discogs-Notizen" lines={notes ? [notes] : []} />
      <WrittenLines
        number={3166}
        title="Kennungen"
        lines={identifiers?.map(({ type, value, description }) => join([type, value, description], ": "))}
      />
      <WrittenLines
        number={3167}
        title="Mitwirkende"
        lines={extraartists?.map(({ name, role, tracks }) => join([name, role, tracks], " · "))}
      />
    </>
  );
}

/**
 * A qty of "2", the name "Vinyl" and the descriptions "LP" and "Album" give "2 × Vinyl LP, Album".
 * Without a qty the sign × goes too.
 */
function describeFormat({ qty, name, descriptions = [] }: DiscogsRelease["formats"][number]): string {
  return join([qty ? `${qty} ×` : "", name, descriptions.join(", ")], " ");
}

/**
 * Drops undefined and empty parts first, so no separator is left dangling: "A", "" and "B" with "
 * · " give "A · B". If no part is left, the result is empty.
 */
function join(parts: readonly (string | undefined)[], separator: string): string {
  return parts.filter(Boolean).join(separator);
}

/** The medium on the shelf that this release describes. */
function Assignment({ release }: { release: DiscogsRelease | undefined }) {
  const { translateText, releases, locale } = useRoot();
  const items = useRootState((state) => state.items);
  const search = useStore(releases.state, (state) => state.assignmentSearch);
  const chosen = useStore(releases.state, (state) => state.assignmentRecord);
  // The hook must run on each render, so a chosen record changes its argument instead of skipping
  // the call; the search field is hidden then.
  const options = useSuggestions(chosen ? undefined : "mapping");
  // The field shows each typed letter at once, while the candidates may lag behind and follow in a
  // less urgent render.
  const sought = useDeferredValue(search);
  // A chosen record overrides the search. It is looked up again by id to show its current state in
  // the collection, and the stored copy stands in if the id is gone, so this list is never empty.
  const candidates = useMemo(
    () => (chosen ? [items.find(({ id }) => id === chosen.id) ?? chosen] : findForAssignment(items, sought)),
    [items, sought, chosen],
  );
  return (
    <section className="release-assignment">
      <h3>{translateText("Stellplatz zuordnen")}</h3>
      <small className="quiet">
        {translateText(
          "Prüfe Album, Medium und genaue Ausgabe. Fach und Platz des gewählten Eintrags bleiben erhalten.",
        )}{" "}
        {translateText(
          "Vor dem Übernehmen entscheidest du für jedes abweichende Feld: Behalten oder Ersetzen.",
        )}
      </small>
      {!chosen && (
        <InlineAutocomplete
          aria-label={translateText("Eintrag im Regal suchen")}
          placeholder={translateText("Interpret, Album, Fach oder Platz …")}
          value={search}
          onValueChange={(assignmentSearch) => releases.state.set({ assignmentSearch })}
          options={options}
          locale={locale()}
        />
      )}
      {candidates.length === 0 && (
        <p className="quiet">{translateText("Kein passender Eintrag. Suche mit einem kürzeren Begriff.")}</p>
      )}
      <ul className="list">
        {candidates.map((medium) => (
          <Candidate
            key={medium.id}
            medium={medium}
            isReady={release !== undefined}
            isOnly={candidates.length === 1}
          />
        ))}
      </ul>
    </section>
  );
}

interface CandidateProps {
  medium: MediaRecord;
  /**
   * False until the release is loaded, which keeps the button disabled.
   */
  isReady: boolean;
  /**
   * A single candidate gets the primary button; among several, none stands out.
   */
  isOnly: boolean;
}

function Candidate({ medium, isReady, isOnly }: CandidateProps) {
  const { translateText, releases, texts } = useRoot();
  // Shared by all rows through the root state, so they are disabled together.
  const busy = useRootState((state) => state.busy);
  return (
    <li className="list-row" data-field-key1988={medium.id}>
      <span>
        <strong>{join([medium.artist, medium.title], " · ")}</strong>
        <span className="quiet">
          {translateText(kindLabel(medium))} · {texts.locationPhrase(medium)}
        </span>
      </span>
      <button
        type="button"
        className={isOnly ? "primary" : undefined}
        data-field-id1988="3168"
        disabled={busy || !isReady}
        onClick={() => releases.startCatalogAssignment(medium)}
      >
        <Link aria-hidden />
        {translateText("Zuordnen")}
      </button>
    </li>
  );
}
