import { Info } from "lucide-react";
import { ScanReviewDialog1000 } from "../scan-review/scan-review-dialog";
import { scanReviewText1000 } from "../scan-review/scan-review-text";
import { useMusicPage, usePageState } from "../screens/context";
import { openLibraryReview, takeReviewResult } from "./source-actions";

/** Says that found music waits to be taken over. */
export function ReviewNotice() {
  const page = useMusicPage();
  const pending = usePageState((state) => (state.dialogs.scanReview ? null : state.status?.reviewPending100));
  const isBusy = usePageState((state) => state.busy);
  if (!pending) return null;
  const text = (key: string) => scanReviewText1000(page.language(), key, { count: pending.total });
  return (
    <div className="notice">
      <Info aria-hidden />
      <span>{text(pending.removalCount === undefined ? "pending" : "pendingUpdate")}</span>
      <button
        type="button"
        data-field-id1988="3912"
        disabled={isBusy}
        onClick={() => openLibraryReview(page)}
      >
        {text("resume")}
      </button>
    </div>
  );
}

/** The review of the music page; once open, it stays over every other page. */
export function LibraryReview() {
  const page = useMusicPage();
  const isOpen = usePageState((state) => state.dialogs.scanReview === true);
  const isReady = usePageState(({ status }) => status !== undefined && status.ready !== false);
  if (!isOpen) return null;
  return (
    <ScanReviewDialog1000
      lang={page.language()}
      allowed={isReady}
      onClose={() => page.closeDialog("scanReview")}
      onChanged={(...numbers) => takeReviewResult(page, ...numbers)}
    />
  );
}
