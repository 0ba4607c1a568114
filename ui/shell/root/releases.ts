/** Brings what Discogs says of a release to the media of the collection. Nothing is taken over without a choice. */

import type { CatalogRow } from "../../../records/catalogue-kinds";
import { recordArtist } from "../../../records/display";
import { kindLabel, mediaKinds } from "../../../records/kinds";
import { createRecord, type MediaRecord } from "../../../records/record";
import {
  applyReleaseFields,
  type DiscogsCompareField,
  type DiscogsRelease,
  discogsCompareFields,
  releaseDifferences,
  releaseMatchesKind,
} from "../../../records/release";
import { isDemoExample } from "../../../records/samples";
import { isWholeNumber } from "../../../shared/checks";
import { errorMessage, isAborted } from "../../../shared/errors";
import {
  collectionAlbumId,
  type DiscogsCollectionRef,
  discogsAvailable,
  discogsStatus,
  validDiscogsUsername,
} from "../base/discogs-requests";
import { createStore, type Store } from "../base/store";
import type { PageStore } from "../store/page-store";
import { isOccupied, type Root } from "./types";

/** A medium and a release whose differences somebody looks at. */
export interface DiscogsComparisonState {
  /** The medium as it was when the comparison opened. */
  album: MediaRecord;
  release: DiscogsRelease;
  /** The medium is being edited, and only the editor stores it. */
  draft: boolean;
}

interface ReleasesState {
  comparison: DiscogsComparisonState | undefined;
  /** The entry of the stored catalogue that is open, and its release once it is there. */
  row: CatalogRow | undefined;
  release: DiscogsRelease | undefined;
  isLoading: boolean;
  /** Finds the media that the open release may belong to. */
  assignmentSearch: string;
  /** A medium that was chosen before its release. */
  assignmentRecord: MediaRecord | undefined;
  catalogueSearch: string;
  hideAssigned: boolean;
  shown: number;
}

export interface Releases {
  readonly state: Store<ReleasesState>;
  loadCatalogue: PageStore["loadDiscogsCatalog"];
  loadRelease: PageStore["loadRelease"];
  setCatalogueFilter(change: Partial<Pick<ReleasesState, "catalogueSearch" | "hideAssigned">>): void;
  showMoreRows(): void;
  openCatalogRelease(row: CatalogRow): Promise<void>;
  closeReleaseDialog(): void;
  startCatalogAssignment(record: MediaRecord): void;
  /** Looks for the release of a medium in the stored catalogue. */
  chooseRecordForAssignment(record: MediaRecord): void;
  /** Compares the medium that is being edited. */
  compareDraft(release: DiscogsRelease): void;
  /** Compares a release with its medium, or makes a new medium of it. */
  assignDiscogsRelease(
    release: DiscogsRelease,
    target?: MediaRecord,
    collectionReference?: DiscogsCollectionRef,
  ): void;
  applyDiscogsComparison(fields: readonly DiscogsCompareField[]): Promise<void>;
  closeComparison(): void;
  /** Ends all that belongs to the page that is left. */
  leavePage(): void;
  /** Learns which covers lie on this computer. */
  loadLocalCovers(): Promise<void>;
}

const ROWS_AT_ONCE = 30;

