import { ImageDown } from "lucide-react";
import type { PageText } from "./online-panel";

export interface CoverRun {
  done: number;
  total: number;
  /** Nothing while covers are still coming. */
  end: "completed" | "canceled" | "failed" | undefined;
}

interface CoverLoaderProps {
  text: PageText;
  missing: number;
  run: CoverRun | undefined;
  disabled: boolean;
  onStart(): void;
  onStop(): void;
}

/** Brings the covers of the collection to this computer, for the time without a network. */
export function CoverLoader({ text, missing, run, disabled, onStart, onStop }: CoverLoaderProps) {
  return (
    <section className="card discogs-covers">
      <div>
        <h3>{text("missingCovers")}</h3>
        <p className="quiet">{text("coverNote")}</p>
      </div>
      <div className="row">
        <button type="button" data-field-id1988="3965" disabled={disabled || missing === 0} onClick={onStart}>
          <ImageDown aria-hidden />
          {text("cacheAll")} ({missing})
        </button>
        {run && !run.end && (
          <button type="button" className="flat" data-field-id1988="3966" onClick={onStop}>
            {text("cancel")}
          </button>
        )}
      </div>
      {run && (
        <div role="status">
          {!run.end && <progress max={run.total} value={run.done} aria-label={text("missingCovers")} />}
          <p className="quiet">{text("progress", { done: run.done, total: run.total })}</p>
          {(run.end === "completed" || run.end === "canceled") && <p>{text(run.end)}</p>}
        </div>
      )}
    </section>
  );
}
