/** The songs of a medium, one below the other; one of them is open for editing. */
import { ChevronDown, Plus, Trash2 } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useId, useLayoutEffect, useRef, useState } from "react";
import type { MediaKind } from "../../../records/kinds";
import type { MediaTrack } from "../../../records/record";
import "./track-list-editor.css";
import { withColon } from "../../../texts/with-colon";

export interface TrackListEditorProps {
  /**
   * Belongs to the caller. The editor does not change this array in place but hands a new one to
   * `onChange`, and it shows a change only once the caller passes it back.
   */
  value: readonly MediaTrack[];
  onChange: (tracks: MediaTrack[]) => void;
  kind: MediaKind;
  /** The user wants to see counter readings; only tapes have them. */
  counterEnabled: boolean;
  tr: (german: string) => string;
  /** Other ways to add a song. */
  children?: ReactNode;
}

/**
 * The parts of a song that have an input. The id is not among them, so typing cannot change the
 * key of a row.
 */
type TextField = "title" | "artist" | "position" | "side" | "duration" | "counter" | "group" | "year";

export function TrackListEditor(props: TrackListEditorProps) {
  const { value, onChange, kind, counterEnabled, tr, children } = props;
  const prefix = useId();
  const box = useRef<HTMLElement>(null);
  // An index into `rows`, or undefined if all songs are closed.
  const [chosenRow, setChosenRow] = useState<number>();
  /** The next song, to which the Enter key leads. It is none as long as nothing is typed. */
  const [next, setNext] = useState<MediaTrack>();
  // With two songs and a pending one there are three rows, while `value.length` is still 2. The
  // heading therefore counts 2, and the owner does not get the empty song.
  const rows = next ? [...value, next] : value;
  // A pending song is the last row and is open for as long as it exists; `chosenRow` counts only
  // without it.
  const openRow = next ? value.length : chosenRow;
  const [unfolded, setUnfolded] = useState(false);
  const [deleting, setDeleting] = useState(false);
  // Both conditions have to hold: a CD shows no counter even if the user wants to see counters.
  const showsCounter = counterEnabled && (kind === "MC" || kind === "TB");
  // The owner may have shortened the list. React allows a component to set its own state while
  // rendering and then renders it again at once. Since `toggle` clears the choice, the condition
  // is false the second time, and a list that grows again does not reopen the row.
  if (openRow !== undefined && openRow >= rows.length) toggle(undefined);

  /** The control that gets the focus once it is drawn. */
  const awaited = useRef("");
  // Without a dependency list this runs after every render, because the awaited control may only
  // appear in a later one. The selector is kept until it finds something and is then emptied, so
  // that later renders do not pull the focus back. Setting the ref draws nothing by itself;
  // whoever sets it also has to change state.
  useLayoutEffect(() => {
    const control = awaited.current && box.current?.querySelector<HTMLElement>(awaited.current);
    if (!control) return;
    control.focus();
    awaited.current = "";
  });

  // Puts back all that belongs to the open row: the pending song is dropped, the further fields
  // are folded and the delete question is withdrawn. Passing undefined closes the list.
  function toggle(row: number | undefined): void {
    setChosenRow(row);
    setNext(undefined);
    setUnfolded(false);
    setDeleting(false);
  }

  function openAndType(row: number): void {
    toggle(row);
    // The row need not exist yet, since the effect waits for it. The first input in the panel is
    // the title. The id is escaped because `useId` can return characters that have a meaning in a
    // selector.
    awaited.current = `#${CSS.escape(`${prefix}-${row}`)} input`;
  }

  function add(): void {
    // Here the owner gets the empty song at once, unlike the one that Enter starts. `value` is
    // still the old list on the next line, so its length is the index of the new song.
    onChange([...value, createSong()]);
    openAndType(value.length);
  }

  function change(row: number, track: MediaTrack): void {
    if (row < value.length) {
      onChange(value.with(row, track));
    } else {
      // The row is the pending song, and its first change hands it to the owner. `next` has to be
      // cleared, or the song would be shown twice. The index and the id stay the same, so the row
      // stays open and its input keeps the focus while one types on.
      onChange([...value, track]);
      setChosenRow(row);
      setNext(undefined);
    }
  }

  function close(row: number): void {
    toggle(undefined);
    // The panel disappears, so the focus goes to the button of its row, which names the panel in
    // `aria-controls`.
    awaited.current = `[aria-controls="${prefix}-${row}"]`;
  }

  function remove(row: number): void {
    // A pending song is not in `value`, so `toggle` alone removes it.
    if (row < value.length) onChange(value.toSpliced(row, 1));
    toggle(undefined);
    awaited.current = fieldSelector(3852);
  }

  /** Enter leads from song to song, and an empty one ends the list. */
  function onEnter(event: KeyboardEvent, row: number): void {
    // While an input method is composing, Enter confirms its proposal and must not change the
    // song.
    if (event.key !== "Enter" || event.nativeEvent.isComposing || event.ctrlKey) return;
    // The buttons in the panel keep their own Enter; without this test `preventDefault` would keep
    // the key from pressing them.
    if (!(event.target instanceof HTMLInputElement)) return;
    event.preventDefault();
    const track = rows[row];
    // With three rows, Enter in row 0 opens row 1. In row 2, the last, it starts a row 3 if there
    // is a title, and removes the song if all its texts are empty. A last song with an artist but
    // no title stays open, and nothing happens.
    if (row < rows.length - 1) {
      openAndType(row + 1);
    } else if (track && isUntouched(track)) {
      remove(row);
    } else if (track?.title.trim()) {
      // `openAndType` clears the pending song through `toggle`, so the new one has to be set after
      // it. In the other order no row would appear.
      openAndType(rows.length);
      setNext(createSong());
    }
  }

  return (
    <section className="track-list-editor" ref={box}>
      <h3>
        {tr("Liedliste")} ({value.length})
      </h3>
      {value.length === 0 && <p className="quiet">{tr("Noch keine Lieder erfasst.")}</p>}
      <ol className="list">
        {rows.map((track, row) => {
          // The id keeps a row tied to its song when others are removed. Songs without one are
          // told apart by their place.
          const key = track.id || `${prefix}-${row}`;
          const open = row === openRow;
          return (
            <li key={key} data-field-key1988={key} className={open ? "open" : undefined}>
              <button
                type="button"
                className="list-row"
                data-field-id1988="3853"
                data-field={open || track.title.trim() ? undefined : "track_title"}
                aria-expanded={open}
                aria-controls={`${prefix}-${row}`}
                onClick={() => toggle(open ? undefined : row)}
              >
                <TrackSummary track={track} row={row} showsCounter={showsCounter} tr={tr} />
              </button>
              {open && (
                // biome-ignore lint/a11y/noStaticElementInteractions: hears the Enter key of the fields inside
                <div id={`${prefix}-${row}`} className="track" onKeyDown={(event) => onEnter(event, row)}>
                  <TrackFields
                    track={track}
                    showsCounter={showsCounter}
                    unfolded={unfolded}
                    onUnfold={() => setUnfolded(!unfolded)}
                    onChange={(changed) => change(row, changed)}
                    tr={tr}
                  />
                  {deleting ? (
                    <DeleteQuestion
                      tr={tr}
                      onCancel={() => {
                        // The question gives way to the two buttons again, and the focus returns
                        // to the one that opened it.
                        setDeleting(false);
                        awaited.current = fieldSelector(3874);
                      }}
                      onDelete={() => remove(row)}
                    />
                  ) : (
                    <div className="row track-actions">
                      <button
                        type="button"
                        data-field-id1988="3874"
                        onClick={() => {
                          // The button just pressed is replaced by the question. The focus goes to
                          // cancelling, so that pressing Enter once more does not delete the song.
                          setDeleting(true);
                          awaited.current = fieldSelector(3872);
                        }}
                      >
                        <Trash2 aria-hidden />
                        {tr("Lied löschen")}
                      </button>
                      <button type="button" data-field-id1988="3875" onClick={() => close(row)}>
                        {tr("Fertig")}
                      </button>
                    </div>
                  )}
                </div>
              )}
            </li>
          );
        })}
      </ol>
      <div className="row">
        <button type="button" data-field-id1988="3852" onClick={add}>
          <Plus aria-hidden />
          {tr("Lied hinzufügen")}
        </button>
        {children}
      </div>
    </section>
  );
}

