/** The canvases on which the guest is seen: one over each window, and only during a visit. */
import { useEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { useStore } from "../../ui/shell/base/store";
import type { PlayerWorkspace110 } from "../windows/workspace";
import { loadPetImages2000 } from "./images";
import { buildPetScene2000 } from "./scenes";
import type { PetSceneStep2000 } from "./steps";
import { PET_CHANNEL, type PetMessage, type PetRole, type PetVisit2000, receivedPetVisit } from "./visit";
import type { PetVisits } from "./visits";
import "./stages.css";

interface PetStageProps {
  visit: PetVisit2000 | undefined;
  room: PetRole;
}

export function PetStage2000({ room, visit }: PetStageProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const own = visit?.rooms.findIndex(({ role }) => role === room) ?? -1;
  useEffect(() => {
    const context = canvas.current?.getContext("2d");
    return visit && context && own >= 0 ? play(visit, own, context) : undefined;
  }, [own, visit]);
  return own < 0 ? null : <canvas ref={canvas} className="pet-stage" aria-hidden />;
}

/** Paints one frame after the other until the visit is over or the returned function is called. */
function play(visit: PetVisit2000, own: number, context: CanvasRenderingContext2D): () => void {
  const { canvas } = context;
  // A window of the player's has its own display, and with it its own frames.
  const view = canvas.ownerDocument.defaultView ?? window;
  let hasEnded = false;
  let frame = 0;

  function show(steps: readonly PetSceneStep2000[]): void {
    const room = visit.rooms[own];
    if (hasEnded || !room) return;
    const ratio = Math.min(view.devicePixelRatio || 1, 2);
    const width = Math.round(Math.max(1, canvas.clientWidth) * ratio);
    const height = Math.round(Math.max(1, canvas.clientHeight) * ratio);
    if (canvas.width !== width || canvas.height !== height) {
      Object.assign(canvas, { width, height });
      context.imageSmoothingQuality = "high";
    }
    clear();
    context.setTransform(width / room.w, 0, 0, height / room.h, 0, 0);
    context.translate(-room.x, -room.y);
    let elapsed = Date.now() - visit.at;
    const step = steps.find(({ duration }) => {
      if (elapsed < duration) return true;
      elapsed -= duration;
      return false;
    });
    if (!step) return;
    if (elapsed >= 0) step.paint(elapsed / step.duration, elapsed);
    frame = view.requestAnimationFrame(() => show(steps));
  }

  function clear(): void {
    context.resetTransform();
    context.clearRect(0, 0, canvas.width, canvas.height);
  }

  loadPetImages2000().then(
    (images) => {
      const isStill = view.matchMedia("(prefers-reduced-motion: reduce)").matches;
      show(buildPetScene2000(visit, context, own, images, isStill));
    },
    // Without its pictures the guest can't be seen, and nobody misses it.
    () => undefined,
  );
  return () => {
    hasEnded = true;
    view.cancelAnimationFrame(frame);
    clear();
  };
}

interface PetStagesProps {
  visits: PetVisits;
  workspace: PlayerWorkspace110;
}

/** In the main window and the windows that its page fills. */
export function PetStages2000({ visits, workspace }: PetStagesProps) {
  const visit = useStore(visits.state, (state) => state.visit);
  const library = useStore(workspace.state, ({ targets }) => targets.library);
  const queue = useStore(workspace.state, ({ targets }) => targets.queue);
  return (
    <>
      <PetStage2000 visit={visit} room="main" />
      {library && <PopUpStage target={library} visit={visit} room="library" dismiss={visits.dismiss} />}
      {queue && <PopUpStage target={queue} visit={visit} room="queue" dismiss={visits.dismiss} />}
    </>
  );
}

function PopUpStage({
  dismiss,
  room,
  target,
  visit,
}: PetStageProps & { target: HTMLElement; dismiss(): void }) {
  const { body } = target.ownerDocument;
  useEscape(target.ownerDocument, visit && dismiss);
  return createPortal(<PetStage2000 visit={visit} room={room} />, body);
}

function useEscape(page: Document, react: (() => void) | undefined): void {
  useEffect(() => {
    if (!react) return;
    const onKey = ({ key }: KeyboardEvent) => {
      if (key === "Escape") react();
    };
    page.addEventListener("keydown", onKey);
    return () => page.removeEventListener("keydown", onKey);
  }, [page, react]);
}

/** In the display window, which hears of visits from the main window. */
export function SpectrumPetStage2000() {
  const [visit, setVisit] = useState<PetVisit2000>();
  const channel = useRef<BroadcastChannel>(undefined);
  useEffect(() => {
    if (typeof BroadcastChannel === "undefined") return;
    const opened = new BroadcastChannel(PET_CHANNEL);
    channel.current = opened;
    opened.onmessage = ({ data }: MessageEvent<PetMessage | undefined>) => {
      if (data?.kind === "clear") setVisit(undefined);
      const received = data?.kind === "visit" && receivedPetVisit(data.visit);
      if (received) setVisit(received);
    };
    opened.postMessage({ kind: "hello" } satisfies PetMessage);
    return () => opened.close();
  }, []);
  const id = visit?.id;
  useEffect(() => {
    if (id === undefined) return;
    const onKey = ({ key }: KeyboardEvent) => {
      if (key !== "Escape") return;
      channel.current?.postMessage({ kind: "dismiss", id } satisfies PetMessage);
      setVisit(undefined);
    };
    document.addEventListener("keydown", onKey);
    return () => document.removeEventListener("keydown", onKey);
  }, [id]);
  return <PetStage2000 visit={visit} room="spectrum" />;
}
