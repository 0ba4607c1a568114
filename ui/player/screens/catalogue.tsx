/** The list of recordings with all that belongs to it. */
import { Info, ListMusic } from "lucide-react";
import { type RefObject, useEffect, useRef } from "react";
import { ReleaseManuals } from "../../shell/help/manual-links";
import { useFollowing, useLabels, useMusicPage, usePageState, usePlayerState } from "./context";
import { FilterSummary } from "./filters";
import { HighlightChoice } from "./highlight-choice";
import { QueueRows } from "./queue-rows";
import { ResultRows } from "./result-rows";
import { SelectionBar } from "./selection-bar";
import { ListOptions, Toolbar, ViewChoice } from "./toolbar";
import { WishSummary } from "./wishes";

export function Catalogue() {
  const isReady = usePageState((state) => state.status?.ready === true);
  const isPlayer = usePageState((state) => state.mode === "player");
  const isFollowing = useFollowing();
  const starts = usePageState((state) => state.listStarts);
  const results = useRef<HTMLDivElement>(null);
  const queue = useRef<HTMLDivElement>(null);
  const catalogue = useRef<HTMLElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each new list is seen from its beginning
  useEffect(() => void results.current?.scrollTo({ top: 0 }), [starts]);

  return (
    <section ref={catalogue} className="music-catalogue">
      <FollowedTitles catalogue={catalogue} />
      <Toolbar />
      <ResultBar onSequence={() => queue.current?.scrollTo({ top: 0 })} />
      <div className="list-line">
        {!isFollowing && <ListOptions />}
        {isPlayer && <WishSummary />}
        <Help />
      </div>
      {!isFollowing && <ViewChoice />}
      <div className="filter-line">
        <FilterSummary />
        {isPlayer && <HighlightChoice />}
      </div>
      {isReady && <SelectionBar />}
      {/* The results keep their place while the queue shows. */}
      <div ref={results} className="music-scroller" hidden={isFollowing || !isReady}>
        <ResultRows scroller={results} />
      </div>
      {isFollowing && isReady && (
        <div ref={queue} className="music-scroller">
          <QueueRows scroller={queue} />
        </div>
      )}
    </section>
  );
}

/**
 * The list goes along whenever another title of the queue begins, but never under the hand of somebody who searches or
 * is about to choose a row: the click would meet another title. Draws nothing, and by itself, so that a new title
 * leaves the rest of the catalogue alone.
 */
function FollowedTitles({ catalogue }: { catalogue: RefObject<HTMLElement | null> }) {
  const page = useMusicPage();
  const index = usePlayerState((state) => state.index);
  const recordId = usePlayerState((state) => state.recordId);
  const current = `${index} ${recordId}`;
  const known = useRef(current);
  useEffect(() => {
    if (known.current === current) return;
    known.current = current;
    const { loading, playing, queue } = page.player.getState();
    const isPlayer = page.state.get().mode === "player";
    const isInUse = catalogue.current?.matches(":hover, :has(:focus-visible)");
    if (isPlayer && (playing || loading) && queue.length > 1 && !isInUse) page.state.set({ following: true });
  }, [catalogue, current, page]);
  return null;
}

function ResultBar({ onSequence }: { onSequence(): void }) {
  const page = useMusicPage();
  const { help, player: playerText, text } = useLabels();
  const isPlayer = usePageState((state) => state.mode === "player");
  const isLoading = usePageState((state) => state.listLoading || !state.status?.ready);
  // A question without answer found nothing, not even none.
  const total = usePageState((state) => (state.listFailed && state.total === 0 ? undefined : state.total));
  const isFollowing = useFollowing();
  const ahead = usePlayerState(({ index, queue }) => Math.max(0, queue.length - index - 1));
  const hasQueue = usePlayerState(({ queue }) => queue.length > 0);
  return (
    <div className="row result-bar">
      {isPlayer && (
        <div className="segments">
          <button
            type="button"
            data-field-id1988={3574}
            aria-pressed={!isFollowing}
            onClick={() => page.state.set({ following: false })}
          >
            {playerText("browse")}
          </button>
          <button
            type="button"
            data-field-id1988={3575}
            data-help1602={help("sequence")}
            aria-pressed={isFollowing}
            disabled={!hasQueue}
            onClick={() => {
              page.state.set({ following: true });
              onSequence();
            }}
          >
            {playerText("sequence")} ({hasQueue ? ahead : 0})
          </button>
        </div>
      )}
      <p role="status" className="quiet" data-field-id1988={3573}>
        {isLoading ? text("loading") : total !== undefined && text("results", { count: total })}
      </p>
      {isPlayer && (
        <button
          type="button"
          data-field-id1988={3576}
          aria-label={text("actions")}
          onClick={() => page.openDialog({ actions: true })}
        >
          <ListMusic aria-hidden />
          <span>{text("actions")}</span>
        </button>
      )}
    </div>
  );
}

function Help() {
  const page = useMusicPage();
  const { text } = useLabels();
  const isPlayer = usePageState((state) => state.mode === "player");
  return (
    <details className="music-help">
      <summary data-field-id1988={3597}>
        <Info aria-hidden size={16} />
        {text("help")}
      </summary>
      <p>{text(isPlayer ? "helpText" : "indexOnly")}</p>
      <p className="quiet">MP3 · WAV · FLAC · M4A (AAC / ALAC) · AAC · OGG / Vorbis · Opus · AIFF (PCM)</p>
      <ReleaseManuals
        id={3598}
        lang={page.language()}
        labels={{ Flyer: text("music"), Funktionen: text("help"), Update: text("updateNotes") }}
      />
    </details>
  );
}
