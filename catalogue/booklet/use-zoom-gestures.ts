/** Looking closely at a picture: it is zoomed with buttons, keys and two fingers, and moved with one. */
import { type PointerEvent, type RefObject, useEffect, useRef, useState } from "react";
import { clampZoomView, initialZoomView, type ZoomView } from "../../ui/shell/base/zoom-view";

interface Point {
  readonly x: number;
  readonly y: number;
}

interface Gesture {
  readonly fingers: number;
  readonly first: Point;
  readonly middle: Point;
  /** Between the first two fingers; 0 with a single one. */
  readonly distance: number;
  readonly view: ZoomView;
}

const SWIPE_PIXELS = 65;
/** A swipe leads sideways, and not up or down. */
const SWIPE_SLOPE = 1.5;

interface ZoomGestures {
  view: ZoomView;
  zoomBy(step: number): void;
  /** Twice the size, or all of it again. */
  toggle(): void;
  reset(): void;
  /** Keeps the picture within its frame, for when either has another size. */
  fit(): void;
  handlers: Record<
    "onPointerDown" | "onPointerMove" | "onPointerUp" | "onPointerCancel",
    (event: PointerEvent<HTMLElement>) => void
  >;
}

/** `onSwipe` hears 1 for the next picture and -1 for the one before. */
export function useZoomGestures(
  frame: RefObject<HTMLElement | null>,
  picture: RefObject<HTMLImageElement | null>,
  onSwipe: (direction: 1 | -1) => void,
): ZoomGestures {
  const [view, setView] = useState(initialZoomView);
  const pointers = useRef(new Map<number, Point>());
  const gesture = useRef<Gesture>(undefined);

  function clamp(wanted: ZoomView): ZoomView {
    const { offsetWidth = 0, offsetHeight = 0 } = picture.current ?? {};
    const { clientWidth = 0, clientHeight = 0 } = frame.current ?? {};
    return clampZoomView(wanted, offsetWidth, offsetHeight, clientWidth, clientHeight);
  }
  const change = (next: (current: ZoomView) => ZoomView) => setView((current) => clamp(next(current)));
  const fit = () => change((current) => current);

  const latestFit = useRef(fit);
  latestFit.current = fit;
  useEffect(() => {
    if (!frame.current) return undefined;
    const observer = new ResizeObserver(() => latestFit.current());
    observer.observe(frame.current);
    return () => observer.disconnect();
  }, [frame]);

  function begin(): void {
    const [first, second] = pointers.current.values();
    gesture.current = first && {
      fingers: pointers.current.size,
      first,
      middle: middleOf(first, second),
      distance: distanceOf(first, second),
      view,
    };
  }

  function move(event: PointerEvent<HTMLElement>): void {
    const start = gesture.current;
    if (!start || !pointers.current.has(event.pointerId)) return;
    const point = pointOf(event);
    pointers.current.set(event.pointerId, point);
    const [first = point, second] = pointers.current.values();
    if (second && start.distance > 0) {
      const middle = middleOf(first, second);
      change(() => ({
        scale: (start.view.scale * distanceOf(first, second)) / start.distance,
        x: start.view.x + middle.x - start.middle.x,
        y: start.view.y + middle.y - start.middle.y,
      }));
    } else if (view.scale > 1) {
      change(({ scale }) => ({
        scale,
        x: start.view.x + point.x - start.first.x,
        y: start.view.y + point.y - start.first.y,
      }));
    }
  }

  function end(event: PointerEvent<HTMLElement>): void {
    const start = gesture.current;
    const wasAlone = pointers.current.size === 1 && pointers.current.has(event.pointerId);
    pointers.current.delete(event.pointerId);
    if (start && event.type === "pointerup" && wasAlone && start.fingers === 1 && view.scale === 1) {
      const { x, y } = pointOf(event);
      const [across, down] = [x - start.first.x, Math.abs(y - start.first.y)];
      if (Math.abs(across) >= SWIPE_PIXELS && Math.abs(across) > SWIPE_SLOPE * down) {
        onSwipe(across < 0 ? 1 : -1);
      }
    }
    begin();
  }

  return {
    view,
    zoomBy: (step) => change((current) => ({ ...current, scale: current.scale + step })),
    toggle: () => change((current) => ({ ...current, scale: current.scale > 1 ? 1 : 2 })),
    reset() {
      pointers.current.clear();
      gesture.current = undefined;
      setView(initialZoomView);
    },
    fit,
    handlers: {
      onPointerDown(event) {
        if (event.pointerType === "mouse" && event.button !== 0) return;
        event.currentTarget.setPointerCapture(event.pointerId);
        pointers.current.set(event.pointerId, pointOf(event));
        begin();
      },
      onPointerMove: move,
      onPointerUp: end,
      onPointerCancel: end,
    },
  };
}

function pointOf({ clientX, clientY }: PointerEvent): Point {
  return { x: clientX, y: clientY };
}

function middleOf(first: Point, second = first): Point {
  return { x: (first.x + second.x) / 2, y: (first.y + second.y) / 2 };
}

function distanceOf(first: Point, second = first): number {
  return Math.hypot(first.x - second.x, first.y - second.y);
}
