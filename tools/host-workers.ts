/** The programs of the host's worker threads, by the names that they have beside the built host. */
export const hostWorkers: Readonly<Record<string, string>> = {
  "aiff-worker1604": "audio/aiff-worker1604.ts",
  "alac-worker1601": "audio/alac-worker1601.ts",
  "lan-worker": "exchange/host/lan-worker.ts",
  "music-index": "music/prepared-index/import-worker.ts",
  "music-reader": "music/reading/reader-worker.ts",
  "program-history-worker3000": "install/setup/program-history-worker3000.ts",
  "program-update-worker1501": "install/updates/program-update-worker1501.ts",
};
