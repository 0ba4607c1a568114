/** What the user changes about music sources and scans on the music page. */
import { errorMessage, isAborted } from "../../../shared/errors";
import type { ExportedFile, MusicDuplicateReport1500, MusicSettingsChanges } from "../../../shared/music";
import { translateLines } from "../../../texts/translate";
import { formatMegabytes } from "../../shell/base/format-megabytes";
import type { Root } from "../../shell/root/types";
import type { MusicPage } from "../page/state";
import { requestMusic1500 } from "../request";
import { scanReviewText1000 } from "../scan-review/scan-review-text";
import type { ChosenRole } from "../sources/source-rows";

/** Prepared titles may come from a source that is gone now, and other titles may be listed. */
export async function changeMusicSettings(
  page: MusicPage,
  changes: MusicSettingsChanges,
  notice = "",
): Promise<void> {
  await page.runMusicTask1500(async () => {
    const { settings } = await requestMusic1500("configure", { settings: changes });
    page.player.invalidatePreparedSources();
    page.takeSettings(settings);
    if (notice) page.state.set({ successNotice: notice });
    page.refreshMusicList1500();
  });
}

/** What an earlier update said holds no longer. */
export function openLibraryReview(page: MusicPage): void {
  page.state.set({ successNotice: "" });
  page.openDialog({ scanReview: true });
}

/** Whoever chooses a folder wants its music, so the library looks for it at once. */
export async function chooseMusicFolder(page: MusicPage, role: ChosenRole): Promise<void> {
  let isChosen = false;
  await page.runMusicTask1500(async () => {
    const answer = await requestMusic1500("selectRoot", { role });
    if (!("settings" in answer)) return;
    page.takeSettings(answer.settings);
    isChosen = true;
    // What still waits was found in the earlier folders, and is found again where they are the same.
    const { reviewPending100: earlier } = await requestMusic1500("status", { light1970: true });
    if (earlier) await requestMusic1500("discardScanFindings", { scanId: earlier.scanId });
  });
  if (isChosen) openLibraryReview(page);
}

/** Another link leads to other titles. */
export async function takeChangedShare(page: MusicPage): Promise<void> {
  page.player.invalidatePreparedSources();
  await page.loadMusicStatus1500().catch(() => undefined);
  page.refreshMusicList1500();
}

/** Favourites and playlists may have come from another computer. */
export function takeSyncedLists(page: MusicPage): void {
  page.refreshMusicList1500();
  void page.restoreQueue();
}

export async function checkAllFiles(page: MusicPage): Promise<void> {
  await page.runMusicTask1500(async () => {
    await requestMusic1500("scan", { deep: true });
    await page.loadMusicStatus1500();
  });
}

export async function cancelScan(page: MusicPage): Promise<void> {
  await page.runMusicTask1500(async () => {
    await requestMusic1500("cancel");
    await page.loadMusicStatus1500();
  });
}

/** Saves the whole catalogue, or the list of duplicates, as one file, unless the user closes the dialog. */
export async function exportFromLibrary(
  page: MusicPage,
  action: "export" | "duplicateReport",
  { exportTextFile, translateText }: Pick<Root, "exportTextFile" | "translateText">,
): Promise<void> {
  await page.runMusicTask1500(async () => {
    const answer: ExportedFile & Partial<MusicDuplicateReport1500> = await requestMusic1500(action);
    const { content, mime, name, summary } = answer;
    try {
      await exportTextFile(name, content, mime);
    } catch (error) {
      if (!isAborted(error))
        page.state.set({ errorNotice: translateLines(translateText, errorMessage(error)) });
      return;
    }
    const told = [page.text("downloaded"), ...(summary ? describeCopies(page, summary) : [])];
    page.state.set({ successNotice: told.join(" · ") });
  });
}

/** What people want to know of their duplicates before they read the list: whether there are any, and how much they take. */
function describeCopies(
  page: MusicPage,
  { candidateCopies: count, logicalBytes }: MusicDuplicateReport1500["summary"],
): string[] {
  const copies = page.text("duplicateCopies", { count });
  return count > 0 ? [copies, formatMegabytes(logicalBytes, page.language())] : [copies];
}

/** The scan review changed the library, or was discarded when there are no numbers. */
export function takeReviewResult(page: MusicPage, accepted?: number, removed?: number, kept?: number): void {
  // Whoever has chosen a folder for it wants to see the music now.
  if (accepted) page.closeDialog("sources");
  page.refreshMusicList1500();
  page.loadMusicStatus1500().catch(() => undefined);
  if (accepted === undefined) return;
  const told = [
    scanReviewText1000(page.language(), "accepted", { count: accepted }),
    removed ? scanReviewText1000(page.language(), "removed", { count: removed }) : "",
    kept ? scanReviewText1000(page.language(), "kept", { count: kept }) : "",
  ];
  page.state.set({ successNotice: told.filter(Boolean).join(" · ") });
}
