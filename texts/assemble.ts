import {
  paletteTexts,
  petTexts2000,
  petWelcomeTexts1980,
  sourceDisplayTexts,
  themeTexts,
} from "./appearance";
import { backupScopeTexts } from "./backup-scope";
import { cloudTexts } from "./cloud";
import { cloudPanelTexts } from "./cloud-panel";
import { commonTexts } from "./common";
import { countedTexts } from "./counted";
import type { KeyedTexts, TextTable } from "./define";
import { detailTexts } from "./details";
import { discogsCompareTexts } from "./discogs-comparison";
import { discogsOnlineTexts } from "./discogs-online";
import { exchangeFailureTexts, exchangeMessageTexts, exchangeTexts1020 } from "./exchange";
import { exchangeHints } from "./exchange-hints";
import { albumColumns, trackColumns } from "./export-columns";
import { exportWords, packagingWords, xlsxExportTexts } from "./export-words";
import { failureTexts } from "./failures";
import { firstLanguageTexts3000 } from "./first-language";
import { genreTexts } from "./genre";
import { helpTexts } from "./help";
import { helpPathTexts, manualTexts } from "./help-page";
import { importTexts } from "./import";
import { mediaTexts } from "./media";
import { mediaModuleTexts } from "./media-module";
import { menuTexts } from "./menu";
import { musicTexts } from "./music";
import { albumPlaybackTexts1600, tracklistSourceTexts1600 } from "./music/album-playback";
import { playerHelpTexts, playerLabels1602, sourceSwitchTexts3000 } from "./music/controls";
import { playerSourceTexts, titleCounterTexts3100 } from "./music/dock";
import { artworkHintTexts6800, fileDetailsTexts3100 } from "./music/file-details";
import { indexFailureTexts, indexImportTexts } from "./music/index-import";
import { oneDriveListSyncTexts } from "./music/list-sync";
import { fadeAndExclusionTexts, listDisplayTexts1604 } from "./music/lists";
import { privateOneDriveTexts2001 } from "./music/onedrive-share";
import { quickSearchTexts1970, sourceKindTexts } from "./music/quick-search";
import { radioTexts1980 } from "./music/radio";
import { scanReviewTexts1000 } from "./music/scan-review";
import { cacheStatusTexts1970, laptopSourceTexts6800, sourceDiscoveryTexts1980 } from "./music/sources";
import { spectrumTexts1605 } from "./music/spectrum";
import { workspaceTexts } from "./music/workspace";
import { pageTexts } from "./pages";
import { paperTexts } from "./paper";
import { printTexts } from "./print";
import { printSelectionTexts1604 } from "./print-selection";
import { repairTexts } from "./repair";
import { sampleDataTexts } from "./sample-data";
import { settingsTexts } from "./settings";
import { shellTexts } from "./shell";
import { updateFailureBeginnings, updateFailureTexts } from "./update-failures";
import { programStateTexts, updateTexts1020 } from "./updates";
import { voiceCancelTexts } from "./voice-cancel";

/** The parts of the general dictionary. A text stands in one of them only. */
export const uiTextBlocks: readonly TextTable[] = [
  shellTexts,
  commonTexts,
  pageTexts,
  detailTexts,
  helpTexts,
  mediaTexts,
  failureTexts,
  updateFailureTexts,
  updateFailureBeginnings,
  genreTexts,
  printTexts,
  discogsCompareTexts,
  repairTexts,
  cloudTexts,
  exchangeMessageTexts,
  indexFailureTexts,
];

export const uiTexts: TextTable = new Map(uiTextBlocks.flatMap((block) => [...block]));

/** Every table of German texts, in the order in which a screen's lookup asks them. */
export const textTables: Readonly<Record<string, TextTable>> = {
  settingsTexts,
  mediaModuleTexts,
  menuTexts,
  importTexts,
  sampleDataTexts,
  uiTexts,
};

export const keyedTables: Readonly<Record<string, KeyedTexts>> = {
  musicTexts,
  albumPlaybackTexts1600,
  tracklistSourceTexts1600,
  scanReviewTexts1000,
  playerLabels1602,
  playerHelpTexts,
  listDisplayTexts1604,
  fadeAndExclusionTexts,
  workspaceTexts,
  quickSearchTexts1970,
  titleCounterTexts3100,
  playerSourceTexts,
  radioTexts1980,
  spectrumTexts1605,
  fileDetailsTexts3100,
  artworkHintTexts6800,
  sourceKindTexts,
  sourceSwitchTexts3000,
  sourceDiscoveryTexts1980,
  privateOneDriveTexts2001,
  oneDriveListSyncTexts,
  indexImportTexts,
  laptopSourceTexts6800,
  cacheStatusTexts1970,
  paperTexts,
  printSelectionTexts1604,
  countedTexts,
  discogsOnlineTexts,
  albumColumns,
  trackColumns,
  exportWords,
  packagingWords,
  xlsxExportTexts,
  firstLanguageTexts3000,
  themeTexts,
  paletteTexts,
  sourceDisplayTexts,
  petWelcomeTexts1980,
  petTexts2000,
  backupScopeTexts,
  cloudPanelTexts,
  exchangeTexts1020,
  exchangeFailureTexts,
  exchangeHints,
  manualTexts,
  helpPathTexts,
  voiceCancelTexts,
  updateTexts1020,
  programStateTexts,
};
