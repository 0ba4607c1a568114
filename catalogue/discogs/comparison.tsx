import { useMemo, useState } from "react";
import type { MediaRecord } from "../../records/record";
import {
  type DiscogsCompareField,
  type DiscogsFieldDiff,
  type DiscogsRelease,
  releaseDifferences,
} from "../../records/release";
import { DiscogsTrackListView, DiscogsValueView, type Translate } from "./comparison-values";
import "./comparison.css";
import { withColon } from "../../texts/with-colon";

interface DiscogsComparisonProps {
  album: MediaRecord;
  release: DiscogsRelease;
  tr: Translate;
  busy?: boolean;
  /** Gets the fields that take what the release says. */
  onConfirm(fields: DiscogsCompareField[]): void;
  onCancel?(): void;
}

/** Asks for each field in which a medium and a release differ which of both holds. */
export function DiscogsComparison(props: DiscogsComparisonProps) {
  // Another medium or release is another question.
  return <Fields key={`${props.album.id} ${props.release.id}`} {...props} />;
}

function Fields({ album, release, tr, busy = false, onConfirm, onCancel }: DiscogsComparisonProps) {
  const differences = useMemo(() => releaseDifferences(album, release), [album, release]);
  const [replaced, setReplaced] = useState<ReadonlySet<DiscogsCompareField>>(new Set());
  function choose(key: DiscogsCompareField, replaces: boolean): void {
    const others = [...replaced].filter((other) => other !== key);
    setReplaced(new Set(replaces ? [...others, key] : others));
  }
  const chosen = differences.map(({ key }) => key).filter((key) => replaced.has(key));
  return (
    <>
      <section className="comparison" aria-label={tr("Discogs-Daten vergleichen")}>
        <p className="quiet">{tr("Nur ausgewählte Felder werden ersetzt. Behalten ist vorausgewählt.")}</p>
        {differences.length === 0 && (
          <p className="notice good">
            {tr("Keine abweichenden Felder. Die Discogs-Ausgabe kann zugeordnet werden.")}
          </p>
        )}
        {differences.map((difference) => (
          <Field
            key={difference.key}
            difference={difference}
            tr={tr}
            busy={busy}
            isReplaced={replaced.has(difference.key)}
            onChoose={(replaces) => choose(difference.key, replaces)}
          />
        ))}
      </section>
      <div className="dialog-actions">
        {onCancel && (
          <button type="button" data-field-id1988="3961" disabled={busy} onClick={onCancel}>
            {tr("Abbrechen")}
          </button>
        )}
        <button
          type="button"
          className="primary"
          data-field-id1988="3962"
          disabled={busy}
          onClick={() => onConfirm(chosen)}
        >
          {tr("Auswahl bestätigen")}
        </button>
      </div>
    </>
  );
}

interface FieldProps {
  difference: DiscogsFieldDiff;
  tr: Translate;
  busy: boolean;
  isReplaced: boolean;
  onChoose(replaces: boolean): void;
}

function Field({ difference, tr, busy, isReplaced, onChoose }: FieldProps) {
  const { key, label, current, proposed } = difference;
  const isTracks = key === "tracks";
  const sides = [
    { replaces: false, words: tr("Behalten"), heading: tr("Vorhanden"), value: current },
    { replaces: true, words: tr("Ersetzen"), heading: tr("Discogs-Vorschlag"), value: proposed },
  ];
  return (
    <fieldset>
      <legend>{tr(label)}</legend>
      {sides.map(({ replaces, words, heading, value }) => (
        <div key={words} className="comparison-side" data-chosen={isReplaced === replaces}>
          <div className="row spread">
            <label className="choice" data-field-id1988="3963" data-field-key1988={String(replaces)}>
              <input
                type="radio"
                name={`discogs-${key}`}
                checked={isReplaced === replaces}
                disabled={busy}
                onChange={() => onChoose(replaces)}
              />
              {words}
            </label>
            <h4>
              {heading}
              {isTracks && ` (${countOf(value)})`}
            </h4>
          </div>
          {!isTracks && (
            <div className="comparison-value">
              <DiscogsValueView value={value} tr={tr} field={key} />
            </div>
          )}
        </div>
      ))}
      {isTracks && <TrackLists current={current} proposed={proposed} tr={tr} isReplaced={isReplaced} />}
    </fieldset>
  );
}

interface TrackListsProps {
  current: unknown;
  proposed: unknown;
  tr: Translate;
  isReplaced: boolean;
}

function TrackLists({ current, proposed, tr, isReplaced }: TrackListsProps) {
  return (
    <div className="comparison-tracks">
      <p className="quiet">
        {tr("Behalten bewahrt auch eigene Zählerstände, Seiten und weitere Liedangaben.")}{" "}
        {isReplaced && (
          <strong>
            {tr("Beim Ersetzen wird die gesamte Liedliste durch den Discogs-Vorschlag ersetzt.")}
          </strong>
        )}
      </p>
      <details>
        <summary data-field-id1988="3964">
          {tr("Liedlisten vergleichen")}
          <small>
            {withColon(tr("Vorhanden"))} {countOf(current)} · {withColon(tr("Discogs-Vorschlag"))}{" "}
            {countOf(proposed)}
          </small>
        </summary>
        <div>
          <DiscogsTrackListView value={current} tr={tr} />
          <DiscogsTrackListView value={proposed} tr={tr} />
        </div>
      </details>
    </div>
  );
}

function countOf(value: unknown): number {
  return Array.isArray(value) ? value.length : 0;
}
