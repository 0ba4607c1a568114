/**
 * Remembers where the program's windows stand, for every arrangement of displays, and which of them may open. In the
 * mode `r2` places are noted by themselves; in the mode `dj` the user confirms them one after the other.
 */
import {
  type DesktopScreen,
  type DesktopWindow,
  RETURN_NOTICES,
  type Rectangle,
} from "../../desktop/desktop";
import type { PlayerWindowRole, PlayerWindowState110, WindowMode, WindowRole } from "../../shared/bridge";
import { sequence } from "../../shared/player-editions120";
import { displayBounds, sameRect, topology, validRect } from "./displays";
import {
  placementIn,
  readFormerPlaces,
  readLayoutFile,
  type WindowPlacement110,
  writeLayoutFile,
} from "./layout-file";
import { type FallbackPlace, type RestoredPlacement110, restoredPlace } from "./restored-place";

export interface WindowLayout {
  restore(role: WindowRole, fallback: FallbackPlace, profile?: WindowMode): RestoredPlacement110;
  /** Follows a window from now on. */
  attach(
    role: WindowRole,
    window: DesktopWindow,
    placement: RestoredPlacement110,
    fallback?: FallbackPlace,
    profile?: WindowMode,
  ): void;
  /** Changes the mode, and with it the main window's place. */
  select(mode: WindowMode): WindowMode;
  /** Whether the place where a window stands now was stored as the confirmed one. */
  confirm(role: WindowRole): boolean;
  confirmedRoles(): WindowRole[];
  positionStatus(): PlayerWindowState110["positions"];
  getMode(): WindowMode;
  /** Names the arrangement of displays. */
  displayLayout(): string;
  /** The windows that open with the player. */
  preferred(): PlayerWindowState110["preferred"];
  /** Notes what the user opened or closed. */
  setOpen(role: WindowRole, open: boolean, expected?: WindowMode): void;
  /** The first place of a pop-up. */
  defaults(role: PlayerWindowRole, mainBounds: Rectangle): Rectangle;
}

export interface WindowLayoutOptions {
  directory: string;
  screen: DesktopScreen;
  onPositionChange?: () => void;
}

interface WindowRecord {
  readonly role: WindowRole;
  readonly window: DesktopWindow;
  readonly fallback: FallbackPlace;
  mode: WindowMode;
  /** It stands where it was meant to stand first. */
  ready: boolean;
  /** What happens to it now is the program's doing. */
  restoring: boolean;
  /** The displays changed while it was minimised. */
  isMisplaced: boolean;
  timer?: NodeJS.Timeout | undefined;
  noticeTimer?: NodeJS.Timeout | undefined;
}

const roles: readonly WindowRole[] = [...sequence, "radio"];
const sizes: Readonly<Record<PlayerWindowRole, { width: number; height: number }>> = {
  library: { width: 920, height: 820 },
  queue: { width: 640, height: 780 },
  radio: { width: 410, height: 330 },
};
const USUAL_SIZE = { width: 1200, height: 850 };
const layoutEvents = [
  "move",
  "resize",
  "maximize",
  "unmaximize",
  "enter-full-screen",
  "leave-full-screen",
  "minimize",
  "restore",
] as const;

const NOTICE_DELAY_MS = 50;
const SAVE_DELAY_MS = 200;
const RESTORED_AFTER_MS = 400;

