import { type ReactNode, useEffect, useRef } from "react";

interface RecordMainAreaProps {
  /** What a tap on the row does; without it the row only shows. */
  onTap?: (() => void) | undefined;
  /** What a long press, a right click or the context-menu key does. */
  onHold?: (() => void) | undefined;
  children: ReactNode;
}

const HOLD_MS = 600;
/** How far the pointer may stray during a long press, in pixels. */
const HOLD_STRAY = 12;

/** What a row tells about its recording. */
export function RecordMainArea3100({ children, onHold, onTap }: RecordMainAreaProps) {
  const holding = useHold(onHold);
  if (!onTap) {
    return (
      <div className="row-main" data-holdable={Boolean(onHold)} tabIndex={onHold && 0} {...holding.handlers}>
        {children}
      </div>
    );
  }
  return (
    <button
      type="button"
      className="bare row-main"
      data-field-id1988={3591}
      data-holdable={Boolean(onHold)}
      {...holding.handlers}
      onClick={() => {
        if (!holding.endedWithHold()) onTap();
      }}
    >
      {children}
    </button>
  );
}

function useHold(onHold: (() => void) | undefined) {
  const press = useRef<{ id: number; x: number; y: number; timer: number } | undefined>(undefined);
  const isHeld = useRef(false);

  function cancel(): void {
    clearTimeout(press.current?.timer);
    press.current = undefined;
  }
  useEffect(() => () => clearTimeout(press.current?.timer), []);

  const hold = () => {
    cancel();
    isHeld.current = true;
    onHold?.();
  };

  return {
    /** The click that ends a long press is no tap. */
    endedWithHold(): boolean {
      const wasHeld = isHeld.current;
      isHeld.current = false;
      return wasHeld;
    },
    handlers: onHold && {
      onPointerDown({ button, clientX: x, clientY: y, isPrimary, pointerId: id }: React.PointerEvent) {
        cancel();
        isHeld.current = false;
        if (isPrimary && button === 0) press.current = { id, x, y, timer: window.setTimeout(hold, HOLD_MS) };
      },
      onPointerMove({ clientX, clientY, pointerId }: React.PointerEvent) {
        const { id, x = 0, y = 0 } = press.current ?? {};
        if (id === pointerId && Math.hypot(clientX - x, clientY - y) > HOLD_STRAY) cancel();
      },
      onPointerUp: cancel,
      onPointerCancel: cancel,
      onPointerLeave: cancel,
      onKeyDown(event: React.KeyboardEvent) {
        isHeld.current = false;
        if (event.key !== "ContextMenu" && !(event.key === "F10" && event.shiftKey)) return;
        event.preventDefault();
        onHold();
      },
      onContextMenu(event: React.MouseEvent) {
        event.preventDefault();
        if ((event.nativeEvent as PointerEvent).pointerType !== "touch" && !isHeld.current) hold();
      },
    },
  };
}
