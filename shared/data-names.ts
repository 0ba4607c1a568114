/**
 * What files in the data folder are called that more than one place of the program knows: whoever writes one, and whoever
 * takes it over from earlier data or tells the user of it. Any other name stands beside the code that writes the file.
 */

/** In the folder "Einstellungen". Of what lies there, these come along when somebody moves to a new installation. */
export const settingsNames = {
  musicDevice: "music-device-1500.json",
  listSync: "one-drive-list-sync.json",
  ownerShare: "kf-owner-source1990.json",
  cloudFolder: "kf-cloud-v1.json",
  discogs: "kf-discogs-v1.json",
  outputPaths: "kf-output-paths1950.json",
  scanReview: "music-scan-review100.json",
  windowLayout: "window-layout110.json",
  formerWindowLayout: "window-layout1605.json",
  screenAwake: "screen-awake1800-recovery.json",
  completeAudio: "Complete-Audio-1970",
} as const;

/** Beside it. */
export const dataNames = {
  musicCatalogue: "music-library-1500.json",
  musicRoutes: "music-path-routes1970.json",
  musicWishes: "music-wishes-120.json",
  preparedIndex: "KF-Musikindex-1990.jsonl.gz",
  fingerprints: "Musik-Fingerprints-1500",
  shareInventory: "kf-owned-cloud1990.json",
  covers: "kf-covers",
  coverIndex: "kf-discogs-cache-v1.json",
  updatePreference: "kf-update-1200.json",
} as const;
