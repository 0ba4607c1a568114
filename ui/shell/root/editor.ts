/** The one medium that is being entered or changed, over whatever page. */

import { isExtendedKind, type MediaKind, normalizeVisibleKinds } from "../../../records/kinds";
import { changeKind, createRecord, type MediaRecord } from "../../../records/record";
import { tapeSpeeds } from "../../../records/tape-speeds";
import { LONGEST_TEXT, validateMediaRecord } from "../../../records/validate";
import { ABORTED } from "../../../shared/errors";
import { sortedKeyJson } from "../../../shared/json";
import { createStore, type Store } from "../base/store";
import { type ComingPictures, createComingPictures } from "./coming-pictures";
import type { Root } from "./types";

/** The pages of the step editor: album, place, details, tracks. */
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
  /** What the record said when it was opened or last saved. */
  baseline: string;
  step: EditorStep;
  /** The tape speed is typed in place of being chosen. */
  customSpeed: boolean;
  unsavedDialog: boolean;
}

export interface Editor {
  readonly state: Store<EditorState>;
  /** They end with the editor. */
  readonly pictures: ComingPictures;
  /** Opens a copy of the record, or a new one. */
  openEditor(record?: MediaRecord): void;
  goToEditorStep(step: EditorStep): void;
  /** An optional field is taken away with `undefined`. */
  setEditorField<Name extends keyof MediaRecord>(name: Name, value: MediaRecord[Name]): void;
  chooseTapeSpeed(speed: number | "custom" | undefined): void;
  /** Closes the editor, or asks what to do with changes. */
  requestEditorClose(): void;
  discardEditorChanges(): void;
  /** Closes without a question and without storing. */
  closeEditor(): void;
  /** Stores the record and closes the editor. */
  saveEditor(): Promise<void>;
  /** What `saveEditor` does, for callers that run as a busy operation already. Fails with what is wrong. */
  storeOpenRecord(): Promise<void>;
  /** Stores the open record with a change and keeps the editor open; tells whether it was stored. */
  saveEditorDraft(change?: (open: MediaRecord) => MediaRecord): Promise<boolean>;
  isNew(): boolean;
  /** A new medium that can't be stored yet for want of a place. */
  needsPlace(): boolean;
  changed(): boolean;
  setHandle(handle: EditorHandle | undefined): void;
  handle(): EditorHandle | undefined;
  /**
   * What is being looked over beside the record, such as the text of its photos, and will be taken over with it. The
   * answer lets it go.
   */
  holdSuggestion(take: () => void): () => void;
  /** Brings into the record what is held. Whatever stores, leaves or asks about unsaved input does it first. */
  takeSuggestions(): void;
}

interface EditorServices
  extends Pick<
    Root,
    | "state"
    | "translateText"
    | "showError"
    | "showNotice"
    | "runBusyOperation"
    | "saveCollectionItems"
    | "stopVoiceActivity"
  > {
  /** Somebody said the word for stopping, and its two taps are awaited. */
  voiceCancelPending(): boolean;
}

const PLACE_MISSING = "Bitte Fach und Nummer im Fach eingeben.";
const TITLE_MISSING = "Bitte einen Titel eingeben.";
const TRACK_TITLE_MISSING = "Liedtitel fehlt";
const NOTES_TOO_LONG = "Die Notizen sind zu lang. Höchstens 12.000 Zeichen haben Platz.";

const closed: EditorState = {
  record: undefined,
  baseline: "",
  step: 0,
  customSpeed: false,
  unsavedDialog: false,
};

