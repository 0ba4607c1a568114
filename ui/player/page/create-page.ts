/** Puts the music page's model together. */
import type { PlayerWorkspace110 } from "../../../extras/windows/workspace";
import type { MediaRecord } from "../../../records/record";
import { translateKey } from "../../../texts/translate";
import { createStore } from "../../shell/base/store";
import type { PlayerFacade1500 } from "../use-music-player";
import { createBrowsing, initialBrowsing } from "./browsing";
import { readLastList } from "./last-list";
import { createPageStatus } from "./page-status";
import { createPlaylists } from "./playlists";
import { createQueueActions } from "./queue-actions";
import { createRatings } from "./ratings";
import { createResults } from "./results";
import type { MusicPage, MusicPageState } from "./state";
import { createVolumePanel } from "./volume-panel";
import { createWishes, initialWishes } from "./wishes";

interface MusicPageOptions {
  player: PlayerFacade1500;
  /**
   * A function, so every text is looked up in the language that holds at that moment.
   */
  language(): string;
  collection(): readonly MediaRecord[];
  /** The player's own windows. */
  workspace?: PlayerWorkspace110;
}

export function createMusicPage(options: MusicPageOptions): MusicPage {
  const { collection, language, player, workspace } = options;
  const state = createStore<MusicPageState>({
    ...initialBrowsing(),
    ...initialWishes,
    mode: "player",
    visible: false,
    separate: false,
    libraryWindow: false,
    queueWindow: false,
    status: undefined,
    progress: undefined,
    statusError: "",
    retrying: false,
    busy: false,
    errorNotice: "",
    successNotice: "",
    contextMedium: undefined,
    refreshes: 0,
    known: 0,
    dialogs: {},
    filterTab: "genres",
    selection: new Set(),
    following: false,
    playlists: [],
    includeOnce: false,
    queuePage: 0,
    volumeOpen: false,
  });
  // The parts call each other, so each gets the page before it is complete and uses it only when it is called.
  const page = {
    state,
    player,
    language,
    collection,
    workspace,
    // Runs `language()` at each call, so a text fetched later may be in another language than one
    // that already stands in the state.
    text: (key, parameters) => translateKey(language(), key, parameters),
    // Merges into what is there, so a dialog opened from another one leaves that one open.
    openDialog: (dialogs) => state.set({ dialogs: { ...state.get().dialogs, ...dialogs } }),
    closeDialog: (name) => state.set({ dialogs: { ...state.get().dialogs, [name]: undefined } }),
  } as MusicPage;
  // All the parts are made before the first of them is copied, so none can call a method of
  // another while it is being made. Where two parts share a method's name, the later one wins.
  Object.assign(
    page,
    createPageStatus(page),
    createBrowsing(page),
    createResults(page),
    createQueueActions(page),
    createPlaylists(page),
    createRatings(page),
    createWishes(page),
    createVolumePanel(page),
  );
  // Needs the finished page, since the question comes from the parts. With something selected the
  // stored list isn't even read.
  const last = page.nothingSelected() ? undefined : readLastList(page.musicQueryArguments1500());
  if (last) {
    // Comes before the rows are set, so `recordOf` already knows each title when the list shows
    // it.
    page.addRecords(last.records);
    // `last` carries both `records` and `total`, and the flag tells these rows from an answer of
    // the library.
    state.set({ ...last, isLastList: true });
  }
  return page;
}
