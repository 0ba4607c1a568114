/** The list of recordings with all that belongs to it. */
import { Info, Settings2 } from "lucide-react";
import { type ComponentProps, type CSSProperties, type RefObject, useEffect, useRef } from "react";
import { CardButton } from "../../shell/base/card";
import { formatCount } from "../../shell/base/format-count";
import { ReleaseManuals } from "../../shell/help/manual-links";
import { QueueRows } from "../queue/queue-rows";
import { WishSummary } from "../rows/wishes";
import { useFollowing, useLabels, useMusicPage, usePageState, usePlayerState } from "../screens/context";
import { MusicHeading } from "../screens/music-heading";
import { ListCounts } from "./collection-counts";
import { FilterSummary } from "./filters";
import { HighlightChoice } from "./highlight-choice";
import { ResultRows } from "./result-rows";
import { SelectionBar } from "./selection-bar";
import { ListOptions, ResultCount, Toolbar, ViewChoice } from "./toolbar";

export function Catalogue() {
  const isReady = usePageState(
    ({ isLastList, status }) => status?.ready === true || (isLastList && !status?.initializationError),
  );
  const isPlayer = usePageState((state) => state.mode === "player");
  const hasWindow = usePageState((state) => state.libraryWindow);
  const isFollowing = useFollowing();
  const hasSelection = usePageState((state) => state.selection.size > 0);
  const queue = useRef<HTMLDivElement>(null);
  const catalogue = useRef<HTMLElement>(null);

  return (
    <section ref={catalogue} className="music-catalogue" data-choosing={hasSelection || undefined}>
      <FollowedTitles catalogue={catalogue} />
      {isPlayer && (
        <div className="list-title">
          {!hasWindow && <MusicHeading />}
          <ResultCount />
          <ListChoice onSequence={() => queue.current?.scrollTo({ top: 0 })} />
        </div>
      )}
      <Toolbar />
      {!isFollowing && <ViewChoice />}
      <FilterSummary />
      <div className="list-head">
        {isReady && <SelectionBar />}
        {/* What is chosen takes the place of what can be asked of the list. */}
        <ListTools hidden={hasSelection} />
      </div>
      {/* The results keep their place while the queue shows. */}
      <Results hidden={isFollowing || !isReady} />
      {isFollowing && isReady && (
        <Scroller box={queue}>
          <QueueRows scroller={queue} />
        </Scroller>
      )}
    </section>
  );
}

function Results({ hidden }: { hidden: boolean }) {
  const hasAlbums = usePageState((state) => state.view === "albums");
  const starts = usePageState((state) => state.listStarts);
  const scroller = useRef<HTMLDivElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each new list is seen from its beginning
  useEffect(() => void scroller.current?.scrollTo({ top: 0 }), [starts]);

  return (
    <Scroller box={scroller} data-albums={hasAlbums || undefined} hidden={hidden}>
      <ResultRows scroller={scroller} />
    </Scroller>
  );
}

interface ScrollerProps extends ComponentProps<"div"> {
  box: RefObject<HTMLDivElement | null>;
}

/** Leaves room for the largest number that a row may carry. Only the rows know how much: all else stays as it is drawn. */
function Scroller({ box, ...rest }: ScrollerProps) {
  const queued = usePlayerState(({ queue }) => queue.length);
  const digits = usePageState(({ total }) => String(Math.max(total, queued)).length);
  return (
    <div ref={box} className="music-scroller" style={{ "--digits": digits } as CSSProperties} {...rest} />
  );
}

function ListTools({ hidden }: { hidden: boolean }) {
  const isPlayer = usePageState((state) => state.mode === "player");
  const hasWindow = usePageState((state) => state.libraryWindow);
  const isFollowing = useFollowing();
  return (
    <div className="list-tools" hidden={hidden}>
      {!isFollowing && <ListOptions />}
      {isPlayer && <WishSummary />}
      {isPlayer && <HighlightChoice />}
      {hasWindow && <ViewButton />}
      <Help />
    </div>
  );
}

/** Opens what only the list's own window has room for. */
function ViewButton() {
  const page = useMusicPage();
  const { window: windowText } = useLabels();
  return (
    <button
      type="button"
      className="flat view-button"
      data-field-id1988="3918"
      aria-label={windowText("viewCollection")}
      onClick={() => page.openDialog({ view: true })}
    >
      <Settings2 aria-hidden />
      <span>{windowText("viewCollection")}</span>
    </button>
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

/** Whether the list shows the results or the queue. */
function ListChoice({ onSequence }: { onSequence(): void }) {
  const page = useMusicPage();
  const { help, player: playerText } = useLabels();
  const isFollowing = useFollowing();
  const ahead = usePlayerState(({ index, queue }) => Math.max(0, queue.length - index - 1));
  const hasQueue = usePlayerState(({ queue }) => queue.length > 0);
  const sequence = `${playerText("sequence")} (${formatCount(hasQueue ? ahead : 0, page.language())})`;
  return (
    <div className="segments">
      <button
        type="button"
        data-field-id1988={3574}
        data-label={playerText("browse")}
        aria-pressed={!isFollowing}
        onClick={() => page.state.set({ following: false })}
      >
        {playerText("browse")}
      </button>
      <button
        type="button"
        data-field-id1988={3575}
        data-label={sequence}
        data-help1602={help("sequence")}
        aria-pressed={isFollowing}
        disabled={!hasQueue}
        onClick={() => {
          page.state.set({ following: true });
          onSequence();
        }}
      >
        {sequence}
      </button>
    </div>
  );
}

function Help() {
  const page = useMusicPage();
  const { text } = useLabels();
  const isPlayer = usePageState((state) => state.mode === "player");
  return (
    <CardButton
      id="music-help"
      field={3597}
      className="icon"
      name={text("help")}
      label={<Info aria-hidden />}
    >
      <ListCounts />
      <p>{text(isPlayer ? "helpText" : "indexOnly")}</p>
      <p className="quiet">MP3 · WAV · FLAC · M4A (AAC / ALAC) · AAC · OGG / Vorbis · Opus · AIFF (PCM)</p>
      <ReleaseManuals
        id={3598}
        lang={page.language()}
        labels={{ Flyer: text("music"), Funktionen: text("help"), Update: text("updateNotes") }}
      />
    </CardButton>
  );
}