export function createEditor(services: EditorServices): Editor {
  const state = createStore(closed);
  const pictures = createComingPictures();
  let openHandle: EditorHandle | undefined;
  const suggestions = new Set<() => void>();

  function takeSuggestions(): void {
    const held = [...suggestions];
    // None is taken twice: whoever has more to give holds it anew.
    suggestions.clear();
    for (const take of held) take();
  }

  function openEditor(given?: MediaRecord): void {
    const { panelBusy, preferences } = services.state.get();
    if (panelBusy || services.voiceCancelPending()) return;
    services.stopVoiceActivity();
    pictures.forget();
    const record = given ? structuredClone(given) : createRecordOf(preferences.visibleKinds);
    state.set({ ...closed, record, baseline: contentOf(record), customSpeed: hasUnusualSpeed(record) });
    services.state.set({ details: undefined });
  }

  function goToEditorStep(step: EditorStep): void {
    takeSuggestions();
    if (needsPlace() && step > 1) {
      services.showError(PLACE_MISSING);
      showFault(1, missingPlaceField());
      return;
    }
    if (services.state.get().errorText === PLACE_MISSING) services.showError("");
    state.set({ step });
  }

  function setEditorField<Name extends keyof MediaRecord>(name: Name, value: MediaRecord[Name]): void {
    // Another kind may have another form.
    if (name === "kind") takeSuggestions();
    const { record } = state.get();
    if (!record) return;
    if (name === "kind") {
      const changed = withPlausibleSpeed(changeKind(record, value as MediaKind));
      state.set({ record: changed, customSpeed: hasUnusualSpeed(changed) });
      // Each kind asks for other things.
      forgetMended(record, changed);
      return;
    }
    const changed = { ...record, [name]: value };
    if (value === undefined) delete changed[name];
    state.set({ record: changed });
    forgetMended(record, changed);
  }

  /** What was said to be wrong isn't said any more once it is right. */
  function forgetMended(before: MediaRecord, now: MediaRecord): void {
    const { errorText } = services.state.get();
    if (errorText === "") return;
    const [wrong, stillWrong] = [faultsOf(before), faultsOf(now)];
    const isMended = (message: string) => wrong.includes(message) && !stillWrong.includes(message);
    const lines = errorText.split("\n");
    const left = lines.filter((message) => !isMended(message));
    if (left.length < lines.length) services.showError(left.join("\n"));
  }

  /** All that keeps a record from being stored, whichever way. */
  function faultsOf(record: MediaRecord): string[] {
    const faults = faultsOfContent(record);
    if (lacksPlace(record)) faults.push(PLACE_MISSING);
    if (record.tracks.some(({ title }) => isBlank(title))) faults.push(TRACK_TITLE_MISSING);
    if ([record, ...record.tracks].some(({ title }) => isBlank(title))) faults.push(TITLE_MISSING);
    return faults;
  }

  function chooseTapeSpeed(speed: number | "custom" | undefined): void {
    state.set({ customSpeed: speed === "custom" });
    if (speed !== "custom") setEditorField("tape_speed", speed ?? null);
  }

  function requestEditorClose(): void {
    if (services.state.get().busy || services.voiceCancelPending()) return;
    services.stopVoiceActivity();
    takeSuggestions();
    if (changed()) state.set({ unsavedDialog: true });
    else leaveEditor();
  }

  function discardEditorChanges(): void {
    if (services.voiceCancelPending()) return;
    services.stopVoiceActivity();
    leaveEditor();
  }

  /** Nothing was stored, so what was said of the record, such as to look it over, says nothing any more. */
  function leaveEditor(): void {
    closeEditor();
    services.showNotice("");
  }

  function closeEditor(): void {
    pictures.forget();
    state.set(closed);
  }

  function saveEditor(): Promise<void> {
    return state.get().record ? services.runBusyOperation(storeOpenRecord) : Promise.resolve();
  }

  async function storeOpenRecord(): Promise<void> {
    if (!state.get().record) return;
    takeSuggestions();
    try {
      const confirmed = await withAllPictures(confirmedRecord);
      const { items } = services.state.get();
      await services.saveCollectionItems(replaceItem(items, confirmed) ?? [confirmed, ...items]);
    } catch (error) {
      // The question that may lie over the editor would hide what is wrong.
      state.set({ unsavedDialog: false });
      throw error;
    }
    closeEditor();
    services.showNotice(services.translateText("Gespeichert"));
  }

  /** What is wrong without the pictures that are still coming is said at once. */
  async function withAllPictures(record: () => MediaRecord): Promise<MediaRecord> {
    const now = record();
    if (!pictures.isComing()) return now;
    await pictures.allArrived();
    return record();
  }

  /** The open record as it is stored. Fails with what is wrong, and shows where. */
  function confirmedRecord(): MediaRecord {
    const confirmed = { ...withoutOuterBlanks(openRecord()), verified: true };
    if (needsPlace()) {
      showFault(1, missingPlaceField());
      throw new Error(PLACE_MISSING);
    }
    const messages = faultsOfContent(confirmed);
    if (confirmed.tracks.some(({ title }) => isBlank(title))) messages.push(TRACK_TITLE_MISSING);
    if (messages.length > 0) {
      const field = faultyField(confirmed);
      if (field) showFault(field === "shelf" || field === "position" ? 1 : 0, field);
      else if (messages.includes(TRACK_TITLE_MISSING)) showFault(3, "track_title");
      throw new Error(messages.join("\n"));
    }
    return confirmed;
  }

  function openRecord(): MediaRecord {
    const { record } = state.get();
    if (!record) throw new Error(ABORTED);
    return record;
  }

  async function saveEditorDraft(change = (open: MediaRecord) => open): Promise<boolean> {
    let stored = false;
    await services.runBusyOperation(async () => {
      takeSuggestions();
      const record = await withAllPictures(() => titledRecord(withoutOuterBlanks(change(openRecord()))));
      const { items } = services.state.get();
      await services.saveCollectionItems(replaceItem(items, record) ?? [...items, record]);
      state.set({ record, baseline: contentOf(record) });
      services.showNotice(services.translateText("Gespeichert"));
      stored = true;
    });
    return stored;
  }

  function titledRecord(record: MediaRecord): MediaRecord {
    const messages = faultsOfContent(record);
    if ([record, ...record.tracks].some(({ title }) => isBlank(title))) {
      messages.push(TITLE_MISSING);
      if (isBlank(record.title)) focusEditorField("title");
    }
    if (messages.length > 0) throw new Error(messages.join("\n"));
    return record;
  }

  function isNew(): boolean {
    const { record } = state.get();
    return record !== undefined && !services.state.get().items.some(({ id }) => id === record.id);
  }

  function needsPlace(): boolean {
    const { record } = state.get();
    return record !== undefined && lacksPlace(record) && isNew();
  }

  function changed(): boolean {
    const { record, baseline } = state.get();
    return record !== undefined && (pictures.isComing() || contentOf(record) !== baseline);
  }

  function missingPlaceField(): EditorField {
    return isBlank(state.get().record?.shelf) ? "shelf" : "position";
  }

  /** Opens the step that holds the fault, free of the question that may lie over it. */
  function showFault(step: EditorStep, field: EditorField): void {
    state.set({ step, unsavedDialog: false });
    focusEditorField(field);
  }

  return {
    state,
    pictures,
    openEditor,
    goToEditorStep,
    setEditorField,
    chooseTapeSpeed,
    requestEditorClose,
    discardEditorChanges,
    closeEditor,
    saveEditor,
    storeOpenRecord,
    saveEditorDraft,
    isNew,
    needsPlace,
    changed,
    setHandle: (handle) => {
      openHandle = handle;
    },
    handle: () => openHandle,
    holdSuggestion(take) {
      suggestions.add(take);
      return () => suggestions.delete(take);
    },
    takeSuggestions,
  };
}

