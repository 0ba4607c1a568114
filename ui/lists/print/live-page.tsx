import { useEffect, useState } from "react";
import { errorMessage } from "../../../shared/errors";
import { PaperView } from "./paper-view";
import { buildFirstPage, type PrintOptions, type PrintPreview1200 } from "./print-document";

/** As long as somebody types, no page is made. */
const PAUSE = 150;

interface LivePageProps {
  list: PrintOptions;
  tr: (german: string) => string;
}

/** The list's first page beside the settings, as it is with them. */
export function LivePage({ list, tr }: LivePageProps) {
  const [page, setPage] = useState<PrintPreview1200>();
  const [failure, setFailure] = useState("");
  useEffect(() => {
    let ended = false;
    const timer = setTimeout(async () => {
      let made: PrintPreview1200 | undefined;
      let fault = "";
      try {
        made = await buildFirstPage(...list);
      } catch (error) {
        fault = errorMessage(error);
      }
      if (ended) return;
      if (made) setPage(made);
      setFailure(fault);
    }, PAUSE);
    return () => {
      ended = true;
      clearTimeout(timer);
    };
  }, [list]);
  return (
    <aside className="live-page" aria-label={tr("Vorschau")}>
      {failure && <p className="notice warning">{tr(failure)}</p>}
      {page && <PaperView preview={page} />}
    </aside>
  );
}
