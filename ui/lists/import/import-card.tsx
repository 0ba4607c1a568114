/** One medium of the file: what would become of it, and what the person decides. */
import { type KeyboardEvent, memo, useId, useLayoutEffect, useRef, useState } from "react";
import { CONTRARY_LINES, UNKNOWN_KIND } from "../../../documents/import/candidate";
import { settleAlbum } from "../../../documents/import/compare/settled-album";
import type { ImportDecision, ImportPlanRow, ImportStatus } from "../../../documents/import/decide/plan";
import { kindLabel } from "../../../records/kinds";
import type { MediaRecord } from "../../../records/record";
import { countedWord } from "../../../texts/counted";
import { withColon } from "../../../texts/with-colon";
import { useRoot } from "../../shell/root/context";
import { Comparison } from "./comparison";
import { Doubts, doubtName, openDoubt } from "./doubts";
import type { EntryGroup } from "./entry-groups";
import { issueText } from "./field-names";
import { missingField, NewMediumFields } from "./new-medium-fields";
import { RecordSelect } from "./record-select";

/** Where the way through the entries has led. */
export interface Stop {
  /** None at its end. */
  place: number | undefined;
  /** The field in which a place was proposed, to be confirmed or typed over. */
  proposed?: "shelf" | "position";
}

/** Goes on to the next open entry, or to what this one still lacks. Tells whether it is done. */
export type LeaveEntry = (place: number, choice: Element, isPointing: boolean) => boolean;

interface ImportCardProps {
  row: ImportPlanRow;
  /** In the file, from 0. */
  place: number;
  /** The collection as it is. */
  before: readonly MediaRecord[];
  /** The medium that the candidate meets or shall complete. */
  existing: MediaRecord | undefined;
  /** The same medium after the import. */
  planned: MediaRecord | undefined;
  busy: boolean;
  group: EntryGroup;
  /** A new object each time that the way leads here. */
  stop: Stop | undefined;
  /** Told of the choice of the decision, and of the control with which the person goes on. */
  onArrive(choice: Element, control: HTMLElement): void;
  /** Nothing takes the decision back. */
  onDecide(row: ImportPlanRow, change: Partial<ImportDecision> | undefined): void;
  onLeave: LeaveEntry;
}

export const statusNames = {
  new: "Neu",
  unchanged: "Unverändert",
  conflict: "Konflikt",
  invalid: "Ungültig",
} as const satisfies Record<ImportStatus, string>;

const actions = {
  skip: "Überspringen",
  add: "Als neues Exemplar hinzufügen",
  update: "Ausgewählten Eintrag ergänzen",
} as const satisfies Record<ImportDecision["action"], string>;

const dash = (text: string | undefined) => text || "—";