/** The `data-field` names of the controls that are looked for. */
type EditorField =
  "kind" | "artist" | "title" | "shelf" | "position" | "tape_speed" | "track_title" | "content_title";

/** The step shows only after its state changed, and a closing dialog gives the focus back first. */
export function focusEditorField(field: EditorField): void {
  setTimeout(() => document.querySelector<HTMLElement>(`[data-field="${field}"]`)?.focus(), 60);
}

/** Whoever pastes a whole article hears which field can't hold it. */
function faultsOfContent(record: MediaRecord): string[] {
  const faults = validateMediaRecord(record);
  return record.notes.length > LONGEST_TEXT
    ? faults.with(faults.indexOf("Ungültiger Eintrag"), NOTES_TOO_LONG)
    : faults;
}

/** What was pasted often has some, which nobody sees, and which would bring it before all else in each list. */
function withoutOuterBlanks(record: MediaRecord): MediaRecord {
  const { artist, position, shelf, title, tracks } = record;
  return {
    ...record,
    artist: artist.trim(),
    title: title.trim(),
    shelf: shelf.trim(),
    position: position.trim(),
    tracks: tracks.map((track) => ({ ...track, title: track.title.trim() })),
  };
}

function lacksPlace(record: MediaRecord): boolean {
  return !isExtendedKind(record) && (isBlank(record.shelf) || isBlank(record.position));
}

function faultyField(record: MediaRecord): EditorField | undefined {
  for (const field of ["artist", "shelf", "position"] as const) if (isBlank(record[field])) return field;
  return record.kind === "TB" && !isPossibleSpeed(record.tape_speed) ? "tape_speed" : undefined;
}

function createRecordOf(visibleKinds: readonly MediaKind[]): MediaRecord {
  return changeKind(createRecord(), normalizeVisibleKinds(visibleKinds)[0] ?? "CD");
}

/** A speed that no tape can have would keep a record of another kind from being saved, without a field to mend it. */
function withPlausibleSpeed(record: MediaRecord): MediaRecord {
  return record.kind === "TB" || isPossibleSpeed(record.tape_speed)
    ? record
    : { ...record, tape_speed: null };
}

function isPossibleSpeed(speed: number | null | undefined): boolean {
  return speed === null || speed === undefined || (speed >= 4.75 && speed <= 38.1);
}

function hasUnusualSpeed({ tape_speed: speed }: MediaRecord): boolean {
  return speed !== null && speed !== undefined && !tapeSpeeds.includes(speed);
}

/** The items with the record in place of its older self; nothing when it is new. */
function replaceItem(items: readonly MediaRecord[], record: MediaRecord): MediaRecord[] | undefined {
  const place = items.findIndex(({ id }) => id === record.id);
  return place < 0 ? undefined : items.with(place, record);
}

/** What a record says. A field that was filled and emptied again says no more than an absent one. */
function contentOf(record: MediaRecord): string {
  const isSilent = (name: string, value: unknown) =>
    // An empty series means that there is none; an absent one is worked out.
    name !== "series" && (value === "" || value === null || (Array.isArray(value) && value.length === 0));
  return sortedKeyJson(
    JSON.parse(JSON.stringify(record, (name, value) => (isSilent(name, value) ? undefined : value))),
  );
}

function isBlank(text: string | undefined): boolean {
  return !text?.trim();
}