interface SummaryProps {
  track: MediaTrack;
  row: number;
  showsCounter: boolean;
  tr: (german: string) => string;
}

function TrackSummary({ track, row, showsCounter, tr }: SummaryProps) {
  const { artist, side, duration, counter } = track;
  // Empty, absent and switched-off parts are filtered out before joining, so no separator is left
  // over: an artist "Trio" and a duration "3:12" without a side give "Trio · 3:12".
  const details = [
    artist,
    side && `${tr("Seite")} ${side}`,
    duration,
    showsCounter && counter && `${withColon(tr("Anfangszählerstand"))} ${counter}`,
  ];
  // The stored position wins over the place in the list; a song without one in the first row shows
  // 1.
  return (
    <>
      <span>
        <strong>{track.title || tr("Neues Lied")}</strong>
        <span className="quiet">{details.filter(Boolean).join(" · ")}</span>
      </span>
      <span className="number">{track.position || row + 1}</span>
      <ChevronDown aria-hidden />
    </>
  );
}

interface TrackFieldsProps {
  track: MediaTrack;
  showsCounter: boolean;
  /**
   * Kept by the list and not here, so that opening another song folds the further fields again.
   */
  unfolded: boolean;
  onUnfold: () => void;
  onChange: (track: MediaTrack) => void;
  tr: (german: string) => string;
}

