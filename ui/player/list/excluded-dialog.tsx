/** The titles that searches and queues skip, each with the way back. */
import { useEffect, useRef, useState } from "react";
import type { MusicRecord1500 } from "../../../shared/music";
import { queryMusic1500 } from "../request";
import { useLabels, useMusicPage } from "../screens/context";
import { MusicDialog1500 } from "../screens/music-dialog";
import { Pager } from "../screens/pager";

const PAGE_SIZE = 8;

export function ExcludedTitlesDialog() {
  const page = useMusicPage();
  const { file, text } = useLabels();
  return (
    <MusicDialog1500 t={text} title={file("excluded")} onClose={() => page.closeDialog("excluded")}>
      <ExcludedTracks3100 onRestore={page.restoreExcludedRecord1900} />
    </MusicDialog1500>
  );
}

function ExcludedTracks3100({ onRestore }: { onRestore(id: string): Promise<void> }) {
  const { file, text } = useLabels();
  const [shown, setShown] = useState(0);
  const [reloads, setReloads] = useState(0);
  const [records, setRecords] = useState<readonly MusicRecord1500[]>([]);
  const [total, setTotal] = useState(0);
  const [isLoading, setLoading] = useState(true);
  const [hasFailed, setFailed] = useState(false);
  const [restoring, setRestoring] = useState("");
  const list = useRef<HTMLUListElement>(null);
  const restoredPlace = useRef(-1);
  // The next title moves up to the place of the one that left, and has the keyboard then.
  useEffect(() => {
    if (restoring || restoredPlace.current < 0) return;
    const buttons = list.current?.querySelectorAll("button") ?? [];
    const next = buttons[Math.min(restoredPlace.current, buttons.length - 1)];
    restoredPlace.current = -1;
    if (next?.ownerDocument.activeElement === next?.ownerDocument.body) next?.focus();
  }, [restoring]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `reloads` asks for the same page again
  useEffect(() => {
    const controller = new AbortController();
    const { signal } = controller;
    setLoading(true);
    queryMusic1500({ dislikedOnly1900: true, limit: PAGE_SIZE, offset: shown * PAGE_SIZE }, signal).then(
      (answer) => {
        if (signal.aborted) return;
        const last = Math.max(0, Math.ceil(answer.total / PAGE_SIZE) - 1);
        if (shown > last) return setShown(last);
        setRecords(answer.records);
        setTotal(answer.total);
        setFailed(false);
        setLoading(false);
      },
      () => {
        if (signal.aborted) return;
        setFailed(true);
        setLoading(false);
      },
    );
    return () => controller.abort();
  }, [reloads, shown]);

  async function restore(id: string): Promise<void> {
    setRestoring(id);
    setFailed(false);
    try {
      await onRestore(id);
      restoredPlace.current = records.findIndex((record) => record.id === id);
      setRecords((known) => known.filter((record) => record.id !== id));
      setReloads((count) => count + 1);
    } catch {
      setFailed(true);
    }
    setRestoring("");
  }

  return (
    <>
      {hasFailed && (
        <div className="notice danger" role="alert">
          <span>{text("requestError")}</span>
          <button type="button" data-field-id1988="3920" onClick={() => setReloads((count) => count + 1)}>
            {file("retry")}
          </button>
        </div>
      )}
      {records.length > 0 ? (
        <ul ref={list} className="list">
          {records.map(({ artist, id, title }) => (
            <li key={id} className="list-row">
              <span>
                <strong>{title || text("untitled")}</strong>
                <span className="quiet">{artist || text("unknown")}</span>
              </span>
              <button
                type="button"
                data-field-id1988="3921"
                data-field-key1988={id}
                aria-label={`${file("restore")} · ${title || text("untitled")}`}
                disabled={restoring !== ""}
                onClick={() => void restore(id)}
              >
                {file("restore")}
              </button>
            </li>
          ))}
        </ul>
      ) : (
        !hasFailed && (
          <p className="empty" role="status">
            {isLoading ? text("loading") : file("noneExcluded")}
          </p>
        )
      )}
      {total > PAGE_SIZE && (
        <div className="row pager">
          <Pager
            page={shown}
            pages={Math.ceil(total / PAGE_SIZE)}
            onPage={setShown}
            t={text}
            disabled={isLoading || restoring !== ""}
          />
        </div>
      )}
    </>
  );
}
