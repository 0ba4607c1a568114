/** The shelf and the folders of the music library as one list, renewed whenever one of them changes. */
import { useCallback, useEffect, useRef, useState } from "react";
import type { MediaRecord } from "../../../records/record";
import { runWhenIdle } from "../../shell/base/idle";
import { musicBridgeAvailable1500, onMusicProgress1500 } from "../request";
import { type LoadedOverview, loadOverview } from "./load-overview";
import { groupInSteps, type MediaWork, prepareSearch } from "./works";

const noWorks: readonly MediaWork[] = [];
const nothingLoaded: LoadedOverview = { rows: [], revision: undefined, unassignedTracks: 0 };

/** The albums as files, again whenever a task of the music library has ended. */
function useOverviewRows(lang: string) {
  const [overview, setOverview] = useState(nothingLoaded);
  const [isLoading, setLoading] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  const [reloads, setReloads] = useState(0);
  const held = useRef(overview);
  const isAvailable = musicBridgeAvailable1500();

  // biome-ignore lint/correctness/useExhaustiveDependencies: both ask for the overview anew
  useEffect(() => {
    if (!isAvailable) return;
    const controller = new AbortController();
    const { signal } = controller;
    setLoading(true);
    setFailed(false);
    loadOverview(held.current, signal)
      .then((loaded) => {
        if (signal.aborted) return;
        held.current = loaded;
        setOverview(loaded);
      })
      .catch(() => !signal.aborted && setFailed(true))
      .finally(() => !signal.aborted && setLoading(false));
    return () => controller.abort();
  }, [isAvailable, lang, reloads]);

  const reload = useCallback(() => setReloads((count) => count + 1), []);
  useEffect(() => {
    if (!isAvailable) return;
    return onMusicProgress1500(({ running }) => {
      if (!running) reload();
    });
  }, [isAvailable, reload]);
  return { hasFailed, isAvailable, isLoading, overview, reload, reloads };
}

export function useOverview(collection: readonly MediaRecord[], lang: string) {
  const { isLoading, ...files } = useOverviewRows(lang);
  const { rows } = files.overview;
  const [works, setWorks] = useState<readonly MediaWork[]>();
  // Beside all else that the window does.
  useEffect(() => runWhenIdle(groupInSteps(collection, rows, lang), setWorks), [collection, lang, rows]);
  useEffect(() => works && runWhenIdle(prepareSearch(works)), [works]);
  return { ...files, works: works ?? noWorks, isLoading: isLoading || works === undefined };
}

const SEARCH_DELAY = 250;

/** What stands in the field, once nobody types any more. */
export function useSettled(input: string): string {
  const [settled, setSettled] = useState("");
  useEffect(() => {
    const timer = setTimeout(() => setSettled(input.trim()), SEARCH_DELAY);
    return () => clearTimeout(timer);
  }, [input]);
  return settled;
}
