/** The page's requests to the host's data folders. Failures carry the host's own words; callers show theirs. */
import { sendRequest } from "./bridge";

export type OutputFolderKind = "backup" | "export";
export type OutputFolders = Record<OutputFolderKind, string>;

export interface DataFolders extends OutputFolders {
  dataPath: string;
}

/**
 * Takes the place of a path, so callers have to rule it out before they read one.
 */
interface Cancelled {
  cancelled: true;
}

/** Every request: what it takes, and what it answers. */
interface PathActions {
  status: [fields: object, answer: DataFolders];
  choose: [fields: { kind: OutputFolderKind }, answer: { path: string } | Cancelled];
  save: [fields: OutputFolders, answer: DataFolders];
  check: [fields: OutputFolders, answer: { availability: Record<keyof DataFolders, boolean> }];
  saveDataBackup: [fields: object, answer: { path: string; time: string } | Cancelled];
  /** Nothing while none runs. */
  dataBackupProgress: [fields: object, answer: { percent?: number }];
  stopDataBackup: [fields: object, answer: object];
}

const SECOND = 1000;
/**
 * Milliseconds before a request is given up: an hour for the data backup, five minutes for
 * choosing a folder. Actions not named here get 30 seconds.
 */
const waits: Partial<Record<keyof PathActions, number>> = {
  saveDataBackup: 3600 * SECOND,
  choose: 300 * SECOND,
};

let requests = 0;

/**
 * The action decides the types of the fields and of the answer. The answer's type is asserted, not
 * checked at run time.
 */
export function requestPaths1950<Action extends keyof PathActions>(
  action: Action,
  fields?: PathActions[Action][0],
): Promise<PathActions[Action][1]> {
  requests += 1;
  return sendRequest({
    channel: "paths",
    id: `paths-${requests}-${crypto.randomUUID()}`,
    fields: { action, ...fields },
    timeout: waits[action] ?? 30 * SECOND,
    // A failed call passes on its own error. An answer that reports an error gives its text as the
    // message; otherwise the reason itself becomes the message.
    toError(failure) {
      if (failure.reason === "call") return failure.error;
      return new Error(failure.reason === "answer" ? String(failure.answer.error) : failure.reason);
    },
  }) as Promise<PathActions[Action][1]>;
}
