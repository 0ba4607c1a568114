/** What tells that a file is still the one that was read. */
export interface FileStatus {
  readonly size: number;
  readonly mtimeMs: number;
}

export function sameStatus(first: FileStatus, second: FileStatus): boolean {
  return first.size === second.size && first.mtimeMs === second.mtimeMs;
}