export function createReleases(
  root: Root,
  store: Pick<PageStore, "loadDiscogsCatalog" | "loadRelease">,
): Releases {
  const state = createStore<ReleasesState>({
    comparison: undefined,
    row: undefined,
    release: undefined,
    isLoading: false,
    assignmentSearch: "",
    assignmentRecord: undefined,
    catalogueSearch: "",
    hideAssigned: false,
    shown: ROWS_AT_ONCE,
  });

  async function openCatalogRelease(row: CatalogRow): Promise<void> {
    const { Artist, Title, release_id } = row;
    const assignmentSearch = Artist === "Various" ? Title : `${Artist} ${Title}`;
    state.set({ row, release: undefined, isLoading: true, assignmentSearch });
    // Another entry may be open by the time that this one's release is there.
    const isOpen = () => state.get().row === row;
    try {
      const release = await store.loadRelease(Number(release_id));
      if (isOpen()) state.set({ release });
    } catch (error) {
      if (isOpen() && !isAborted(error)) root.showError(errorMessage(error));
    } finally {
      if (isOpen()) state.set({ isLoading: false });
    }
  }

  function closeReleaseDialog(): void {
    state.set({ row: undefined, release: undefined, isLoading: false });
  }

  function compare(record: MediaRecord, release: DiscogsRelease, draft = false): void {
    // Fails for a release of another kind, which nobody could compare.
    releaseDifferences(record, release);
    state.set({ comparison: structuredClone({ album: record, release, draft }) });
  }

  function showingFailure(task: () => void): void {
    root.showError("");
    try {
      task();
    } catch (error) {
      root.showError(errorMessage(error));
    }
  }

  function assign(
    release: DiscogsRelease,
    target?: MediaRecord,
    collectionReference?: DiscogsCollectionRef,
  ): void {
    const id = collectionReference && idOfCollectionItem(collectionReference);
    const owned = root.state.get().items.filter((item) => !isDemoExample(item));
    const existing =
      (id && owned.find((item) => item.id === id)) || (target && owned.find((item) => item.id === target.id));
    if (existing) {
      compare(existing, release);
      return;
    }
    root.editor.openEditor(recordOfRelease(release, id));
    root.editor.goToEditorStep(1);
  }

  async function storeComparison(
    { album, release }: DiscogsComparisonState,
    fields: readonly DiscogsCompareField[],
  ): Promise<void> {
    const { items } = root.state.get();
    const place = items.findIndex(({ id }) => id === album.id);
    const stored = items[place];
    if (!stored || JSON.stringify(stored) !== JSON.stringify(album)) {
      throw new Error("Der Eintrag wurde inzwischen geändert. Bitte den Vergleich erneut öffnen.");
    }
    await root.saveCollectionItems(items.with(place, applyReleaseFields(stored, release, fields)));
    state.set({ comparison: undefined, assignmentRecord: undefined });
    closeReleaseDialog();
    root.showNotice(
      root.translateText("Discogs-Zuordnung gespeichert. Nur ausgewählte Felder wurden ersetzt."),
    );
  }

  // The answer for one medium is no question to the next.
  root.editor.state.subscribe(() => {
    const { comparison } = state.get();
    if (comparison?.draft && root.editor.state.get().record?.id !== comparison.album.id) {
      state.set({ comparison: undefined });
    }
  });

  return {
    state,
    loadCatalogue: () => store.loadDiscogsCatalog(),
    loadRelease: (id) => store.loadRelease(id),
    setCatalogueFilter: (change) => state.set({ ...change, shown: ROWS_AT_ONCE }),
    showMoreRows: () => state.set({ shown: state.get().shown + ROWS_AT_ONCE }),
    openCatalogRelease,
    closeReleaseDialog,

    startCatalogAssignment(record) {
      const { release } = state.get();
      if (release) showingFailure(() => compare(record, release));
    },

    chooseRecordForAssignment(record) {
      const catalogueSearch = `${recordArtist(record)} ${record.title}`;
      state.set({ assignmentRecord: record, catalogueSearch, shown: ROWS_AT_ONCE });
      root.state.set({ details: undefined, page: "catalog" });
    },

    compareDraft(release) {
      const { record } = root.editor.state.get();
      if (record) showingFailure(() => compare(record, release, true));
    },

    assignDiscogsRelease(...given) {
      const isEditing = root.editor.state.get().record !== undefined;
      if (isEditing || isOccupied(root.state.get()) || root.voice.pendingVoiceCancel()) return;
      showingFailure(() => assign(...given));
    },

    async applyDiscogsComparison(fields) {
      const { comparison } = state.get();
      if (!comparison) return;
      if (!comparison.draft) {
        await root.runBusyOperation(() => storeComparison(comparison, fields));
        return;
      }
      const { record } = root.editor.state.get();
      if (record?.id !== comparison.album.id || root.state.get().busy) return;
      // The later choice counts.
      if (fields.includes("cover")) root.editor.pictures.forget("medium", "front");
      showingFailure(() => {
        root.editor.state.set({ record: applyReleaseFields(record, comparison.release, fields) });
        state.set({ comparison: undefined });
      });
    },

    closeComparison: () => state.set({ comparison: undefined }),

    leavePage() {
      closeReleaseDialog();
      state.set({ comparison: undefined, assignmentRecord: undefined });
    },

    async loadLocalCovers() {
      if (!discogsAvailable()) return;
      const status = await discogsStatus().catch(() => undefined);
      if (status) root.state.set({ coverMap: status.covers });
    },
  };
}

function idOfCollectionItem(reference: DiscogsCollectionRef): string {
  if (!validDiscogsUsername(reference.username) || !isWholeNumber(reference.instanceId, 1)) {
    throw new Error("Ungültige Discogs-Ausgabe");
  }
  return collectionAlbumId(reference);
}

/** Everything that the release says, and no place yet. */
function recordOfRelease(release: DiscogsRelease, id: string | undefined): MediaRecord {
  const kind = mediaKinds.find((candidate) => releaseMatchesKind(candidate, release.formats));
  if (!kind) throw new Error("Diese Ausgabe passt nicht zum Medium");
  const empty = createRecord();
  const record = { ...empty, kind, format: kindLabel({ kind }), source: "Discogs" };
  const filled = applyReleaseFields(record, release, discogsCompareFields);
  return { ...filled, id: id ?? empty.id, shelf: "", position: "", verified: false };
}
