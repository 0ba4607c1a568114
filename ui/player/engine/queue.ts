/** The play queue. What sounds, and what is prepared, stays wherever a change allows it. */
import type { Player } from "./player";

export const queueLimit1500 = 200_000;

export interface QueueOperations {
  setQueue(ids: readonly string[], index?: number, album?: boolean): void;
  setAlbumQueue(ids: readonly string[], index?: number): void;
  addToQueue(ids: readonly string[]): void;
  /** Right after the current title. */
  addNext1970(id: string): void;
  removeFromQueue(index: number): void;
  moveFuture110(from: number, to: number): void;
  /** Keeps the current title alone. */
  clearQueue(): void;
  /** A title that the user just disliked: it leaves the queue, and is left when it sounds. */
  excludeRecord1900(id: string): void;
  pruneCompletedExclusion1970(): void;
  /** Drops the title that is prepared, so that its file is chosen anew. */
  invalidatePreparedSources(): void;
}

const usable = (ids: readonly unknown[]) =>
  ids.filter((id): id is string => typeof id === "string" && id !== "");

export function createQueue(player: Player): QueueOperations {
  /** The first place that may change without touching what sounds. */
  const firstFree = () => Math.max(0, player.state.index + (player.state.crossfading ? 2 : 1));

  function setQueue(ids: readonly string[], index = 0, album = false): void {
    if (player.disposed) return;
    player.pendingExclusion1970 = null;
    player.pendingExclusionFade1970 = false;
    player.epoch += 1;
    player.desiredPlaying = false;
    player.transition.reset();
    for (const slot of player.slots) player.clearSlot(slot);
    player.failedLocations.clear();
    player.finishedRecordId = null;
    const queue = usable(ids).slice(0, queueLimit1500);
    const wanted = Number.isFinite(index) ? Math.trunc(index) : 0;
    const current = queue.length === 0 ? -1 : Math.max(0, Math.min(queue.length - 1, wanted));
    player.publish({
      crossfading: false,
      queue,
      index: current,
      albumMode: album,
      recordId: queue[current] ?? null,
      playing: false,
      loading: false,
      currentTime: 0,
      duration: 0,
      error: undefined,
      errorCode: undefined,
      source: undefined,
      usingFallback: false,
    });
  }

  function invalidatePreparedSources(): void {
    player.transition.preloadBlockedIndex = -1;
    if (player.disposed || player.transition.fade) return;
    if (player.transition.manualPosition110 !== null) {
      player.stopTransition();
      return;
    }
    player.clearSlot(player.standby());
    player.transition.preloadTask = null;
  }

  return {
    setQueue,
    setAlbumQueue: (ids, index = 0) => setQueue(ids, index, true),
    invalidatePreparedSources,

    addToQueue(ids) {
      const added = usable(ids);
      const { queue } = player.state;
      if (player.disposed || added.length === 0) return;
      if (queue.length === 0) {
        setQueue(added);
        return;
      }
      player.publish({ queue: [...queue, ...added].slice(0, queueLimit1500) });
      player.pendingExclusionFade1970 = false;
      player.prepareSuccessor1605();
    },

    addNext1970(id) {
      const { crossfading, index, queue, recordId } = player.state;
      if (player.disposed || usable([id]).length === 0) return;
      if (queue.length === 0) {
        setQueue([id]);
        return;
      }
      const place = firstFree();
      const isFadingIn = crossfading && queue[index + 1] === id;
      if (id === recordId || isFadingIn || queue.length >= queueLimit1500) return;
      const changed = [...queue];
      const later = changed.indexOf(id, place);
      if (later >= 0) changed.splice(later, 1);
      changed.splice(place, 0, id);
      player.publish({ queue: changed });
      player.transition.preloadBlockedIndex = -1;
      if (!crossfading) invalidatePreparedSources();
      player.pendingExclusionFade1970 = false;
      player.prepareSuccessor1605();
    },

    removeFromQueue(removed) {
      const { albumMode, index, queue, recordId } = player.state;
      if (player.disposed || !Number.isInteger(removed) || removed < 0 || removed >= queue.length) return;
      const left = queue.toSpliced(removed, 1);
      if (left.length === 0) setQueue([]);
      else if (removed === index) {
        const wantsSound = player.desiredPlaying;
        const next = Math.min(removed, left.length - 1);
        setQueue(left, next, albumMode);
        if (wantsSound) void player.playIndex(next);
      } else if (removed > index + 1) player.publish({ queue: left });
      else {
        player.stopTransition();
        const current = removed < index ? index - 1 : index;
        player.active.index = current;
        player.publish({ queue: left, index: current, recordId });
        player.prepareSuccessor1605();
      }
    },

    moveFuture110(from, to) {
      const { index, queue } = player.state;
      const first = firstFree();
      const isFree = (place: number) => Number.isInteger(place) && place >= first && place < queue.length;
      if (player.disposed || from === to || !isFree(from) || !isFree(to)) return;
      const moved = [...queue];
      moved.splice(to, 0, ...moved.splice(from, 1));
      if (moved[index + 1] !== queue[index + 1]) invalidatePreparedSources();
      player.publish({ queue: moved });
      player.prepareSuccessor1605();
    },

    clearQueue() {
      const { index, recordId } = player.state;
      if (player.disposed) return;
      if (recordId === null || index < 0) {
        setQueue([]);
        return;
      }
      player.stopTransition();
      player.active.index = 0;
      player.publish({ queue: [recordId], index: 0 });
    },

    excludeRecord1900(id) {
      const { index, playing, queue, recordId } = player.state;
      if (player.disposed || !id || !queue.includes(id)) return;
      const left = queue.filter((other, place) => place <= index || other !== id);
      player.publish({ queue: left });
      if (!player.holdsSuccessor(player.standby())) player.stopTransition();
      if (id !== recordId) {
        player.prepareSuccessor1605();
        return;
      }
      player.pendingExclusion1970 = id;
      const hasNext = index + 1 < left.length;
      // The last title sounds to its end; one that still loads is left by the next tick.
      player.pendingExclusionFade1970 = !hasNext || (player.desiredPlaying && playing);
      if (!hasNext) return;
      if (!player.desiredPlaying) {
        void player
          .start(index + 1, { plays: false, fresh: true })
          .then(() => player.pruneCompletedExclusion1970());
      } else if (playing) void player.fadeNext();
    },

    pruneCompletedExclusion1970() {
      const excluded = player.pendingExclusion1970;
      const { index, loading, queue, recordId } = player.state;
      if (excluded === null || excluded === recordId) return;
      if (player.transition.fade || player.active.inFlight || loading) return;
      const others = (until: number) => queue.slice(0, until).filter((id) => id !== excluded).length;
      const standby = player.standby();
      if (standby.recordId !== null) standby.index = others(standby.index);
      const current = others(index);
      player.pendingExclusion1970 = null;
      player.pendingExclusionFade1970 = false;
      player.active.index = current;
      player.publish({ queue: queue.filter((id) => id !== excluded), index: current });
    },
  };
}
