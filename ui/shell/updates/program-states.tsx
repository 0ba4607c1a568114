import { CircleCheck, History, RotateCcw } from "lucide-react";
import { useState } from "react";
import { isSha256Hex, isWholeNumber } from "../../../shared/checks";
import { isPlainRecord, objectOf } from "../../../shared/json";
import type { Language } from "../../../shared/languages";
import { keyedText } from "../../../texts/read";
import { programStateTexts } from "../../../texts/updates";
import { withColon } from "../../../texts/with-colon";
import { exchangeRequest } from "../base/exchange-requests";
import { updateFailureText } from "./failure-text";
import { type Message, Status } from "./status";

interface ProgramState {
  readonly id: string;
  readonly manifestSHA256: string;
  readonly label: string;
  /** Negative is back. */
  readonly steps: number;
  readonly current: boolean;
}

const CHECK = "check";

interface ProgramStatesProps {
  lang: Language;
  disabled: boolean;
  /** Runs one action at a time for the whole page. */
  run(task: () => Promise<void>): Promise<void>;
  beforeGoingBack(): Promise<unknown>;
}

/** The programs that were installed before, to which the user can go back, and forward again. */
export function ProgramStates({ lang, disabled, run, beforeGoingBack }: ProgramStatesProps) {
  const [states, setStates] = useState<readonly ProgramState[]>();
  const [hasOlder, setOlder] = useState(false);
  const [message, setMessage] = useState<Message>();
  /** The button that works: a state's, or the one that looks for them. */
  const [working, setWorking] = useState("");
  const text = (key: string) => keyedText(programStateTexts, lang, key);

  const act = (button: string, task: () => Promise<void>) =>
    run(async () => {
      setMessage(undefined);
      setWorking(button);
      try {
        await task();
      } catch (error) {
        setMessage({
          kind: "danger",
          text: `${withColon(text("failed"))} ${updateFailureText(lang, error)}`,
        });
      } finally {
        setWorking("");
      }
    });

  const check = () =>
    act(CHECK, async () => {
      try {
        const answer = objectOf(await exchangeRequest("update", "history_status"));
        const { notices = [] } = answer;
        const valid =
          Array.isArray(answer.states) &&
          answer.states.length <= 3 &&
          answer.states.every(isProgramState) &&
          Array.isArray(notices) &&
          notices.every((notice) => notice === "layout_incompatible");
        if (!valid) throw new Error(text("failed"));
        setStates(answer.states as ProgramState[]);
        setOlder(notices.length > 0);
      } catch (error) {
        setStates(undefined);
        setOlder(false);
        throw error;
      }
    });

  const choose = ({ id, manifestSHA256, steps }: ProgramState) =>
    act(id, async () => {
      setMessage({ kind: "plain", text: text("preparing") });
      if (steps < 0) await beforeGoingBack();
      const answer = await exchangeRequest("update", "history_restore", { id, manifestSHA256 });
      if (objectOf(answer).state !== "restarting") throw new Error(text("failed"));
      setMessage({ kind: "good", text: text("restarting") });
    });

  return (
    <section className="card">
      <div>
        <h3>{text("title")}</h3>
        <p className="quiet">{text("note")}</p>
      </div>
      <div className="row">
        <button type="button" data-field-id1988="3988" disabled={disabled} onClick={check}>
          {working === CHECK ? <span className="spinner" /> : <History aria-hidden />}
          {text("check")}
        </button>
      </div>
      {hasOlder && <p className="quiet">{text("olderBackups")}</p>}
      {states && !states.some((state) => !state.current) && <p>{text("none")}</p>}
      {states && states.length > 0 && (
        <ul className="list">
          {states.map((state) => (
            <li key={state.id} className="list-row" aria-current={state.current || undefined}>
              <span>
                <strong>{state.label}</strong>
                <span className="quiet"> · {stepsText(state, text)}</span>
              </span>
              <button
                type="button"
                data-field-id1988="3989"
                data-field-key1988={state.id}
                disabled={disabled}
                onClick={() => choose(state)}
              >
                <StateIcon isCurrent={state.current} isWorking={working === state.id} />
                {text(state.current ? "repair" : "use")}
              </button>
            </li>
          ))}
        </ul>
      )}
      {message && <Status {...message} />}
    </section>
  );
}

function StateIcon({ isCurrent, isWorking }: { isCurrent: boolean; isWorking: boolean }) {
  if (isWorking) return <span className="spinner" />;
  return isCurrent ? <CircleCheck aria-hidden /> : <RotateCcw aria-hidden />;
}

function stepsText({ current, steps }: ProgramState, text: (key: string) => string): string {
  return current ? text("current") : `${Math.abs(steps)} ${text(steps < 0 ? "back" : "forward")}`;
}

function isProgramState(state: unknown): state is ProgramState {
  return (
    isPlainRecord(state) &&
    isSha256Hex(state.id) &&
    isSha256Hex(state.manifestSHA256) &&
    typeof state.label === "string" &&
    isWholeNumber(state.steps, -2, 2) &&
    typeof state.current === "boolean"
  );
}
