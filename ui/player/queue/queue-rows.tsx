/** The queue from the current title on, in the place of the results. */
import { type RefObject, useEffect, useMemo } from "react";
import type { MusicRecord1500 } from "../../../shared/music";
import { RecordRow } from "../rows/record-row";
import { VirtualRecordList1604 } from "../rows/virtual-list";
import { useLabels, useMusicPage, usePlayerState } from "../screens/context";
import { useQueueRecords } from "./queue-records";

const MOST_ROWS = 100;

/** The ids of the rows that the list shows while it follows the queue. */
export function useFollowedIds(): readonly string[] {
  const queue = usePlayerState((state) => state.queue);
  const index = usePlayerState((state) => Math.max(0, state.index));
  return useMemo(() => queue.slice(index, index + MOST_ROWS), [index, queue]);
}

export function QueueRows({ scroller }: { scroller: RefObject<HTMLElement | null> }) {
  const page = useMusicPage();
  const { text } = useLabels();
  const index = usePlayerState((state) => Math.max(0, state.index));
  const ids = useFollowedIds();
  useQueueRecords(ids);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the title that plays comes first
  useEffect(() => void scroller.current?.scrollTo({ top: 0 }), [index, scroller]);

  const loading = (id: string) =>
    ({
      id,
      title: text("loading"),
      artist: "",
      album: "",
      format: "mp3",
      languages: [],
    }) as unknown as MusicRecord1500;
  return (
    <VirtualRecordList1604
      disabled
      first={index}
      records={ids.map((id) => page.recordOf(id) ?? loading(id))}
      scrollRef={scroller}
      renderRow={(record, place) => <RecordRow record={record} number={index + place + 1} isQueued />}
    />
  );
}
