import { ArrowDown, ArrowUp, ListPlus, ListX, Trash2 } from "lucide-react";
import { type FocusEvent, type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef } from "react";
import { formatDuration1500, queuePageSize1500 } from "../list-values";
import { FavouriteButton } from "../rows/rating-buttons";
import {
  useCurrentRecord,
  useCurrentTitle,
  useLabels,
  useMusicPage,
  usePageState,
  usePlayerState,
} from "../screens/context";
import { MusicDialog1500 } from "../screens/music-dialog";
import "./queue-panel.css";
import { withColon } from "../../../texts/with-colon";

export function QueueDialog() {
  const page = useMusicPage();
  const { text } = useLabels();
  return (
    <MusicDialog1500 t={text} title={text("queue")} onClose={() => page.closeDialog("queue")}>
      <QueuePanel />
    </MusicDialog1500>
  );
}

/** The heading stands in its first line, where no dialog's frame tells it. */
export function QueuePanel({ heading }: { heading?: ReactNode }) {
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
  const list = useRef<HTMLOListElement>(null);
  const { followEntry, ...noting } = useFollowedEntry(list, queue, first);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another queue has other titles to look up
  useEffect(() => page.showQueuePage(shown), [index, page, queue, shown]);

  return (
    <div className="queue-panel">
      <div className="queue-head">
        {heading}
        <p className="quiet">{text("futureQueueCount", { count: ahead })}</p>
        <div className="row">
          <button
            type="button"
            className="flat"
            data-field-id1988={3655}
            aria-label={text("saveQueue")}
            data-help1602={text("saveQueue")}
            disabled={queue.length === 0}
            onClick={() => {
              page.closeDialog("queue");
              page.openDialog({ playlistName: { ids: queue.slice(Math.max(0, index)), ofQueue: true } });
            }}
          >
            <ListPlus aria-hidden />
            <span>{text("saveQueue")}</span>
          </button>
          <button
            type="button"
            className="flat"
            data-field-id1988={3656}
            aria-label={text("clearQueue")}
            data-help1602={text("clearQueue")}
            disabled={ahead === 0}
            onClick={() => page.changeQueue1500(player.clearQueue)}
          >
            <ListX aria-hidden />
            <span>{text("clearQueue")}</span>
          </button>
        </div>
      </div>
      {hasTitle && (
        <div className="queue-current">
          <p>
            <span className="quiet">{withColon(text("currentTrack"))} </span>
            <strong>{title}</strong>
            <small className="quiet">{text("queueKeepsCurrent")}</small>
          </p>
          <FavouriteButton record={current} />
        </div>
      )}
      {ahead === 0 ? (
        <p className="empty">{text("queueEmpty")}</p>
      ) : (
        <ol ref={list} className="queue-list" {...noting}>
          {queue.slice(first, first + queuePageSize1500).map((id, place) => (
            <QueueEntry
              // biome-ignore lint/suspicious/noArrayIndexKey: the queue may hold a recording twice
              key={`${id}-${first + place}`}
              id={id}
              place={first + place}
              number={first + place - index}
              followEntry={followEntry}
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

/** The two ways in which an entry can be moved. */
const MOVE = ':is([data-field-id1988="3928"], [data-field-id1988="3929"]):enabled';

/**
 * Has the keyboard go along with an entry that moves, and to the next one where one is taken out or has its turn to play.
 */
function useFollowedEntry(list: RefObject<HTMLOListElement | null>, queue: readonly string[], first: number) {
  const followed = useRef<{ place: number; field: string | undefined }>(undefined);
  const held = useRef<typeof followed.current>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another queue is drawn anew
  useLayoutEffect(() => {
    const { field, place } = followed.current ?? held.current ?? {};
    // Somebody who reads further down stays there when an entry has its turn.
    const preventScroll = !followed.current;
    const isWanted = followed.current || !list.current?.contains(list.current.ownerDocument.activeElement);
    followed.current = undefined;
    if (!list.current) held.current = undefined;
    if (place === undefined || !isWanted || !list.current) return;
    const { children } = list.current;
    const entry = children[Math.min(Math.max(0, place - first), children.length - 1)];
    const wanted = entry?.querySelector<HTMLButtonElement>(`[data-field-id1988="${field}"]`);
    // At either end one can only go back.
    const control = wanted?.disabled ? wanted.parentElement?.querySelector<HTMLElement>(MOVE) : wanted;
    control?.focus({ preventScroll });
  }, [queue, first]);
  return {
    followEntry(place: number, field: string) {
      followed.current = { place, field };
    },
    onFocus({ currentTarget, target }: FocusEvent<HTMLElement>) {
      const place = first + [...currentTarget.children].findIndex((entry) => entry.contains(target));
      held.current = { place, field: target.dataset.fieldId1988 };
    },
    // An entry that leaves by itself takes the keyboard along without a word.
    onBlur() {
      held.current = undefined;
    },
  };
}

interface QueueEntryProps {
  id: string;
  /** Its index in the queue. */
  place: number;
  /** Counted from the title that plays. */
  number: number;
  /** Keeps the focus on a control, by its number, of the entry that will stand at this place. */
  followEntry(place: number, field: string): void;
}

function QueueEntry({ followEntry, id, number, place }: QueueEntryProps) {
  const page = useMusicPage();
  const { player } = page;
  const { text } = useLabels();
  const isSeparate = usePageState((state) => state.separate);
  const record = usePageState(() => page.recordOf(id));
  const title = record ? record.title || text("untitled") : text("loading");
  return (
    <li>
      <button
        type="button"
        className="bare"
        data-field-id1988={3657}
        data-field-key1988={`${id}-${place}`}
        onClick={() => void player.playIndex(place)}
      >
        <span className="number quiet">{number}</span>
        <span className="title">{title}</span>
        <span className="artist quiet">{record?.artist}</span>
        <span className="number quiet">
          {record?.durationSec ? formatDuration1500(record.durationSec) : ""}
        </span>
      </button>
      <div className="queue-actions">
        <FavouriteButton record={record} />
        {isSeparate && <MoveButtons place={place} title={title} followEntry={followEntry} />}
        <button
          type="button"
          className="icon"
          data-field-id1988={3658}
          aria-label={`${text("removeQueue")} · ${title}`}
          onClick={() => {
            followEntry(place, "3658");
            page.changeQueue1500(() => player.removeFromQueue(place));
          }}
        >
          <Trash2 aria-hidden size={16} />
        </button>
      </div>
    </li>
  );
}

interface MoveButtonsProps extends Pick<QueueEntryProps, "followEntry" | "place"> {
  title: string;
}

/** The order of what follows can be changed; the titles of a running crossfade stay where they are. */
function MoveButtons({ followEntry, place, title }: MoveButtonsProps) {
  const page = useMusicPage();
  const { player } = page;
  const { window: windowText } = useLabels();
  const isFirst = usePlayerState(({ crossfading, index }) => place <= index + (crossfading ? 2 : 1));
  const isFadingIn = usePlayerState(({ crossfading, index }) => crossfading === true && place === index + 1);
  const isLast = usePlayerState(({ queue }) => place === queue.length - 1);
  const move = (to: number, field: string) => {
    followEntry(to, field);
    page.changeQueue1500(() => player.moveFuture110(place, to));
  };
  return (
    <>
      <button
        type="button"
        className="icon"
        data-field-id1988="3928"
        aria-label={`${windowText("moveUp")} · ${title}`}
        disabled={isFirst}
        onClick={() => move(place - 1, "3928")}
      >
        <ArrowUp aria-hidden size={16} />
      </button>
      <button
        type="button"
        className="icon"
        data-field-id1988="3929"
        aria-label={`${windowText("moveDown")} · ${title}`}
        disabled={isLast || isFadingIn}
        onClick={() => move(place + 1, "3929")}
      >
        <ArrowDown aria-hidden size={16} />
      </button>
    </>
  );
}
