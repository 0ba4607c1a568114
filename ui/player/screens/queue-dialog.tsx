import { ArrowDown, ArrowUp, Trash2 } from "lucide-react";
import { useEffect } from "react";
import { formatDuration1500, queuePageSize1500 } from "../list-values";
import {
  useCurrentRecord,
  useCurrentTitle,
  useLabels,
  useMusicPage,
  usePageState,
  usePlayerState,
} from "./context";
import { MusicDialog1500 } from "./music-dialog";
import { FavouriteButton } from "./rating-buttons";

export function QueueDialog() {
  const page = useMusicPage();
  const { text } = useLabels();
  return (
    <MusicDialog1500 t={text} title={text("queue")} onClose={() => page.closeDialog("queue")}>
      <QueuePanel />
    </MusicDialog1500>
  );
}

export function QueuePanel() {
  const page = useMusicPage();
  const { player } = page;
  const { text } = useLabels();
  const current = useCurrentRecord();
  const title = useCurrentTitle();
  const hasTitle = usePlayerState((state) => state.recordId !== null);
  const queue = usePlayerState((state) => state.queue);
  const index = usePlayerState((state) => state.index);
  const wanted = usePageState((state) => state.queuePage);
  const ahead = Math.max(0, queue.length - index - 1);
  const pages = Math.max(1, Math.ceil(ahead / queuePageSize1500));
  const shown = wanted < pages ? wanted : 0;
  const first = index + 1 + shown * queuePageSize1500;

  // biome-ignore lint/correctness/useExhaustiveDependencies: another queue has other titles to look up
  useEffect(() => page.showQueuePage(shown), [index, page, queue, shown]);

  return (
    <div className="stack queue-panel">
      <p className="quiet">{text("futureQueueCount", { count: ahead })}</p>
      {hasTitle && (
        <div className="row spread">
          <p>
            {text("currentTrack")}: <strong>{title}</strong>
            <br />
            <small className="quiet">{text("queueKeepsCurrent")}</small>
          </p>
          <FavouriteButton record={current} />
        </div>
      )}
      <div className="row">
        <button
          type="button"
          data-field-id1988={3655}
          disabled={queue.length === 0}
          onClick={() => {
            page.closeDialog("queue");
            page.openDialog({ playlistName: { ids: queue.slice(Math.max(0, index)), ofQueue: true } });
          }}
        >
          {text("saveQueue")}
        </button>
        <button
          type="button"
          className="danger"
          data-field-id1988={3656}
          disabled={ahead === 0}
          onClick={() => page.changeQueue1500(player.clearQueue)}
        >
          {text("clearQueue")}
        </button>
      </div>
      {ahead === 0 ? (
        <p className="empty">{text("queueEmpty")}</p>
      ) : (
        <ol className="list queue-list">
          {queue.slice(first, first + queuePageSize1500).map((id, place) => (
            <QueueEntry
              // biome-ignore lint/suspicious/noArrayIndexKey: the queue may hold a recording twice
              key={`${id}-${first + place}`}
              id={id}
              place={first + place}
              number={first + place - index}
            />
          ))}
        </ol>
      )}
      {pages > 1 && (
        <nav className="row pager">
          <button
            type="button"
            data-field-id1988={3659}
            disabled={shown === 0}
            onClick={() => page.showQueuePage(shown - 1)}
          >
            {text("previousPage")}
          </button>
          <span>{text("page", { page: shown + 1, pages })}</span>
          <button
            type="button"
            data-field-id1988={3660}
            disabled={shown + 1 >= pages}
            onClick={() => page.showQueuePage(shown + 1)}
          >
            {text("nextPage")}
          </button>
        </nav>
      )}
    </div>
  );
}

interface QueueEntryProps {
  id: string;
  /** Its index in the queue. */
  place: number;
  /** Counted from the title that plays. */
  number: number;
}

function QueueEntry({ id, number, place }: QueueEntryProps) {
  const page = useMusicPage();
  const { player } = page;
  const { text } = useLabels();
  const isSeparate = usePageState((state) => state.separate);
  const record = usePageState(() => page.recordOf(id));
  const title = record ? record.title || text("untitled") : text("loading");
  return (
    <li className="list-row">
      <button
        type="button"
        className="bare"
        data-field-id1988={3657}
        data-field-key1988={`${id}-${place}`}
        onClick={() => void player.playIndex(place)}
      >
        <span className="number quiet">{number}</span>
        <span className="strong">{title}</span>
        <span className="quiet">
          {record?.artist}
          {record?.durationSec ? ` · ${formatDuration1500(record.durationSec)}` : ""}
        </span>
      </button>
      <FavouriteButton record={record} />
      {isSeparate && <MoveButtons place={place} title={title} />}
      <button
        type="button"
        className="icon"
        data-field-id1988={3658}
        aria-label={`${text("removeQueue")} · ${title}`}
        onClick={() => page.changeQueue1500(() => player.removeFromQueue(place))}
      >
        <Trash2 aria-hidden size={16} />
      </button>
    </li>
  );
}

/** The order of what follows can be changed; the titles of a running crossfade stay where they are. */
function MoveButtons({ place, title }: { place: number; title: string }) {
  const page = useMusicPage();
  const { player } = page;
  const { window: windowText } = useLabels();
  const isFirst = usePlayerState(({ crossfading, index }) => place <= index + (crossfading ? 2 : 1));
  const isFadingIn = usePlayerState(({ crossfading, index }) => crossfading === true && place === index + 1);
  const isLast = usePlayerState(({ queue }) => place === queue.length - 1);
  return (
    <>
      <button
        type="button"
        className="icon"
        data-field-id1988="3928"
        aria-label={`${windowText("moveUp")} · ${title}`}
        disabled={isFirst}
        onClick={() => page.changeQueue1500(() => player.moveFuture110(place, place - 1))}
      >
        <ArrowUp aria-hidden size={16} />
      </button>
      <button
        type="button"
        className="icon"
        data-field-id1988="3929"
        aria-label={`${windowText("moveDown")} · ${title}`}
        disabled={isLast || isFadingIn}
        onClick={() => page.changeQueue1500(() => player.moveFuture110(place, place + 1))}
      >
        <ArrowDown aria-hidden size={16} />
      </button>
    </>
  );
}