export function createWindowLayout110(options: WindowLayoutOptions): WindowLayout {
  const { directory, onPositionChange = () => {}, screen } = options;
  const layout = readLayoutFile(directory);
  const formerPlaces = readFormerPlaces(directory);
  const windows = new Map<WindowRole, WindowRecord>();
  let displayKey = topology(screen, false);
  let legacyKey = topology(screen, true);
  let reported = "{}";

  const persist = () => writeLayoutFile(directory, layout);

  function confirmedPlacement(role: WindowRole): Partial<WindowPlacement110> | undefined {
    const placement = placementIn(layout.confirmedPositions, displayKey, role);
    return validRect(placement?.bounds) ? placement : undefined;
  }

  const restore: WindowLayout["restore"] = (role, fallback, profile = layout.mode) => {
    const exact = profile === "dj" ? confirmedPlacement(role) : undefined;
    const prior =
      exact ??
      placementIn(layout.profiles, `${profile}|${legacyKey}`, role) ??
      (profile === "r2" ? placementIn({ former: formerPlaces }, "former", role) : undefined);
    return restoredPlace({ exact: exact !== undefined, fallback, prior, screen });
  };

  function placementOf(record: WindowRecord | undefined): WindowPlacement110 | undefined {
    if (!record?.ready || record.window.isDestroyed() || record.window.isMinimized()) return undefined;
    const { window } = record;
    const { height, width, x, y } = window.getNormalBounds();
    const bounds = { x, y, width, height };
    if (!validRect(bounds)) return undefined;
    const fullscreen = window.isFullScreen();
    const maximized = window.isMaximized();
    const display = screen.getDisplayMatching(fullscreen || maximized ? window.getBounds() : bounds);
    return { bounds, displayId: display.id, displayBounds: displayBounds(display), fullscreen, maximized };
  }

  function automaticSave(record: WindowRecord): void {
    if (record.mode === "dj" || record.restoring || legacyKey !== topology(screen, true)) return;
    const placement = placementOf(record);
    if (!placement) return;
    const key = `${record.mode}|${legacyKey}`;
    layout.profiles[key] = { ...layout.profiles[key], [record.role]: placement };
    persist();
  }

  function place(record: WindowRecord, placement: RestoredPlacement110, reposition: boolean): void {
    const { window } = record;
    if (window.isDestroyed()) return;
    clearTimeout(record.timer);
    record.restoring = true;
    if (reposition) {
      if (window.isFullScreen()) window.setFullScreen(false);
      if (window.isMaximized()) window.unmaximize();
      window.setBounds(placement.options);
    } else if (!sameRect(window.getNormalBounds(), placement.options)) {
      // Windows opens a window in the scale of the main display, and its size is another one on the others.
      window.setBounds(placement.options);
    }
    if (placement.maximized) window.maximize();
    if (placement.fullscreen) window.setFullScreen(true);
    record.ready = true;
    record.timer = later(RESTORED_AFTER_MS, () => {
      record.restoring = false;
      notifyPositions();
    });
    notifyPositions();
  }

  function placeAgain(record: WindowRecord): void {
    // A place is for a window that shows; this one mustn't come up by itself.
    record.isMisplaced = !record.window.isDestroyed() && record.window.isMinimized();
    if (!record.isMisplaced) place(record, restore(record.role, record.fallback, record.mode), true);
  }

  const positionStatus: WindowLayout["positionStatus"] = () => {
    const status: PlayerWindowState110["positions"] = {};
    for (const role of sequence) {
      const record = windows.get(role);
      const live = record?.mode === "dj" ? placementOf(record) : undefined;
      if (live) status[role] = isConfirmedAt(confirmedPlacement(role), live) ? "confirmed" : "pending";
    }
    return status;
  };

  function notifyPositions(): void {
    const status = JSON.stringify(positionStatus());
    if (status === reported) return;
    reported = status;
    onPositionChange();
  }

  const attach: WindowLayout["attach"] = (role, window, placement, fallback, profile = layout.mode) => {
    if (!roles.includes(role)) throw new TypeError("Unknown window role");
    const size = sizes[role as PlayerWindowRole] ?? USUAL_SIZE;
    const record: WindowRecord = {
      role,
      window,
      fallback: fallback ?? size,
      mode: profile,
      ready: false,
      restoring: true,
      isMisplaced: false,
    };
    windows.set(role, record);
    for (const event of layoutEvents) window.on(event, () => noteChange(record));
    for (const notice of RETURN_NOTICES) {
      window.on(notice, () => {
        if (record.isMisplaced) placeAgain(record);
      });
    }
    window.on("close", () => automaticSave(record));
    window.on("closed", () => {
      clearTimeout(record.timer);
      clearTimeout(record.noticeTimer);
      if (windows.get(role) === record) windows.delete(role);
      notifyPositions();
    });
    switchFullScreenByKey(window);
    let isPlaced = false;
    const placeOnce = () => {
      if (isPlaced || record.ready) return;
      // Maximising shows a window.
      isPlaced = true;
      place(record, placement, false);
    };
    if (role === "main" || role === "spectrum") {
      // Some windows are shown without ever being told to be ready.
      for (const notice of ["ready-to-show", "show"] as const) window.once(notice, placeOnce);
    } else {
      placeOnce();
    }
  };

  function noteChange(record: WindowRecord): void {
    if (record.mode === "dj") {
      record.noticeTimer ??= later(NOTICE_DELAY_MS, () => {
        record.noticeTimer = undefined;
        notifyPositions();
      });
    } else if (!record.restoring) {
      clearTimeout(record.timer);
      record.timer = later(SAVE_DELAY_MS, () => automaticSave(record));
    }
  }

  function confirm(role: WindowRole): boolean {
    const place = (sequence as readonly WindowRole[]).indexOf(role);
    const record = windows.get(role);
    if (place < 0 || layout.mode !== "dj" || record?.mode !== "dj") return false;
    if (!sequence.slice(0, place).every(confirmedPlacement)) return false;
    const placement = displayKey === topology(screen, false) ? placementOf(record) : undefined;
    if (!placement) return false;
    const before = layout.confirmedPositions;
    layout.confirmedPositions = { ...before, [displayKey]: { ...before[displayKey], [role]: placement } };
    if (!persist()) {
      layout.confirmedPositions = before;
      return false;
    }
    notifyPositions();
    return true;
  }

  function select(mode: WindowMode): WindowMode {
    const next = mode === "dj" ? "dj" : "r2";
    if (next === layout.mode) return next;
    layout.mode = next;
    setMainProfile(next);
    persist();
    return next;
  }

  function setMainProfile(profile: WindowMode): void {
    const main = windows.get("main");
    if (!main || main.mode === profile) return;
    automaticSave(main);
    main.mode = profile;
    placeAgain(main);
  }

  function refreshDisplays(): void {
    const before = { displayKey, legacyKey };
    displayKey = topology(screen, false);
    legacyKey = topology(screen, true);
    if (displayKey === before.displayKey && legacyKey === before.legacyKey) return;
    for (const record of windows.values()) {
      if (displayKey !== before.displayKey || record.mode === "r2") placeAgain(record);
    }
    notifyPositions();
  }
  for (const change of ["display-added", "display-removed", "display-metrics-changed"] as const) {
    screen.on(change, refreshDisplays);
  }

  const confirmedRoles = () => sequence.filter((role) => confirmedPlacement(role) !== undefined);

  return {
    restore,
    attach,
    select,
    confirm,
    confirmedRoles,
    positionStatus,
    getMode: () => layout.mode,
    displayLayout: () => displayKey,

    preferred() {
      if (layout.mode === "r2") return { ...layout.open.r2 };
      const isPlaced = (_: WindowRole, place: number) =>
        sequence.slice(0, place + 1).every((role) => confirmedPlacement(role));
      const [, ...placed] = sequence.map((role, place) => [role, isPlaced(role, place)]);
      return Object.fromEntries(placed);
    },

    setOpen(role, open, expected = layout.mode) {
      if (layout.mode !== "r2" || expected !== "r2") return;
      if (role !== "spectrum" && role !== "library") return;
      layout.open.r2[role] = open;
      persist();
    },

    defaults(role, mainBounds) {
      const size = sizes[role];
      const own = screen.getDisplayMatching(mainBounds);
      const spectrum = windows.get("spectrum")?.window;
      const taken = spectrum ? screen.getDisplayMatching(spectrum.getBounds()) : own;
      const free = screen.getAllDisplays().find(({ id }) => id !== own.id && id !== taken.id);
      const { height, width, x, y } = ((role === "library" && free) || own).workArea;
      return {
        x: x + Math.min(70, Math.max(0, width - size.width)),
        y: y + Math.min(60, Math.max(0, height - size.height)),
        width: Math.min(size.width, width),
        height: Math.min(size.height, height),
      };
    },
  };
}

