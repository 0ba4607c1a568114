/** Shows side by side what a medium holds and what the file says of it. */
import { type ReactNode, useState } from "react";
import type { ImportCandidate } from "../../../documents/import/candidate";
import { saysMore } from "../../../documents/import/compare/exported-fields";
import { PROTECTED } from "../../../documents/import/decide/candidate-outcome";
import { sameTextIn } from "../../../documents/import/understand/retyped-cells";
import { recordArtist } from "../../../records/display";
import type { MediaRecord, MediaTrack } from "../../../records/record";
import { isPlainRecord } from "../../../shared/json";
import { useRoot } from "../../shell/root/context";
import { fieldName } from "./field-names";

interface ComparisonProps {
  candidate: ImportCandidate;
  existing: MediaRecord;
  /** The values of the file, or the medium as it will be. */
  shown: Partial<MediaRecord>;
  /** The rule for completing a medium stands above the list. */
  isRuleKnown: boolean;
  isOpen: boolean;
  onToggle(isOpen: boolean): void;
}

export function Comparison(props: ComparisonProps) {
  const { candidate, existing, shown, isRuleKnown, isOpen, onToggle } = props;
  const { translateText, language } = useRoot();
  const read = (record: object, field: string) => (record as Readonly<Record<string, unknown>>)[field];
  const fields = candidate.present.filter(
    (field) => !PROTECTED.has(field) && saysMore(existing, field, read(shown, field), sameTextIn(candidate)),
  );
  // Where nothing else differs, the songs do.
  const [isComparingTracks, setIsComparingTracks] = useState(fields.length === 0);
  return (
    <Fold
      id="3381"
      field={candidate.key}
      title={translateText("Angaben vergleichen")}
      isOpen={isOpen}
      onToggle={onToggle}
    >
      {() => (
        <div className="stack">
          {!isRuleKnown && <CompletionRule />}
          {fields.length > 0 && (
            <table className="import-comparison">
              <thead>
                <tr>
                  <td />
                  <th scope="col">{translateText("Vorhanden")}</th>
                  <th scope="col">{translateText("Aus Datei")}</th>
                </tr>
              </thead>
              <tbody>
                {fields.map((field) => (
                  <tr key={field}>
                    <th scope="row">{fieldName(field, language(), translateText)}</th>
                    <td>
                      <FieldValue value={read(existing, field)} />
                    </td>
                    <td>
                      <FieldValue value={read(shown, field)} />
                    </td>
                  </tr>
                ))}
              </tbody>
            </table>
          )}
          {candidate.tracks && (
            <Fold
              id="3382"
              field={candidate.key}
              title={translateText("Liedlisten vergleichen")}
              isOpen={isComparingTracks}
              onToggle={setIsComparingTracks}
            >
              {() => (
                <div className="import-tracks">
                  <TrackLines title="Vorhanden" tracks={existing.tracks} artist={recordArtist(existing)} />
                  <TrackLines
                    title="Aus Datei"
                    tracks={candidate.tracks ?? []}
                    artist={candidate.album.artist ?? recordArtist(existing)}
                  />
                </div>
              )}
            </Fold>
          )}
        </div>
      )}
    </Fold>
  );
}

export function CompletionRule() {
  const { translateText } = useRoot();
  return (
    <p className="quiet">
      {translateText(
        "Ergänzen übernimmt die gezeigten abweichenden Angaben dieses Eintrags. Kennung, Medienart und Standort bleiben erhalten. Überspringen behält den Eintrag vollständig.",
      )}
    </p>
  );
}

interface FoldProps {
  id: string;
  field: string;
  title: string;
  isOpen: boolean;
  onToggle(isOpen: boolean): void;
  children(): ReactNode;
}

/** Nothing of it is made before somebody opens it. */
function Fold({ id, field, title, isOpen, onToggle, children }: FoldProps) {
  return (
    <details open={isOpen} onToggle={({ currentTarget }) => onToggle(currentTarget.open)}>
      <summary data-field-id1988={id} data-field-key1988={field}>
        {title}
      </summary>
      {isOpen && children()}
    </details>
  );
}

const LONGEST_VALUE = 600;

function FieldValue({ value }: { value: unknown }) {
  if (value === undefined || value === null || value === "") return "—";
  if (typeof value === "string" && value.startsWith("data:image/")) return <img src={value} alt="" />;
  const isList = Array.isArray(value) && value.every((entry) => typeof entry === "string");
  const text = isList
    ? value.join(" · ")
    : Array.isArray(value) || isPlainRecord(value)
      ? JSON.stringify(value)
      : String(value);
  return text.length > LONGEST_VALUE ? `${text.slice(0, LONGEST_VALUE)} …` : text;
}

interface TrackLinesProps {
  title: "Vorhanden" | "Aus Datei";
  tracks: readonly MediaTrack[];
  artist: string;
}

function TrackLines({ title, tracks, artist }: TrackLinesProps) {
  const { translateText } = useRoot();
  return (
    <section>
      <h4>{translateText(title)}</h4>
      <ul>
        {tracks.map((track, place) => {
          const { position, title, duration, counter } = track;
          const parts = [position, title, track.artist || artist, duration, counter];
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: nothing tells two tracks apart but their place
            <li key={place}>{parts.filter(Boolean).join(" · ")}</li>
          );
        })}
      </ul>
    </section>
  );
}
