import { type PointerEvent, useEffect, useRef, useState } from "react";
import { titleCounterTexts3100 } from "../../../texts/music/dock";
import { keyedText } from "../../../texts/read";
import { formatCount } from "../../shell/base/format-count";
import { useMusicPage, usePlayerState } from "../screens/context";

const HOLD_MS = 2000;

/** How many titles were played. Holding it down for two seconds starts the count anew. */
export function TitleCounter3100() {
  const page = useMusicPage();
  const text = (key: string) => keyedText(titleCounterTexts3100, page.language(), key);
  const count = usePlayerState((state) => state.playedTitles);
  const total = usePlayerState((state) => state.queue.length);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [isHeld, setHeld] = useState(false);

  function hold(): void {
    if (timer.current !== undefined) return;
    setHeld(true);
    timer.current = setTimeout(() => {
      release();
      page.player.resetPlayedTitles();
    }, HOLD_MS);
  }
  function release(): void {
    clearTimeout(timer.current);
    timer.current = undefined;
    setHeld(false);
  }
  function leave({ clientX, clientY, currentTarget }: PointerEvent<HTMLElement>): void {
    const { bottom, left, right, top } = currentTarget.getBoundingClientRect();
    if (clientX < left || clientX > right || clientY < top || clientY > bottom) release();
  }
  useEffect(() => () => clearTimeout(timer.current), []);

  return (
    <button
      type="button"
      className="bare title-counter"
      data-field-id1988={3620}
      data-help1602={text("reset")}
      data-held={isHeld || undefined}
      onPointerDown={(event) => {
        if (!event.isPrimary || event.button !== 0) return;
        event.currentTarget.setPointerCapture(event.pointerId);
        hold();
      }}
      onPointerMove={leave}
      onPointerUp={release}
      onPointerCancel={release}
      onLostPointerCapture={release}
      onBlur={release}
      onKeyDown={({ key, repeat }) => (key === " " || key === "Enter") && !repeat && hold()}
      onKeyUp={({ key }) => (key === " " || key === "Enter") && release()}
      onContextMenu={(event) => event.preventDefault()}
    >
      <span className="quiet">{text("current")}</span>
      <span>
        <strong>{formatCount(count, page.language())}</strong> {text("of")}{" "}
        {formatCount(total, page.language())}
      </span>
    </button>
  );
}
