/** A long list of cards of which only those near what is seen are drawn. */
import { type ReactNode, useEffect, useRef, useState } from "react";

const CARDS = 25;
/** Until a group was drawn once. */
const CARD_HEIGHT = 56;
const MARGIN = "1200px";

interface CardWindowProps {
  count: number;
  /** Its first cards are drawn at once, so that nothing flashes. */
  isInSight: boolean;
  /** Drawn in any case, wherever it stands; -1 for none. */
  wanted: number;
  /** Draws the cards from one place to before another. */
  renderCards(start: number, end: number): ReactNode;
}

export function CardWindow({ count, isInSight, wanted, renderCards }: CardWindowProps) {
  const starts = Array.from({ length: Math.ceil(count / CARDS) }, (_, group) => group * CARDS);
  const [observer, setObserver] = useState<GroupObserver>();
  useEffect(() => {
    const created = createGroupObserver();
    setObserver(created);
    return created.end;
  }, []);
  return starts.map((start) => (
    <CardGroup
      key={start}
      observer={observer}
      isInSight={isInSight && start === 0}
      isWanted={start <= wanted && wanted < start + CARDS}
      height={Math.min(CARDS, count - start) * CARD_HEIGHT}
    >
      {() => renderCards(start, Math.min(count, start + CARDS))}
    </CardGroup>
  ));
}

interface CardGroupProps {
  observer: GroupObserver | undefined;
  isInSight: boolean;
  isWanted: boolean;
  height: number;
  children(): ReactNode;
}

function CardGroup({ observer, isInSight, isWanted, height, children }: CardGroupProps) {
  const box = useRef<HTMLDivElement>(null);
  const [isNear, setIsNear] = useState(isInSight);
  const lastHeight = useRef(height);
  useEffect(() => {
    if (!box.current || !observer) return;
    return observer.watch(box.current, (isSeen, seenHeight) => {
      // Whoever is typing there must be able to go on.
      const isUsed = box.current?.contains(document.activeElement) ?? false;
      if (!isSeen && !isUsed) lastHeight.current = seenHeight;
      setIsNear(isSeen || isUsed);
    });
  }, [observer]);
  const isDrawn = isNear || isWanted;
  return (
    <div ref={box} style={isDrawn ? undefined : { height: lastHeight.current }}>
      {isDrawn && children()}
    </div>
  );
}

interface GroupObserver {
  watch(group: Element, tell: (isSeen: boolean, height: number) => void): () => void;
  end(): void;
}

/** One observer for all groups, because thousands of them would take long to begin. */
function createGroupObserver(): GroupObserver {
  const groups = new Map<Element, (isSeen: boolean, height: number) => void>();
  const observer = new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting, boundingClientRect } of entries) {
        groups.get(target)?.(isIntersecting, boundingClientRect.height);
      }
    },
    { rootMargin: MARGIN },
  );
  return {
    watch(group, tell) {
      groups.set(group, tell);
      observer.observe(group);
      return () => {
        groups.delete(group);
        observer.unobserve(group);
      };
    },
    end: () => observer.disconnect(),
  };
}
