/** Fades between the title that plays and the next one by hand. */
import { type CSSProperties, useRef } from "react";
import { useLabels, useMusicPage, usePlayerState } from "../screens/context";

export function ManualFader110() {
  const { player } = useMusicPage();
  const { window: windowText } = useLabels();
  const isReady = usePlayerState((state) => state.manualReady110 === true);
  const isPending = usePlayerState((state) => state.manualPending110 === true);
  const isAutomatic = usePlayerState((state) => state.faderAutomatic120 === true);
  const position = usePlayerState((state) => Math.round((state.faderPosition120 ?? 0) * 100));
  const origin = usePlayerState((state) => state.faderOrigin120 ?? 0);
  /** A drag that reached the other side has done its work, and moving back undoes nothing. */
  const drag = useRef<"none" | "moves" | "complete">("none");

  function move(value: number): void {
    if (drag.current === "complete") return;
    const progress = origin === 0 ? value / 100 : 1 - value / 100;
    if (progress === 1 && drag.current === "moves") drag.current = "complete";
    player.setManualFade110(progress);
  }
  const endDrag = () => {
    drag.current = "none";
  };

  return (
    <section className="manual-fader" aria-label={windowText("manualFade")}>
      <p className="quiet" role="status" data-ready={isReady || undefined}>
        {windowText(isReady ? "successorReady" : "successorNotReady")}
      </p>
      <div>
        <strong data-active={origin === 0 || undefined}>A</strong>
        <input
          type="range"
          data-field-id1988="3926"
          autoComplete="off"
          aria-label={windowText("manualFade")}
          aria-valuetext={`A ${100 - position} % · B ${position} %`}
          min={0}
          max={100}
          step={1}
          value={position}
          style={{ "--done": position / 100 } as CSSProperties}
          disabled={isAutomatic || !(isReady || isPending)}
          onPointerDown={() => {
            drag.current = "moves";
          }}
          onPointerUp={endDrag}
          onPointerCancel={endDrag}
          onChange={({ target }) => move(target.valueAsNumber)}
        />
        <strong data-active={origin === 1 || undefined}>B</strong>
      </div>
    </section>
  );
}