function isConfirmedAt(
  confirmed: Partial<WindowPlacement110> | undefined,
  live: WindowPlacement110,
): boolean {
  return (
    isSamePlace(confirmed?.bounds, live.bounds) &&
    sameRect(confirmed?.displayBounds, live.displayBounds) &&
    confirmed?.fullscreen === live.fullscreen &&
    confirmed.maximized === live.maximized
  );
}

/** On displays with a scale such as 125 % a window never comes back to the very same numbers. */
const ROUNDING = 2;

function isSamePlace(one: Rectangle | undefined, other: Rectangle): boolean {
  const sides = ["x", "y", "width", "height"] as const;
  return one !== undefined && sides.every((side) => Math.abs(one[side] - other[side]) <= ROUNDING);
}

function switchFullScreenByKey(window: DesktopWindow): void {
  window.webContents.on("before-input-event", (event, { isAutoRepeat, key, type }) => {
    const isFull = window.isFullScreen();
    if (type !== "keyDown" || (key !== "F11" && !(key === "Escape" && isFull))) return;
    event.preventDefault();
    if (!isAutoRepeat) window.setFullScreen(!isFull);
  });
}

/** Doesn't keep the program alive. */
function later(milliseconds: number, run: () => void): NodeJS.Timeout {
  return setTimeout(run, milliseconds).unref();
}