function TrackFields({ track, showsCounter, unfolded, onUnfold, onChange, tr }: TrackFieldsProps) {
  // The label takes `number` and the input the one after it, so the title uses 3854 and 3855, and
  // the numbers of two fields must lie at least two apart. `more` is spread first and so cannot
  // replace the value or the handler.
  const field = (number: number, name: TextField, label: string, more: InputProps = {}): ReactNode => (
    <label className={`field ${name}`} data-field-id1988={number}>
      {tr(label)}
      {name === "title" && " *"}
      <input
        {...more}
        value={track[name] ?? ""}
        data-field-id1988={number + 1}
        onChange={(event) => onChange({ ...track, [name]: event.currentTarget.value })}
      />
    </label>
  );
  // Carries the same mark as the button of a closed row without a title. Whoever looks for
  // `data-field` thus finds the untitled song whether it is open or not.
  const untitled = track.title.trim() ? {} : { "data-field": "track_title" };
  return (
    <div className="track-fields">
      {field(3854, "title", "Liedtitel", { required: true, ...untitled })}
      {field(3856, "artist", "Interpret")}
      {field(3858, "position", "Position")}
      {field(3860, "side", "Seite", { placeholder: tr("Seite A oder B") })}
      {field(3862, "duration", "Dauer", { placeholder: "3:45" })}
      {showsCounter &&
        field(3864, "counter", "Anfangszählerstand", { inputMode: "numeric", placeholder: tr("z. B. 000") })}
      <button
        type="button"
        className="unfold"
        data-field-id1988="3866"
        aria-expanded={unfolded}
        onClick={onUnfold}
      >
        {tr("Weitere Liedangaben")}
        <ChevronDown aria-hidden />
      </button>
      {unfolded && field(3867, "group", "Werk / Gruppe")}
      {unfolded && field(3869, "year", "Erscheinungsjahr", { inputMode: "numeric" })}
    </div>
  );
}

interface InputProps {
  required?: boolean;
  placeholder?: string;
  inputMode?: "numeric";
  "data-field"?: string;
}

interface QuestionProps {
  tr: (german: string) => string;
  onCancel: () => void;
  onDelete: () => void;
}

function DeleteQuestion({ tr, onCancel, onDelete }: QuestionProps) {
  return (
    <fieldset className="row track-actions" data-field-id1988="3871">
      <legend>{tr("Dieses Lied wirklich löschen?")}</legend>
      <button type="button" data-field-id1988="3872" onClick={onCancel}>
        {tr("Löschen abbrechen")}
      </button>
      <button type="button" className="danger" data-field-id1988="3873" onClick={onDelete}>
        <Trash2 aria-hidden />
        {tr("Löschen")}
      </button>
    </fieldset>
  );
}

function fieldSelector(number: number): string {
  // Finds the first match only. That is enough for the buttons of a song, because one row at most
  // is open.
  return `[data-field-id1988="${number}"]`;
}

function createSong(): MediaTrack {
  // The id is given before the owner knows the song, so the key of the row does not change when
  // the owner takes it over.
  return { id: crypto.randomUUID(), title: "", position: "", duration: "" };
}

function isUntouched({ id: _, ...texts }: MediaTrack): boolean {
  // The id is left out because it is not empty in a new song. Nothing is trimmed, so a single
  // space already counts as typed.
  return Object.values(texts).every((text) => text === "");
}
