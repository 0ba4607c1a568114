/*
 * Draws the form for one content of a video cassette. It keeps no input of its own: each keystroke
 * goes to the entry's working copy, and the new copy comes back as a prop. Submitting asks the
 * entry to store the copy and go on, and the entry then decides whether a new content follows or
 * the form goes away. A film also gets an actor instead of an artist, and a panel for its own
 * cover.
 */
import { Check } from "lucide-react";
import { type FormEvent, useLayoutEffect, useRef } from "react";
import { CoverPanel1200 } from "../../../catalogue/covers/cover-panel";
import type { MediaTrack, VideoKind } from "../../../records/record";
import { useStore } from "../../shell/base/store";
import { useRoot } from "../../shell/root/context";
import { Choice } from "../editor/fields";
import { filmFields, withCover } from "../editor/photo-fields";
import type { ContentEntry } from "./content-entry";
import { translateOptions } from "./options";
import { TextInput } from "./text-input";

/**
 * The Record type demands a label for every VideoKind, so a new kind does not compile until it has
 * one here.
 */
const videoKinds: Readonly<Record<VideoKind, string>> = {
  clip: "Musikvideo",
  film: "Spielfilm",
  collection: "Musikvideosammlung",
  other: "Weiterer Videoinhalt",
};

interface ContentFormProps {
  entry: ContentEntry;
  content: MediaTrack;
}

/** One content after the other: Enter stores it and begins the next. */
export function ContentForm({ entry, content }: ContentFormProps) {
  const { translateText } = useRoot();
  const fault = useStore(entry.state, (state) => state.fault);
  const filmsLeft = useStore(entry.state, (state) => state.filmsLeft);
  // The kind decides which field is shown and clears nothing: an artist typed before the change to
  // a film stays in the content, and is there again after changing back. A content without a kind
  // is treated as a clip.
  const isFilm = content.video_kind === "film";
  const form = useRef<HTMLFormElement>(null);
  // Runs once per mounted form. The section gives the form the content's id as its key, so the
  // next content mounts a new form and the cursor is in the title again, ready for typing.
  // Scrolling comes second, as focusing alone may bring no more than the title into sight.
  useLayoutEffect(() => {
    form.current?.querySelector<HTMLElement>('[data-field="content_title"]')?.focus();
    form.current?.scrollIntoView();
  }, []);

  function submit(event: FormEvent): void {
    // Without this the browser would send the form and load the page anew. Its own check of
    // required fields is off through noValidate, so an empty title reaches the entry, which sets
    // the fault shown below.
    event.preventDefault();
    void entry.saveAndGoOn();
  }
  // Gives a plain text field its value and its handler from one name: text("counter") reads
  // content.counter and passes on { counter: typed }.
  const text = (
    name: "artist" | "lead_actor" | "counter" | "counter_end" | "duration" | "year" | "notes",
  ) => ({
    value: content[name],
    onText: (typed: string) => entry.change({ [name]: typed }),
  });

  return (
    <form
      ref={form}
      className="content-form editor-fields"
      aria-label={translateText("Inhalt erfassen")}
      noValidate
      onSubmit={submit}
    >
      <Choice
        number={3231}
        label={translateText("Inhaltsart")}
        value={content.video_kind ?? "clip"}
        options={translateOptions(videoKinds, translateText)}
        onChoose={(video_kind) => entry.change({ video_kind })}
      />
      <TextInput
        number={3233}
        german="Titel"
        dictation={translateText("Titel diktieren")}
        value={content.title}
        input={{ "aria-label": translateText("Inhaltstitel"), "data-field": "content_title", required: true }}
        onText={(title) => entry.change({ title })}
      />
      {isFilm ? (
        <TextInput german="Hauptdarsteller" {...text("lead_actor")} />
      ) : (
        <TextInput german="Interpret" {...text("artist")} />
      )}
      <TextInput
        german="Anfangszählerstand"
        input={{ placeholder: "0047 / 00:12:35" }}
        {...text("counter")}
      />
      <TextInput german="Endzählerstand" {...text("counter_end")} />
      <TextInput german="Dauer" width="half" {...text("duration")} />
      <TextInput german="Erscheinungsjahr" width="half" input={{ inputMode: "numeric" }} {...text("year")} />
      <TextInput german="Notizen" {...text("notes")} />
      {isFilm && <FilmCover entry={entry} film={content} />}
      {fault && (
        <p className="fault full" role="alert" data-field-id1988="3236">
          {translateText(fault)}
        </p>
      )}
      <div className="row full">
        <button type="submit" data-field-id1988="3237">
          <Check aria-hidden />
          {translateText(saveText(isFilm, filmsLeft))}
        </button>
        <button type="button" data-field-id1988="3238" onClick={entry.end}>
          {translateText("Eingaben beenden")}
        </button>
      </div>
    </form>
  );
}

/** Films have covers of their own. */
function FilmCover({ entry, film }: { entry: ContentEntry; film: MediaTrack }) {
  /** The film as it is by now: a search may have taken a while. */
  function change(changed: (current: MediaTrack) => MediaTrack): void {
    const { content } = entry.state.get();
    // A picture or search result may arrive when the entry is closed or another film is open. The
    // id tells them apart, and a late result is dropped instead of landing on the wrong film.
    if (content && content.id === film.id) entry.state.set({ content: changed(content) });
  }
  return (
    <div className="full">
      <CoverPanel1200
        value={film.cover ?? ""}
        holder="content"
        source={film.cover_source}
        backValue={film.cover_back}
        media="video"
        title={film.title}
        artist={film.lead_actor ?? ""}
        onChange={(cover, source) => change((current) => withCover(current, "cover", cover, source))}
        onBackChange={(cover, source) => change((current) => withCover(current, "cover_back", cover, source))}
        onPhotoFields={(fields) => change((current) => ({ ...current, ...filmFields(current, fields) }))}
      />
    </div>
  );
}

/**
 * A run of films goes before the kind. With two films, the button first names film 1 (2 left),
 * then offers to finish (1 left); a run of one starts with 1. Outside a run the count is
 * undefined, and the kind picks between next film and next clip.
 */
function saveText(isFilm: boolean, filmsLeft: number | undefined): string {
  if (filmsLeft === 1) return "Film speichern und Eingaben beenden";
  if (filmsLeft === 2) return "Film 1 speichern und weiter zu Film 2";
  return isFilm ? "Speichern und nächster Film" : "Speichern und nächster Clip";
}
