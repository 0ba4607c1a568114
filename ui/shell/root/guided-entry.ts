/** Enters a medium by question and answer, for whoever has both hands full of records. */
import { kindOf, type MediaKind } from "../../../records/kinds";
import { createRecord, type MediaRecord } from "../../../records/record";
import { parseSpokenMediaKind } from "../../../records/spoken/kinds";
import type { Root } from "./types";

const KIND_QUESTION = "Welches Medium: CD, Platte, Musikkassette, Tonband oder MiniDisc?";

/**
 * One step of the dialogue: what is asked, which field takes the answer, and where the editor
 * shows it.
 */
interface Question {
  field: "artist" | "title" | "shelf" | "position" | "year";
  /** The step of the editor that shows the answer. */
  step: 0 | 1;
  ask(record: MediaRecord): string;
}

/**
 * Asked in this order, with the fields of step 0 before those of step 1, so the editor changes
 * step only once on the way. The position question looks up its wording when it is asked, which is
 * why the constants it needs can be declared further down.
 */
const questions: readonly Question[] = [
  { field: "artist", step: 0, ask: () => "Wie heißt der Interpret?" },
  { field: "title", step: 0, ask: () => "Wie heißt das Album?" },
  { field: "shelf", step: 1, ask: () => "In welchem Regalfach steht es?" },
  { field: "position", step: 1, ask: (record) => positionQuestions[kindOf(record)] ?? OTHER_POSITION },
  { field: "year", step: 1, ask: () => "Welches Erscheinungsjahr?" },
];

const positionQuestions: Partial<Record<MediaKind, string>> = {
  CD: "Welche CD-Nummer hat sie in diesem Fach?",
  Schallplatte: "Welche Plattennummer hat sie in diesem Fach?",
};
const OTHER_POSITION = "Welche Mediennummer hat es in diesem Fach?";

export function createGuidedEntry(root: Root): Pick<Root, "runGuidedVoiceEntry"> {
  const { state, voice } = root;

  /** The answer, unless the turn has ended meanwhile. */
  async function ask(question: string, isCurrent: () => boolean): Promise<string | undefined> {
    // The question is shown before it is spoken, and listening starts only after the speech and
    // the configured pause.
    const text = root.translateText(question);
    state.set({ spokenQuestion: text });
    await voice.speakText(text, root.locale());
    await new Promise((resolve) => setTimeout(resolve, state.get().preferences.pause));
    // Checked before listening, so that an ended turn doesn't start to listen, and again
    // afterwards, because the turn can also end while the answer is awaited. Undefined means stop;
    // an empty string is still an answer.
    if (!isCurrent()) return undefined;
    const answer = (await voice.listenOnce(root.locale())).trim();
    return isCurrent() ? answer : undefined;
  }

  async function enterMedium(isCurrent: () => boolean): Promise<void> {
    const { editor } = root;
    editor.goToEditorStep(0);
    const named = await ask(KIND_QUESTION, isCurrent);
    if (named === undefined) return;
    const kind = parseSpokenMediaKind(named);
    // Without a kind nothing has been written to the record yet, and the error leaves the turn
    // before the other questions.
    if (!kind) throw new Error("Medium fehlt");
    editor.setEditorField("kind", kind);
    for (const { field, step, ask: questionFor } of questions) {
      // Read anew for each question, so that the position question sees the kind set above: a CD
      // gets its own wording, a kind without an entry the general one. A record that is gone ends
      // the dialogue.
      const { record } = editor.state.get();
      if (!record) return;
      editor.goToEditorStep(step);
      const answer = await ask(questionFor(record), isCurrent);
      if (answer === undefined) return;
      editor.setEditorField(field, answer);
    }
    // The answers only fill the editor; saving stays with the person.
    root.showNotice(root.translateText("Bitte Angaben prüfen und anschließend speichern."));
  }

  return {
    async runGuidedVoiceEntry() {
      if (!voice.isVoiceEnabled1010() || state.get().listening) return;
      const { editor } = root;
      // A record already open is kept, and the answers go into its fields; a new one is created
      // only if there is none. The turn starts only if a record is open afterwards.
      if (!editor.state.get().record) editor.openEditor(createRecord());
      if (editor.state.get().record) await root.runVoiceTurn(enterMedium);
    },
  };
}
