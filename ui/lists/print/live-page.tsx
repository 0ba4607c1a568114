/*
 * Builds the first page from the current settings and shows it. What useAfterPaint returns for
 * list starts buildFirstPage, whose result ends up in page or failure. A failure leaves the last
 * good page in place below the notice.
 */
import { useEffect, useState } from "react";
import { errorMessage } from "../../../shared/errors";
import { useAfterPaint } from "../../shell/base/use-after-paint";
import { PaperView } from "./paper-view";
import { buildFirstPage, type PrintOptions, type PrintPreview1200 } from "./print-document";

interface LivePageProps {
  list: PrintOptions;
  tr: (german: string) => string;
}

/** The list's first page beside the settings, as it is with them. */
export function LivePage({ list, tr }: LivePageProps) {
  const [page, setPage] = useState<PrintPreview1200>();
  const [failure, setFailure] = useState("");
  const asked = useAfterPaint(list);
  useEffect(() => {
    // Each run of the effect has its own flag. Without it, a slow build for old settings could
    // finish last and replace the newer page.
    let isLate = false;
    buildFirstPage(...asked).then(
      (made) => {
        if (isLate) return;
        setPage(made);
        setFailure("");
      },
      (error) => !isLate && setFailure(errorMessage(error)),
    );
    // Runs before the next build and on unmounting. The build itself goes on, but its result or
    // error is dropped.
    return () => {
      isLate = true;
    };
  }, [asked]);
  return (
    <aside className="live-page" aria-label={tr("Vorschau")}>
      {failure && <p className="notice warning">{tr(failure)}</p>}
      {page && <PaperView preview={page} />}
    </aside>
  );
}
