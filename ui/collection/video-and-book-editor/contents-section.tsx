/*
 * Lists what is on a video cassette and lets contents be added, changed, moved and deleted. Adding
 * or opening a content hands it to the shared entry, whose form then shows between the buttons and
 * the list. While that entry holds a content, the other controls that would change the list are
 * locked, so a place remembered by the entry still points to the same content. Moving and deleting
 * bypass the entry and save through the editor. Since buttons vanish or are switched off on the
 * way, the code also looks after the keyboard focus.
 */
import { ArrowDown, ArrowUp, Film, Plus, Trash2 } from "lucide-react";
import { type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from "react";
import type { MediaRecord, MediaTrack } from "../../../records/record";
import { withColon } from "../../../texts/with-colon";
import { useStore } from "../../shell/base/store";
import { ConfirmPrompt } from "../../shell/root/confirm-prompt";
import { useRoot } from "../../shell/root/context";
import type { ContentEntry } from "./content-entry";
import { ContentForm } from "./content-form";
import { contentMatches, deleteContent, moveContent } from "./contents";

interface ContentsSectionProps {
  record: MediaRecord;
  entry: ContentEntry;
}

/** What is on a video cassette. Each change here is stored at once. */
export function ContentsSection({ record, entry }: ContentsSectionProps) {
  const { translateText } = useRoot();
  // One value serves twice: it fills the form, and its mere presence locks the buttons and the
  // list. Its id is the form's key, so another content gets a fresh form.
  const content = useStore(entry.state, (state) => state.content);
  const section = useFocusAfterEntry(content !== undefined);
  return (
    <section ref={section} className="cassette-contents">
      <h3>
        {translateText("Kassetteninhalt")} ({record.tracks.length})
      </h3>
      {record.video?.contents_state === "not_itemized" && (
        <p className="quiet">
          {translateText(
            "Die Sammlung bleibt als ganze Kassette erhalten. Einzelne Clips kannst du später ergänzen.",
          )}
        </p>
      )}
      <Additions entry={entry} locked={content !== undefined} />
      {content && <ContentForm key={content.id} entry={entry} content={content} />}
      {record.tracks.length > 0 && (
        <ContentsList record={record} entry={entry} locked={content !== undefined} />
      )}
    </section>
  );
}

/** When the last entry is closed, the keyboard goes on where the first one was opened. */
function useFocusAfterEntry(entering: boolean): RefObject<HTMLElement | null> {
  const section = useRef<HTMLElement>(null);
  const opener = useRef<Element>(null);
  // Works in two steps. The cleanup runs when an entry opens, before the new form takes the focus,
  // and remembers the element that had it. When the entry closes, the effect runs again and gives
  // the focus back.
  useLayoutEffect(() => {
    // No cleanup is returned while entering. One returned here would run at closing and overwrite
    // the remembered opener.
    if (entering) return undefined;
    // The body has the focus when the focused element went away with the form. If the focus is
    // elsewhere by now, it stays there.
    if (opener.current && document.activeElement === document.body) {
      const buttons = [...(section.current?.querySelectorAll("button") ?? [])];
      // The opener may no longer exist, as with the buttons for one or two films, which disappear
      // once pressed. The first button of the section then takes its place.
      (buttons.find((button) => button === opener.current) ?? buttons[0])?.focus();
    }
    return () => {
      opener.current = document.activeElement;
    };
  }, [entering]);
  return section;
}

interface LockedProps {
  entry: ContentEntry;
  /** One entry at a time. */
  locked: boolean;
}

function Additions({ entry, locked }: LockedProps) {
  const { translateText } = useRoot();
  const [choosing, setChoosing] = useState(false);
  const button = (number: number, german: string, icon: ReactNode, onClick: () => void) => (
    <button type="button" data-field-id1988={number} disabled={locked} onClick={onClick}>
      {icon}
      {translateText(german)}
    </button>
  );
  function enter(kind: "clip" | "film", films?: 1 | 2): void {
    // The choice is hidden anyway while an entry is open, but without this it would show again as
    // soon as the entry ends.
    setChoosing(false);
    // Without a number of films the run has no end: each stored content is followed by a new one
    // of the same kind until the user stops.
    entry.openNew(kind, films);
  }
  return (
    <>
      <div className="row">
        {button(3227, "Clip hinzufügen", <Plus aria-hidden />, () => enter("clip"))}
        {button(3228, "Film hinzufügen", <Plus aria-hidden />, () => enter("film"))}
        {button(3229, "1 oder 2 Filme erfassen", <Film aria-hidden />, () => setChoosing(!choosing))}
      </div>
      {choosing && !locked && (
        <fieldset className="row" aria-label={translateText("Anzahl Filme")}>
          <span>{translateText("Wie viele Filme möchtest du erfassen?")}</span>
          {([1, 2] as const).map((count) => (
            <button
              key={count}
              type="button"
              data-field-id1988="3230"
              data-field-key1988={count}
              onClick={() => enter("film", count)}
            >
              {count} {translateText(count === 1 ? "Film" : "Filme")}
            </button>
          ))}
        </fieldset>
      )}
    </>
  );
}

function ContentsList({ record, entry, locked }: ContentsSectionProps & LockedProps) {
  const { translateText, locale } = useRoot();
  // The filter hides rows without renumbering them, because the match is tested inside the map.
  // Each row keeps its place in the whole list, which opening, moving and deleting rely on: if
  // just the third content matches, its place is still 2.
  const [filter, setFilter] = useState("");
  return (
    <>
      <label className="field" data-field-id1988="3239">
        {translateText("Inhalte filtern")}
        <input
          type="search"
          value={filter}
          data-field-id1988="3240"
          onChange={({ currentTarget }) => setFilter(currentTarget.value)}
        />
      </label>
      <ol className="list" tabIndex={-1}>
        {record.tracks.map(
          (content, place) =>
            contentMatches(content, filter, locale()) && (
              <ContentRow
                key={content.id || place}
                record={record}
                content={content}
                place={place}
                entry={entry}
                locked={locked}
              />
            ),
        )}
      </ol>
    </>
  );
}

interface ContentRowProps extends ContentsSectionProps, LockedProps {
  content: MediaTrack;
  place: number;
}

function ContentRow({ record, content, place, entry, locked }: ContentRowProps) {
  const { translateText, editor } = useRoot();
  const { title, position, lead_actor, artist, counter } = content;
  const details = [
    lead_actor || artist,
    counter && `${withColon(translateText("Anfangszählerstand"))} ${counter}`,
  ];
  /** The button that asks whether this content really goes. */
  const [asking, setAsking] = useState<HTMLElement>();

  async function store(change: (open: MediaRecord) => MediaRecord, pressed: HTMLElement): Promise<void> {
    // Both are looked up before saving. Afterwards the button may be out of the page, and closest
    // would no longer find them.
    const list = pressed.closest("ol");
    const section = pressed.closest("section");
    // The change is passed as a function, so it applies to the record that the editor hands over
    // when saving, not to the one drawn here.
    await editor.saveEditorDraft(change);
    // The pressed button is gone, or switched off at an end of the list. The list goes with its last content.
    if (document.activeElement !== document.body) return;
    // The list can take the focus because of its tabIndex of -1. When the last content is deleted,
    // the list is gone too, and the first button of the section gets the focus.
    (list?.isConnected ? list : section?.querySelector("button"))?.focus();
  }
  function remove(isConfirmed: boolean): void {
    setAsking(undefined);
    // Clearing the state above does not affect asking in this call; it still holds the button that
    // was pressed, which store needs to find the list.
    if (isConfirmed && asking) void store((open) => deleteContent(open, place), asking);
  }
  // The direction is fixed when the row is drawn, the pressed button comes with the click.
  const move = (direction: -1 | 1) => (pressed: HTMLElement) =>
    void store((open) => moveContent(open, place, direction), pressed);
  // Counted over the whole list, like place: with three contents it is 2, and the row at place 2
  // cannot move down, even if a filter shows it alone.
  const last = record.tracks.length - 1;
  const button = (
    number: number,
    german: string,
    icon: ReactNode,
    act: (pressed: HTMLElement) => void,
    off = false,
  ) => (
    <button
      type="button"
      className="icon"
      aria-label={translateText(german)}
      data-field-id1988={number}
      disabled={locked || off}
      onClick={({ currentTarget }) => act(currentTarget)}
    >
      {icon}
    </button>
  );
  return (
    <li className="list-row" data-field-key1988={content.id || place}>
      <button
        type="button"
        className="bare"
        data-field-id1988="3241"
        disabled={locked}
        onClick={() => entry.openStored(place)}
      >
        <strong>
          {position || place + 1}. {title}
        </strong>
        <span className="quiet">{details.filter(Boolean).join(" · ")}</span>
      </button>
      {button(3242, "Nach oben", <ArrowUp aria-hidden />, move(-1), place === 0)}
      {button(3243, "Nach unten", <ArrowDown aria-hidden />, move(1), place === last)}
      {button(3244, "Löschen", <Trash2 aria-hidden />, setAsking)}
      {asking && (
        <ConfirmPrompt
          question={translateText("Diesen Inhalt wirklich löschen?")}
          yes={translateText("Löschen")}
          onAnswer={remove}
        />
      )}
    </li>
  );
}
