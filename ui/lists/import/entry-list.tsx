/** The entries of a file, and the way from each open one to the next. */
import {
  type ReactNode,
  type RefObject,
  useCallback,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { type ImportPlan, type ImportStatus, planImport } from "../../../documents/import/decide/plan";
import { registerCollection } from "../../../documents/import/decide/register";
import { formatCount } from "../../shell/base/format-count";
import { useRoot } from "../../shell/root/context";
import type { ImportPreviewState } from "../../shell/root/imports";
import { CardWindow } from "./card-window";
import { CompletionRule } from "./comparison";
import { type EntryGroup, groupEntries, nextOpenEntry } from "./entry-groups";
import { ImportCard, type LeaveEntry, type Stop, statusNames } from "./import-card";
import { createLine } from "./line";
import { nextPlace, type Place } from "./next-place";

interface EntryListProps {
  preview: ImportPreviewState;
  plan: ImportPlan;
  busy: boolean;
  /** Nothing has to be done before the entries. */
  mayBegin: boolean;
  /** Where the way leads when everything is decided. */
  end: RefObject<HTMLButtonElement | null>;
}

export function EntryList({ preview, plan, busy, mayBegin, end }: EntryListProps) {
  const { imports } = useRoot();
  const { source } = preview;
  const before = preview.context.items;
  const { places } = registerCollection(before);
  const groups = useMemo(() => groupEntries(planImport(before, source)), [before, source]);
  const [stop, setStop] = useState<Stop>();
  const room = useRef<HTMLDivElement>(null);
  const [line] = useState(() => createLine(room));

  const hasBegun = useRef(false);
  useLayoutEffect(() => {
    if (!mayBegin || hasBegun.current) return;
    hasBegun.current = true;
    const first = nextOpenEntry(plan, groups);
    if (first !== undefined) setStop({ place: first });
  }, [mayBegin, plan, groups]);
  useLayoutEffect(() => {
    if (stop && stop.place === undefined) end.current?.focus();
  }, [stop, end]);

  const lastPlace = useRef<Place>(undefined);
  /** The first medium that may do without a place was asked for one. */
  const hasAsked = useRef(false);
  const leaveEntry = useCallback<LeaveEntry>(
    (place, choice, isPointing) => {
      // The decision may be a moment old, and isn't drawn yet.
      const decisions = imports.state.get().preview?.decisions;
      const now = planImport(before, source, decisions);
      const row = now.rows[place];
      const isDone = row?.resolved ?? false;
      line.hold(choice, isPointing);
      const typed = row?.decision?.album;
      const added = row?.decision?.action === "add" ? { ...row.candidate.album, ...typed } : {};
      const lacksPlace = added.kind && !(added.shelf && added.position);
      // Books and video cassettes may do without a place: it stays empty where somebody has emptied it.
      const isLeftOut = isDone && typed?.position !== undefined;
      const proposed = lacksPlace && !isLeftOut ? nextPlace(now.items, added, lastPlace.current) : undefined;
      const isFirst = isDone && lacksPlace && !hasAsked.current;
      if (isDone && !proposed && !isFirst) {
        if (added.position) lastPlace.current = added;
        setStop({ place: nextOpenEntry(now, groups, place) });
        return true;
      }
      if (isFirst) hasAsked.current = true;
      if (row && proposed) imports.decide(row, { album: proposed });
      const asked = proposed && !added.position ? "position" : "shelf";
      setStop({ place, ...((proposed || isFirst) && { proposed: asked }) });
      return false;
    },
    [imports, before, source, groups, line],
  );

  function renderCard(place: number, group: EntryGroup): ReactNode {
    const row = plan.rows[place];
    if (!row) return null;
    const target = places.get(row.decision?.targetId || row.targetId || "") ?? -1;
    return (
      <ImportCard
        key={row.candidate.key}
        row={row}
        place={place}
        before={before}
        existing={before[target]}
        planned={plan.items[target]}
        busy={busy}
        group={group}
        stop={stop?.place === place ? stop : undefined}
        onArrive={line.bring}
        onDecide={imports.decide}
        onLeave={leaveEntry}
      />
    );
  }

  return (
    <>
      {groups.map((group, index) => {
        const { status, hasConflicts, places: entries } = group;
        const wanted = stop?.place === undefined ? -1 : entries.indexOf(stop.place);
        return (
          <GroupFold
            key={status ?? ""}
            status={status}
            count={entries.length}
            stop={wanted < 0 ? undefined : stop}
          >
            {hasConflicts && <CompletionRule />}
            <CardWindow
              count={entries.length}
              isInSight={index === 0}
              wanted={wanted}
              renderCards={(start, end) => entries.slice(start, end).map((place) => renderCard(place, group))}
            />
          </GroupFold>
        );
      })}
      <div ref={room} />
    </>
  );
}

interface GroupFoldProps {
  status: ImportStatus | undefined;
  count: number;
  /** Among its entries. */
  stop: Stop | undefined;
  children: ReactNode;
}

function GroupFold({ status, count, stop, children }: GroupFoldProps) {
  const { translateText, locale } = useRoot();
  const [isOpen, setIsOpen] = useState(status !== "unchanged");
  const [lastStop, setLastStop] = useState(stop);
  if (stop !== lastStop) {
    setLastStop(stop);
    if (stop) setIsOpen(true);
  }
  if (!status) return children;
  return (
    <details
      className="import-group"
      open={isOpen}
      onToggle={({ currentTarget }) => setIsOpen(currentTarget.open)}
    >
      <summary data-field-id1988="3993" data-field-key1988={status}>
        {translateText(statusNames[status])} <span className="quiet">{formatCount(count, locale())}</span>
      </summary>
      {children}
    </details>
  );
}