export const ImportCard = memo(function ImportCard(props: ImportCardProps) {
  const { row, place, existing, planned, busy, group, stop, onArrive, onDecide, onLeave } = props;
  const { translateText, language } = useRoot();
  const { candidate, decision, status, resolved, doubts } = row;
  // The questions below say more than this.
  const issues = doubts.length > 0 ? row.issues.filter((issue) => issue !== CONTRARY_LINES) : row.issues;
  const action = decision?.action;
  const shown: Partial<MediaRecord> =
    action === "update" && planned
      ? planned
      : { ...settleAlbum(candidate, existing).album, ...decision?.album };
  const { kind, artist, title, shelf, position } = shown;
  // Of a kind that wasn't understood the file's own word; without any it would become a CD.
  const medium = kind ? translateText(kindLabel(kind)) : shown.format || kindLabel("CD");
  const number = place + 1;
  const tracks = candidate.tracks?.length;
  const about = useId();
  const [isComparing, setIsComparing] = useState(status === "conflict" && !resolved);

  const choice = useRef<HTMLSelectElement>(null);
  /** The control of what keeps a decision from counting. */
  const lacking = useRef<HTMLElement>(null);
  const markLacking = (control: HTMLElement | null) => {
    lacking.current = control;
  };
  const lack = lackOf(row, shown, existing) ?? stop?.proposed;
  useLayoutEffect(() => {
    if (stop && choice.current) onArrive(choice.current, lacking.current ?? choice.current);
  }, [stop, onArrive]);
  /** Arrow keys and letters pass other choices on their way. Whoever points means what he chooses. */
  const isPointing = useRef(false);
  function goOn(): void {
    // What is done takes one line again.
    if (choice.current && onLeave(place, choice.current, isPointing.current)) setIsComparing(false);
  }
  function decide(change: Partial<ImportDecision> | undefined, isAnswer: boolean): void {
    onDecide(row, change);
    if (isPointing.current && isAnswer) goOn();
  }
  function onKeyDown(event: KeyboardEvent): void {
    isPointing.current = false;
    const isControl = event.target instanceof HTMLSelectElement || event.target instanceof HTMLInputElement;
    if (event.key !== "Enter" || !isControl || !(action || resolved)) return;
    event.preventDefault();
    // A key that is held down must not run through the list.
    if (!event.repeat) goOn();
  }

  return (
    <article
      className={resolved ? "import-card done" : "import-card"}
      data-field-key1988={candidate.key}
      onPointerDown={() => {
        isPointing.current = true;
      }}
      onKeyDown={onKeyDown}
    >
      <div id={about} className="import-medium">
        <h4>
          {number}. {[medium, dash(artist), dash(title)].join(" · ")}
        </h4>
        <p className="quiet">
          {withColon(translateText("Fach"))} {dash(shelf)} · {withColon(translateText("Platznummer"))}{" "}
          {dash(position)}
          {tracks !== undefined && ` · ${tracks} ${countedWord(language(), "tracks", tracks)}`}
        </p>
        {issues.length > 0 && (
          <ul className="import-issues">
            {issues.map((issue) => (
              <li key={issue}>{issueText(issue, translateText)}</li>
            ))}
          </ul>
        )}
      </div>
      {existing && action !== "add" && (
        <Comparison
          candidate={candidate}
          existing={existing}
          shown={shown}
          isRuleKnown={group.hasConflicts}
          isOpen={isComparing}
          onToggle={setIsComparing}
        />
      )}
      <span className={`badge ${badgeOf(row)} ${status === group.status ? "said" : ""}`}>
        {translateText(statusNames[status])}
      </span>
      <label className="import-decision" data-field-id1988="3383" data-field-key1988={candidate.key}>
        <span className="visually-hidden">{translateText("Entscheidung")}</span>
        <select
          ref={choice}
          aria-label={`${translateText("Entscheidung")} ${number}`}
          aria-describedby={about}
          value={action ?? ""}
          disabled={busy}
          data-field-id1988="3384"
          data-field-key1988={candidate.key}
          onChange={({ target }) => {
            const chosen = target.value as ImportDecision["action"] | "";
            decide(chosen === "" ? undefined : { action: chosen }, chosen !== "");
          }}
        >
          <option value="">{translateText("Bitte auswählen")}</option>
          {Object.entries(actions).map(([value, label]) => (
            <option key={value} value={value}>
              {translateText(label)}
            </option>
          ))}
        </select>
      </label>
      {action && action !== "skip" && doubts.length > 0 && (
        <Doubts
          fieldKey={candidate.key}
          doubts={doubts}
          typed={decision.album ?? {}}
          busy={busy}
          lacking={lack}
          markLacking={markLacking}
          onChoose={(album) => decide({ album }, !resolved)}
        />
      )}
      {action === "update" && (
        <div className="import-details">
          <RecordSelect
            ref={lack === "target" ? markLacking : undefined}
            fieldKey={candidate.key}
            number={number}
            records={props.before}
            chosen={existing}
            disabled={busy}
            onChoose={(targetId) => decide({ targetId }, !resolved)}
          />
          {existing && (
            <p className="quiet">
              {withColon(translateText("Bestehender Standort"))} {existing.shelf} / {existing.position}
            </p>
          )}
        </div>
      )}
      {action === "add" && (
        <NewMediumFields
          fieldKey={candidate.key}
          number={number}
          shown={shown}
          busy={busy}
          lacking={lack}
          markLacking={markLacking}
          onChoose={(album) => decide({ album }, !resolved)}
          onType={(album) => onDecide(row, { album })}
        />
      )}
    </article>
  );
});

/** Colour only for what needs care and what is done. */
function badgeOf({ candidate, status, resolved }: ImportPlanRow): "good" | "warning" | "open" {
  if (resolved) return "good";
  return status === "new" && candidate.errors.length === 0 ? "open" : "warning";
}

/** What the person has to fill in or change before the decision counts; none where only another decision helps. */
function lackOf(
  { candidate, decision, doubts, resolved }: ImportPlanRow,
  shown: Partial<MediaRecord>,
  existing: MediaRecord | undefined,
): string | undefined {
  if (!decision || resolved || candidate.errors.some((error) => error !== UNKNOWN_KIND)) return undefined;
  if (decision.action === "update" && !existing) return "target";
  const open = openDoubt(doubts, decision.album);
  if (open) return doubtName(open);
  if (decision.action === "update") return undefined;
  // With all of them filled it is the place that is taken.
  return missingField(shown) ?? "position";
}
