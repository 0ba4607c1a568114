export interface Schedule {
  /** Sets the interval of automatic scans anew, from the settings. */
  restartInterval(): void;
  /** Starts a scan after a playback that found its file missing, at most once a minute. */
  repairPaths(error: unknown): void;
}
