/** The editor of video cassettes and books. */
import { useEffect, useRef, useState } from "react";
import { shelfLabel } from "../../../records/location";
import type { MediaRecord } from "../../../records/record";
import { useStore } from "../../shell/base/store";
import { ComingPictureNotice } from "../../shell/root/coming-picture-notice";
import { useRoot, useRootState } from "../../shell/root/context";
import { ErrorNotice } from "../../shell/root/error-notice";
import { Field, KindChoice } from "../editor/fields";
import { SpokenQuestion } from "../editor/guided-entry";
import { followEnter } from "../editor/keyboard";
import { RecordCover } from "../editor/record-cover";
import { SaveButton } from "../editor/save-button";
import { StopListening } from "../editor/stop-listening";
import { BookFields } from "./book-fields";
import { createContentEntry } from "./content-entry";
import { ContentsSection } from "./contents-section";
import { TextInput } from "./text-input";
import { UnsavedEntryQuestion } from "./unsaved-entry-question";
import { VideoFields } from "./video-fields";
import "../editor/step-form.css";
import "./media-editor.css";

export function MediaEditor1200({ record }: { record: MediaRecord }) {
  const root = useRoot();
  const { translateText, editor } = root;
  const locked = useRootState(({ busy, listening }) => busy || listening);
  const [entry] = useState(() => createContentEntry(root));
  const entering = useStore(entry.state, (state) => state.content !== undefined);
  const asking = useStore(entry.state, (state) => state.question !== undefined);
  const fields = useRef<HTMLFieldSetElement>(null);
  const isVideo = record.kind === "VC";
  useEffect(() => {
    editor.setHandle(entry);
    fields.current?.querySelector<HTMLElement>('[data-field="title"]')?.focus();
    return () => editor.setHandle(undefined);
  }, [editor, entry]);

  return (
    <>
      <SpokenQuestion />
      <fieldset ref={fields} className="media-editor stack" data-field-id1988="3207" disabled={locked}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: hears the Enter key of the fields inside */}
        <div className="editor-fields" onKeyDown={(event) => followEnter(event)}>
          {/* Another kind would close an open entry without a question. */}
          <KindChoice record={record} number={3208} disabled={entering} />
          <TextInput
            german={isVideo ? "Kassettenbezeichnung" : "Titel"}
            value={record.title}
            input={{ "data-field": "title", required: true }}
            onText={(title) => editor.setEditorField("title", title)}
          />
          <TextInput
            german={shelfLabel(record)}
            value={record.shelf}
            onText={(shelf) => editor.setEditorField("shelf", shelf)}
          />
          <TextInput
            german={isVideo ? "Medien-Nr." : "Eigene lfd. Nummer"}
            value={record.position}
            onText={(position) => editor.setEditorField("position", position)}
          />
          {isVideo ? <VideoFields record={record} /> : <BookFields record={record} />}
          <Field number={3225} label={translateText("Notizen")} width="full">
            {(id) => (
              <textarea
                id={id}
                data-field-id1988="3226"
                value={record.notes}
                onChange={({ currentTarget }) => editor.setEditorField("notes", currentTarget.value)}
              />
            )}
          </Field>
        </div>
        <RecordCover record={record} />
        {isVideo && <ContentsSection record={record} entry={entry} />}
      </fieldset>
      <div className="dialog-actions">
        <ErrorNotice />
        <ComingPictureNotice />
        <StopListening />
        <button type="button" data-field-id1988="3245" disabled={locked} onClick={entry.requestClose}>
          {translateText("Schließen")}
        </button>
        <SaveButton
          number={3246}
          label={translateText("Speichern und schließen")}
          onSave={entry.saveRecordAndClose}
        />
      </div>
      {asking && <UnsavedEntryQuestion entry={entry} />}
    </>
  );
}
