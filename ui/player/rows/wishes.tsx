/** Records that listeners wish for: a button in each row, and the list of all wishes. */
import { Hand } from "lucide-react";
import { useEffect, useState } from "react";
import type { MusicRecord1500, RecordWish120 } from "../../../shared/music";
import { formatCount } from "../../shell/base/format-count";
import { requestMusic1500 } from "../request";
import { useLabels, useMusicPage, usePageState } from "../screens/context";
import { MusicDialog1500 } from "../screens/music-dialog";
import { Pager } from "../screens/pager";

const PAGE_SIZE = 40;

export function WishButton({ record }: { record: MusicRecord1500 }) {
  const page = useMusicPage();
  const { text, window: windowText } = useLabels();
  const count = usePageState((state) => state.wishCounts.get(record.id));
  return (
    <button
      type="button"
      className="icon wish"
      data-field-id1988="3937"
      data-counted={count !== undefined || undefined}
      data-help1602={windowText("wish")}
      aria-label={`${windowText("wish")} · ${record.title || text("untitled")}`}
      aria-description={count === undefined ? undefined : `${windowText("wishes")} ${count}`}
      onClick={() => void page.wishMusicRecord120(record)}
    >
      <Hand aria-hidden />
      {count !== undefined && <span className="stage" data-count={count} />}
    </button>
  );
}

export function WishSummary() {
  const page = useMusicPage();
  const { window: windowText } = useLabels();
  const isReady = usePageState((state) => state.status?.ready === true);
  const status = usePageState((state) => state.wishStatus);
  const hasFailed = usePageState((state) => state.wishFailed);
  return (
    <>
      <button
        type="button"
        className="icon"
        data-field-id1988="3938"
        aria-label={windowText("wishes")}
        data-help1602={windowText("wishes")}
        disabled={!isReady}
        onClick={() => page.openDialog({ wishes: true })}
      >
        <Hand aria-hidden />
      </button>
      <span
        className={hasFailed ? "wish-status fault" : "wish-status quiet"}
        role={hasFailed ? "alert" : "status"}
      >
        {status}
      </span>
    </>
  );
}

export function WishesDialog() {
  const page = useMusicPage();
  const { text, window: windowText } = useLabels();
  const counted = usePageState((state) => state.countedWishes);
  const [shown, setShown] = useState(0);
  const [wishes, setWishes] = useState<{ entries: RecordWish120[]; total: number }>();
  const [hasFailed, setFailed] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each counted wish changes the list
  useEffect(() => {
    const controller = new AbortController();
    const { signal } = controller;
    setFailed(false);
    requestMusic1500("wishes120", { operation: "list", offset: shown * PAGE_SIZE }, signal).then(
      (answer) => !signal.aborted && "entries" in answer && setWishes(answer),
      () => !signal.aborted && setFailed(true),
    );
    return () => controller.abort();
  }, [counted, shown]);

  const { entries, total } = wishes ?? { entries: [], total: 0 };
  return (
    <MusicDialog1500 t={text} title={windowText("wishes")} onClose={() => page.closeDialog("wishes")}>
      {hasFailed ? (
        <p className="notice danger" role="alert">
          {text("requestError")}
        </p>
      ) : entries.length > 0 ? (
        <ol className="list wishes" start={shown * PAGE_SIZE + 1}>
          {entries.map(({ artist, count, id, title }, place) => (
            <li key={id} className="list-row">
              <span>
                <strong>
                  {shown * PAGE_SIZE + place + 1}. {title || text("untitled")}
                </strong>
                <span className="quiet">{artist}</span>
              </span>
              <strong className="number">{formatCount(count, page.language())}</strong>
            </li>
          ))}
        </ol>
      ) : (
        <p className="empty">{wishes ? windowText("noWishes") : text("loading")}</p>
      )}
      {total > PAGE_SIZE && (
        <div className="row pager">
          <Pager page={shown} pages={Math.ceil(total / PAGE_SIZE)} onPage={setShown} t={text} />
        </div>
      )}
    </MusicDialog1500>
  );
}
