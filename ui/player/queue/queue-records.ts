import { useEffect } from "react";
import { fetchQueueRecords1500 } from "../request";
import { useMusicPage, usePageState } from "../screens/context";

/** Looks up what the page doesn't know yet of these titles. */
export function useQueueRecords(ids: readonly string[]): void {
  const page = useMusicPage();
  usePageState((state) => state.known);
  const isReady = usePageState((state) => state.status?.ready === true);
  const unknown = isReady ? [...new Set(ids.filter((id) => !page.recordOf(id)))].join("\n") : "";
  useEffect(() => {
    if (unknown === "") return;
    const controller = new AbortController();
    fetchQueueRecords1500(unknown.split("\n"), controller.signal).then(
      ({ records }) => page.addRecords(records),
      () => undefined,
    );
    return () => controller.abort();
  }, [page, unknown]);
}
