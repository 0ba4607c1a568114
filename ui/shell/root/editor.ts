import type { MediaRecord } from "../../collection/rules/record";
import type { Store } from "../store";

export type EditorStep = 0 | 1 | 2 | 3;

/** The open video or book editor, which keeps an entry of its own while something is typed. */
export interface EditorHandle {
  /** Closes the editor, or asks its own question first. */
  requestClose(): void;
  hasUnsavedEntry(): boolean;
}

export interface EditorState {
  /** A deep copy of the record being edited; none while no editor is open. */
  record: MediaRecord | undefined;
  /** The record's JSON text when it was opened or last saved. */
  baseline: string;
  step: EditorStep;
  customSpeed: boolean;
  unsavedDialog: boolean;
}

export interface Editor {
  readonly state: Store<EditorState>;
  openEditor(record?: MediaRecord): void;
  goToEditorStep(step: EditorStep): void;
  setEditorField<Name extends keyof MediaRecord>(name: Name, value: MediaRecord[Name]): void;
  chooseTapeSpeed(speed: number | "custom" | undefined): void;
  requestEditorClose(): void;
  discardEditorChanges(): void;
  /** Stores the record and closes the editor. */
  saveEditor(): Promise<void>;
  /** Stores the record and keeps the editor open; tells whether it was stored. */
  saveEditorDraft(record: MediaRecord): Promise<boolean>;
  isNew(): boolean;
  needsPlace(): boolean;
  changed(): boolean;
  setHandle(handle: EditorHandle | undefined): void;
  handle(): EditorHandle | undefined;
}
