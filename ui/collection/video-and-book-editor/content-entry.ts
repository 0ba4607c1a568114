/** The one content of a video cassette that is being entered or changed, until it is stored with its cassette. */

import { createTrack, type MediaTrack, type VideoKind } from "../../../records/record";
import { createStore, type Store } from "../../shell/base/store";
import { type EditorHandle, focusEditorField } from "../../shell/root/editor";
import type { Root } from "../../shell/root/types";
import { storeContent } from "./contents";

interface ContentEntryState {
  /** A working copy; none while no entry is open. */
  content: MediaTrack | undefined;
  /** What it said when it was opened. */
  baseline: string;
  /** Where the content stands that it replaces; a new one has no place yet. */
  place: number | undefined;
  fault: string;
  /** How many films of a run are still to be entered; none outside of a run. */
  filmsLeft: 1 | 2 | undefined;
  /** The question what to do with unsaved input, and what was about to end. */
  question: "entry" | "editor" | undefined;
}

export interface ContentEntry extends EditorHandle {
  readonly state: Store<ContentEntryState>;
  openNew(kind: VideoKind, films?: 1 | 2): void;
  openStored(place: number): void;
  change(change: Partial<MediaTrack>): void;
  /** Stores the entry, and goes on with a new one until a run of films is complete. */
  saveAndGoOn(): Promise<void>;
  /** Closes the entry, or asks what to do with its input. */
  end(): void;
  /** Stores the record and closes the editor, or asks first. */
  saveRecordAndClose(): Promise<void>;
  /** The three answers to the question. */
  saveAndEnd(): Promise<void>;
  discardAndEnd(): void;
  goOnEditing(): void;
}

const closed: ContentEntryState = {
  content: undefined,
  baseline: "",
  place: undefined,
  fault: "",
  filmsLeft: undefined,
  question: undefined,
};

export function createContentEntry({
  editor,
  stopVoiceActivity,
}: Pick<Root, "editor" | "stopVoiceActivity">): ContentEntry {
  const state = createStore(closed);
  let saving = false;

  function open(content: MediaTrack, more?: Partial<ContentEntryState>): void {
    close();
    state.set({ content, baseline: JSON.stringify(content), ...more });
  }

  function close(): void {
    editor.pictures.forget("content");
    state.set(closed);
  }

  function openNew(kind: VideoKind, filmsLeft?: 1 | 2): void {
    open(createTrack(editor.state.get().record?.tracks ?? [], kind), { filmsLeft });
  }

  function hasUnsavedEntry(): boolean {
    const { content, baseline } = state.get();
    return (
      content !== undefined && (editor.pictures.isComing("content") || JSON.stringify(content) !== baseline)
    );
  }

  /** Asks what to do with unsaved input; tells whether there is any. */
  function asks(question: "entry" | "editor"): boolean {
    editor.takeSuggestions();
    if (!hasUnsavedEntry()) return false;
    // What is dictated now would still change the entry that the question is about.
    stopVoiceActivity();
    state.set({ question });
    return true;
  }

  /** Tells whether the entry was stored. */
  async function save(): Promise<boolean> {
    editor.takeSuggestions();
    const { content, place } = state.get();
    if (!content || saving) return false;
    const fault = content.title.trim() ? "" : "Bitte einen Titel eingeben.";
    // The question would hide what is wrong.
    state.set({ fault, question: undefined });
    if (fault) {
      focusEditorField("content_title");
      return false;
    }
    saving = true;
    // The content as it is when its picture has come.
    const stored = await editor.saveEditorDraft((record) =>
      storeContent(record, state.get().content ?? content, place),
    );
    saving = false;
    return stored;
  }

  return {
    state,
    openNew,
    openStored(place) {
      const content = editor.state.get().record?.tracks[place];
      if (content) open(structuredClone(content), { place });
    },
    change(change) {
      const { content } = state.get();
      if (content) state.set({ content: { ...content, ...change }, ...(change.title && { fault: "" }) });
    },
    async saveAndGoOn() {
      const { content, filmsLeft } = state.get();
      if (!(await save())) return;
      if (filmsLeft === 1) close();
      else openNew(content?.video_kind ?? "clip", filmsLeft && 1);
    },
    end() {
      if (!asks("entry")) close();
    },
    hasUnsavedEntry,
    requestClose() {
      if (!saving && !asks("editor")) editor.requestEditorClose();
    },
    async saveRecordAndClose() {
      if (!asks("editor") && (await editor.saveEditorDraft())) editor.closeEditor();
    },
    async saveAndEnd() {
      const { question } = state.get();
      if (!(await save())) return;
      close();
      if (question === "editor") editor.closeEditor();
    },
    discardAndEnd() {
      const { question } = state.get();
      close();
      if (question === "editor") editor.requestEditorClose();
    },
    goOnEditing: () => state.set({ question: undefined }),
  };
}
