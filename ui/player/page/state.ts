/** All that the music page's screens share, in one place. */

import type { PlayerWorkspace110 } from "../../../extras/windows/workspace";
import type { MediaRecord } from "../../../records/record";
import type {
  MusicGenre1500,
  MusicPlaylist1500,
  MusicProgress,
  MusicRecord1500,
  MusicStatus1500,
} from "../../../shared/music";
import type { Store } from "../../shell/base/store";
import type { AppPageId } from "../../shell/root/navigation";
import type { PlayerFacade1500 } from "../use-music-player";
import type { Browsing, BrowsingState } from "./browsing";
import type { PageStatus } from "./page-status";
import type { Playlists } from "./playlists";
import type { QueueActions } from "./queue-actions";
import type { Ratings } from "./ratings";
import type { Results } from "./results";
import type { VolumePanel } from "./volume-panel";
import type { Wishes, WishesState } from "./wishes";

/** The dialogs of the page; at most one of each is open. */
export interface PageDialogs {
  /** The recording whose details are open. */
  details?: MusicRecord1500 | undefined;
  /** The recording whose files are shown. */
  files?: MusicRecord1500 | undefined;
  /** The genres as they were when their editor opened. */
  genres?: readonly MusicGenre1500[] | undefined;
  /** The ids that a new playlist gets, or the playlist that is renamed. */
  playlistName?: { ids?: readonly string[]; playlistId?: string; ofQueue?: boolean } | undefined;
  playlistDeletion?: string | undefined;
  /** The recordings that get media of the shelf. */
  links?: readonly string[] | undefined;
  queue?: boolean | undefined;
  view?: boolean | undefined;
  filters?: boolean | undefined;
  actions?: boolean | undefined;
  languages?: boolean | undefined;
  /** The chosen titles get genres. */
  titleGenres?: boolean | undefined;
  excluded?: boolean | undefined;
  wishes?: boolean | undefined;
  sources?: boolean | undefined;
  scanReview?: boolean | undefined;
  /** How many titles an index brought. */
  importedIndex?: number | undefined;
  /** The medium whose album is to be played, and the page with its details. */
  album?: { medium: MediaRecord; from: AppPageId | undefined } | undefined;
}

export const filterTabs = ["genres", "languages", "mediaFilter1503", "quality1601"] as const;

export interface MusicPageState extends BrowsingState, WishesState {
  mode: "player" | "management";
  visible: boolean;
  /** The player may be spread over several windows. */
  separate: boolean;
  /** The list shows in a window of its own. */
  libraryWindow: boolean;
  queueWindow: boolean;
  status: MusicStatus1500 | undefined;
  progress: MusicProgress | undefined;
  /** Key of the text that tells why the status is missing. */
  statusError: string;
  retrying: boolean;
  busy: boolean;
  errorNotice: string;
  successNotice: string;
  /** The medium for which the user came to look for titles. */
  contextMedium: string | undefined;
  /** Rises when lists have to be asked for again. */
  refreshes: number;
  /** Rises with every recording that became known. */
  known: number;
  dialogs: PageDialogs;
  /** The tab in which the filters open. */
  filterTab: (typeof filterTabs)[number];
  selection: ReadonlySet<string>;
  /** The list follows what plays instead of the search. */
  following: boolean;
  playlists: readonly MusicPlaylist1500[];
  /** Disliked titles are taken into the next list once. */
  includeOnce: boolean;
  queuePage: number;
  volumeOpen: boolean;
}

export interface MusicPage
  extends PageStatus,
    Browsing,
    Results,
    QueueActions,
    Playlists,
    Ratings,
    Wishes,
    VolumePanel {
  readonly state: Store<MusicPageState>;
  readonly player: PlayerFacade1500;
  /** The text of a key in the interface language. */
  text(key: string, parameters?: Readonly<Record<string, unknown>>): string;
  language(): string;
  collection(): readonly MediaRecord[];
  /** The player's own windows; absent where it has none. */
  readonly workspace: PlayerWorkspace110 | undefined;
  openDialog(dialogs: PageDialogs): void;
  closeDialog(name: keyof PageDialogs): void;
}
