/** A failure that another layer must tell apart: a short machine code beside the message. */
export class CodedError extends Error {
  readonly code: string;
  /** Seconds to wait before another try, where a service names them. */
  readonly retryAfterSeconds?: number;

  constructor(code: string, message: string, options?: { cause?: unknown; retryAfterSeconds?: number }) {
    super(message, options?.cause === undefined ? undefined : { cause: options.cause });
    this.name = "CodedError";
    this.code = code;
    if (options?.retryAfterSeconds !== undefined) this.retryAfterSeconds = options.retryAfterSeconds;
  }
}

/** The code of any thrown value, as far as it carries one. */
export function errorCode(error: unknown): string | undefined {
  const code = (error as { code?: unknown } | null | undefined)?.code;
  return typeof code === "string" && code !== "" ? code : undefined;
}

/** The message of any thrown value; empty when it has none. */
export function errorMessage(error: unknown): string {
  if (error instanceof Error) return error.message;
  return typeof error === "string" ? error : "";
}

/** The message of what ended because the user wanted no more of it. Nobody is told of that. */
export const ABORTED = "aborted";

export const isAborted = (error: unknown): boolean => errorMessage(error) === ABORTED;

/** What people are told when the disk is full, whoever noticed it. */
export const DISK_FULL = "Der Speicherplatz reicht nicht aus. Es wurde nichts geändert.";

/** What the host says of a picked file that it gives to no page. */
export const FILE_TOO_LARGE = "Datei ist zu groß";
export const FILE_NOT_READ = "Datei nicht gelesen";

/** What is said of a text that no file of the program can hold. */
export const TEXT_TOO_LARGE = "Textdatei ist größer als 256 MiB";

/** What the host says of a search for covers that came too soon after the last one. The page waits and asks again. */
export const COVERS_TOO_SOON = "Bitte die nächste Coversuche etwas später starten.";

/** What the host says of an update that came later than the page waits. It only has to be installed once more. */
export const UPDATE_LOADED = "Update ist geladen und geprüft. Bitte erneut installieren.";

/** What a person reads about a failure of files: the system's own words for a full disk help nobody. */
export function fileFailure(error: unknown): string {
  return errorCode(error) === "ENOSPC" ? DISK_FULL : errorMessage(error);
}
