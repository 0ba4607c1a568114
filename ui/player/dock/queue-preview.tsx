/** The next titles, and the way to a window that shows all of them. */
import { AppWindow } from "lucide-react";
import type { PlayerWorkspace110 } from "../../../extras/windows/workspace";
import { useStore } from "../../shell/base/store";
import { formatDuration1500 } from "../list-values";
import { useQueueRecords } from "../queue/queue-records";
import { useLabels, useMusicPage, usePageState, usePlayerState } from "../screens/context";

const SHOWN = 3;

export function QueuePreview() {
  const { workspace } = useMusicPage();
  const { text, window: windowText } = useLabels();
  const next = usePlayerState(({ index, queue }) => queue.slice(index + 1, index + 1 + SHOWN).join("\n"));
  const ids = next === "" ? [] : next.split("\n");
  useQueueRecords(ids);
  return (
    <section className="queue-preview" aria-label={windowText("queue")}>
      <header>
        <h2>{windowText("queue")}</h2>
        {workspace && <QueueWindowButton workspace={workspace} />}
      </header>
      {ids.length === 0 ? (
        <p className="quiet">{text("futureQueueCount", { count: 0 })}</p>
      ) : (
        <ol>
          {ids.map((id, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the queue may hold a recording twice
            <NextTitle key={`${id}-${place}`} id={id} />
          ))}
        </ol>
      )}
    </section>
  );
}

function NextTitle({ id }: { id: string }) {
  const page = useMusicPage();
  const { text } = useLabels();
  const record = usePageState(() => page.recordOf(id));
  return (
    <li>
      <span>{record ? record.title || text("untitled") : text("loading")}</span>
      <span className="quiet">{record?.artist || "—"}</span>
      <span className="quiet number">
        {record?.durationSec ? formatDuration1500(record.durationSec) : ""}
      </span>
    </li>
  );
}

export function QueueWindowButton({ workspace }: { workspace: PlayerWorkspace110 }) {
  const { window: windowText } = useLabels();
  const isAllowed = useStore(workspace.state, ({ allowed }) => allowed.includes("queue"));
  return (
    <button
      type="button"
      className="icon"
      data-field-id1988="3930"
      aria-label={windowText("openQueue")}
      data-help1602={windowText("openQueue")}
      disabled={!isAllowed}
      onClick={() => workspace.open("queue")}
    >
      <AppWindow aria-hidden />
    </button>
  );
}
