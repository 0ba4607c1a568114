/** Plays the music library for tests of the page: each action is answered by a function of the test. */
import type { MusicAction, MusicActions, MusicSettings1500, MusicStatus1500 } from "../../../shared/music";
import "../../shell/base/bridge";

type Answers = {
  [Action in MusicAction]?: (
    fields: MusicActions[Action][0],
  ) => MusicActions[Action][1] | Promise<MusicActions[Action][1]>;
};

export interface TestMusicHost {
  answers: Answers;
  /** The actions that were asked for, except the cancellations. */
  readonly asked: { action: MusicAction; fields: Record<string, unknown> }[];
  remove(): void;
}

/** One search runs and three wait; the library turns away all others. */
const MOST_SEARCHES = 4;

export function installMusicHost(answers: Answers): TestMusicHost {
  const searches = new Set<unknown>();
  const host: TestMusicHost = { answers, asked: [], remove: () => delete window.KFNative?.musicRequest1500 };
  const tell = (detail: object) => window.dispatchEvent(new CustomEvent("kf-music1500-result", { detail }));

  async function answer(requestId: string, json: string): Promise<void> {
    const { action, requestId1970: _, ...fields } = JSON.parse(json);
    if (action === "cancelRequest1970") {
      searches.delete(fields.cancelId1970);
      return;
    }
    host.asked.push({ action, fields });
    try {
      if (action === "query" && searches.size >= MOST_SEARCHES) throw failure("request_busy");
      if (action === "query") searches.add(requestId);
      const run = host.answers[action as MusicAction] as ((given: object) => unknown) | undefined;
      if (!run) throw Object.assign(new Error("Unknown music action"), { code: "unknown_action" });
      tell({ requestId, success: true, result: await run(fields) });
    } catch (error) {
      const { code, message } = error as Error & { code?: string };
      tell({ requestId, success: false, error: message, code });
    }
    searches.delete(requestId);
  }

  window.KFNative = { ...window.KFNative, musicRequest1500: (id, json) => void answer(id, json) };
  return host;
}

export function failure(code: string): Error {
  return Object.assign(new Error(code), { code });
}

export function testSettings(changes: Partial<MusicSettings1500> = {}): MusicSettings1500 {
  return {
    primaryRoot: null,
    fallbackRoot: null,
    additionalRoot: null,
    scanIntervalMinutes: 60,
    autoScan: true,
    minimumBitrate: 128_000,
    oldiesCutoffYear: null,
    sourceEnabled3000: {},
    sourceRevision3000: 0,
    discoveredHandled1980: true,
    detectedSources1980: [],
    roots: [],
    ...changes,
  };
}

export function testStatus(changes: Partial<MusicStatus1500> = {}): MusicStatus1500 {
  return {
    ready: true,
    settings: testSettings(),
    stats: {
      records: 0,
      locations: 0,
      belowMinimum: 0,
      unknownBitrate: 0,
      missing: 0,
      duplicates: 0,
      seeded: 0,
      scanned: 0,
      totalRecords: 0,
      languageUnknown: 0,
      languageClassified: 0,
      genreUnknown: 0,
    },
    progress: { running: false, phase: "idle", done: 0, total: 0, errors: 0 },
    reviewPending100: null,
    cache1970: { ready: 0, bytes: 0, copying: 0, maxBytes: 0, failures: [] },
    ...changes,
  };
}
