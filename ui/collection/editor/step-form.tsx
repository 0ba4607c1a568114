/** The editor of music media: four steps, of which one shows. */
import { ArrowRight, MapPin } from "lucide-react";
import { useEffect, useRef } from "react";
import type { MediaRecord } from "../../../records/record";
import { useStore } from "../../shell/base/store";
import { ComingPictureNotice } from "../../shell/root/coming-picture-notice";
import { useRoot, useRootState } from "../../shell/root/context";
import type { EditorStep } from "../../shell/root/editor";
import { ErrorNotice } from "../../shell/root/error-notice";
import { AlbumStep } from "./album-step";
import { DetailsStep } from "./details-step";
import { GuidedEntry } from "./guided-entry";
import { followEnter } from "./keyboard";
import { PlaceStep } from "./place-step";
import { SaveButton } from "./save-button";
import { StopListening } from "./stop-listening";
import { TracksStep } from "./tracks-step";
import "./step-form.css";

/**
 * The index in this list is the step number in the editor state, so the order matters: the place
 * has to stay at index 1, because the notice about a missing place leads there by number and is
 * hidden there. The first part of a pair is the German text that is translated for the tab and
 * also serves as its key.
 */
const steps = [
  ["Album", AlbumStep],
  ["Standort", PlaceStep],
  ["Details", DetailsStep],
  ["Liedliste", TracksStep],
] as const;
/**
 * Has to be the last index of `steps`. If it were larger, `nextStep` could lead to an entry that
 * does not exist; if it were smaller, Enter and the button for the next step would stop too early.
 */
const LAST_STEP = 3;

/**
 * The form keeps no step of its own. Tabs, Enter, the buttons and the place notice ask
 * `editor.goToEditorStep`, and the new step comes back through `editor.state`.
 */
export function StepForm({ record }: { record: MediaRecord }) {
  const { translateText, editor, texts, stopVoiceActivity } = useRoot();
  const step = useStore(editor.state, (state) => state.step);
  const busy = useRootState((state) => state.busy);
  const listening = useRootState((state) => state.listening);
  // Locks the tabs, the fields and the way forward. The button that leads back looks at `busy`
  // alone, so it can still be used during dictation.
  const locked = busy || listening;
  const fields = useRef<HTMLFieldSetElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each step begins at its top, in its first field
  useEffect(() => {
    // Runs once the new step is drawn. The first element marked with `data-field` that is not a
    // select gets the focus, and without one the first button does. In the song list that is the
    // first song without a title, else the first row, or the button for adding a song if the list
    // is empty.
    fields.current?.closest(".dialog")?.scrollTo(0, 0);
    const first = fields.current?.querySelector<HTMLElement>("[data-field]:not(select)");
    (first ?? fields.current?.querySelector("button"))?.focus();
  }, [step]);

  // Each step is a component of its own, so changing the step unmounts the old one together with
  // its local state, such as which song is open. What was entered survives because it is in the
  // editor state.
  const [name, Step] = steps[step];
  return (
    <>
      <GuidedEntry />
      <div className="tabs editor-steps">
        {steps.map(([name], index) => (
          <button
            key={name}
            type="button"
            data-field-id1988="3128"
            data-field-key1988={name}
            aria-current={index === step ? "step" : undefined}
            disabled={locked}
            onClick={() => editor.goToEditorStep(index as EditorStep)}
          >
            <span data-text={translateText(name)}>{translateText(name)}</span>
          </button>
        ))}
      </div>
      {step !== 1 && editor.needsPlace() && (
        <div className="notice missing-place" role="status" data-field-id1988="3125">
          <MapPin aria-hidden />
          <span>
            {translateText("Bitte Fach und Nummer im Fach eingeben.")}{" "}
            <span className="quiet">
              {translateText("Fach")} · {texts.numberLabelFor(record)}
            </span>
          </span>
          <button
            type="button"
            data-field-id1988="3126"
            disabled={locked}
            onClick={() => editor.goToEditorStep(1)}
          >
            {translateText("Standort eingeben")}
          </button>
        </div>
      )}
      <fieldset
        ref={fields}
        className="editor-fields"
        aria-label={translateText(name)}
        data-field-id1988="3129"
        disabled={locked}
        onKeyDown={(event) => followEnter(event, () => editor.goToEditorStep(nextStep(step)))}
      >
        <Step record={record} />
      </fieldset>
      <div className="dialog-actions">
        <ErrorNotice />
        <ComingPictureNotice />
        {step < LAST_STEP && (
          <p className="quiet required-hint">{translateText("Pflichtfelder sind mit * markiert.")}</p>
        )}
        <StopListening />
        <button
          type="button"
          data-field-id1988="3155"
          disabled={busy}
          onClick={() => {
            // On the first step this button cancels and the handler ends here. On later steps
            // dictation is stopped before the step changes, since its field is about to disappear.
            if (step === 0) return editor.requestEditorClose();
            stopVoiceActivity();
            editor.goToEditorStep((step - 1) as EditorStep);
          }}
        >
          {translateText(step === 0 ? "Abbrechen" : "Zurück")}
        </button>
        {step < LAST_STEP && (
          <button
            type="button"
            data-field-id1988="3156"
            disabled={locked}
            onClick={() => editor.goToEditorStep(nextStep(step))}
          >
            {translateText("Weiter")}
            <ArrowRight aria-hidden />
          </button>
        )}
        <SaveButton number={3157} label={translateText("Speichern")} onSave={editor.saveEditor} />
      </div>
    </>
  );
}

function nextStep(step: EditorStep): EditorStep {
  // Step 1 leads to 2, and step 3 stays at 3 because `Math.min(4, 3)` is 3. Enter on the last step
  // therefore cannot leave the list of steps.
  return Math.min(step + 1, LAST_STEP) as EditorStep;
}
