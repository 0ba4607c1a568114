/** Pages through the inner pictures of a medium, and shows them as large as the window allows. */
import { ArrowLeft, ArrowRight, ImageOff, Minus, Plus, X } from "lucide-react";
import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { createPortal } from "react-dom";
import { useDialog } from "../../ui/shell/base/dialog";
import { useRoot } from "../../ui/shell/root/context";
import { SourceLink } from "../source-link";
import type { BookletViewerProps } from "./booklet-viewer";
import { useZoomGestures } from "./use-zoom-gestures";
import "./booklet.css";

const ZOOM_STEP = 0.5;
const LARGEST_SCALE = 5;

interface BookletDialogProps extends BookletViewerProps {
  onClose(): void;
}

export function BookletDialog({ images, title, onClose }: BookletDialogProps) {
  const { translateText } = useRoot();
  const box = useRef<HTMLDivElement>(null);
  const frame = useRef<HTMLDivElement>(null);
  const picture = useRef<HTMLImageElement>(null);
  const [index, setIndex] = useState(0);
  const [failed, setFailed] = useState(false);
  const gestures = useZoomGestures(frame, picture, (direction) => goTo(index + direction));
  const { scale, x, y } = gestures.view;
  const heading = useId();
  useDialog(box, { onClose, first: true });
  useLayoutEffect(() => box.current?.querySelector("button")?.focus(), []);

  const image = images[index] ?? images[0];
  if (!image) return null;
  const last = images.length - 1;

  function goTo(place: number): void {
    setIndex(Math.min(Math.max(place, 0), last));
    setFailed(false);
    gestures.reset();
  }

  const keys: Readonly<Record<string, () => void>> = {
    ArrowLeft: () => goTo(index - 1),
    ArrowRight: () => goTo(index + 1),
    "+": () => gestures.zoomBy(ZOOM_STEP),
    "=": () => gestures.zoomBy(ZOOM_STEP),
    "-": () => gestures.zoomBy(-ZOOM_STEP),
    "0": gestures.reset,
  };
  function onKeyDown(event: KeyboardEvent): void {
    // The player hears keys of its own.
    event.stopPropagation();
    const act = Object.hasOwn(keys, event.key) ? keys[event.key] : undefined;
    const isTyping = (event.target as Element).matches("select, input, textarea");
    if (!act || isTyping || event.ctrlKey || event.altKey || event.metaKey) return;
    event.preventDefault();
    act();
  }

  const button = (number: number, name: string, sign: ReactNode, act: () => void, isOff = false) => (
    <button
      type="button"
      className="icon"
      aria-label={translateText(name)}
      title={translateText(name)}
      data-field-id1988={number}
      disabled={isOff}
      onClick={act}
    >
      {sign}
    </button>
  );

  // Over everything else, wherever the button stands that opened it.
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: a click beside the dialog closes it; keys have Escape
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div
      className="backdrop booklet-backdrop"
      onClick={({ target, currentTarget }: MouseEvent) => target === currentTarget && onClose()}
    >
      <div
        ref={box}
        className="dialog booklet"
        role="dialog"
        aria-modal="true"
        aria-labelledby={heading}
        tabIndex={-1}
        // The arrow that led to the last picture is switched off there, and the keys must still be heard.
        onBlur={({ target, currentTarget }) => target.matches(":disabled") && currentTarget.focus()}
        onKeyDown={onKeyDown}
      >
        <div className="dialog-head">
          <h2 id={heading}>
            {translateText("Booklet / Innenbilder")}
            {title && <span className="quiet">{title}</span>}
          </h2>
          {button(3189, "Schließen", <X aria-hidden />, onClose)}
        </div>
        <div className="booklet-bar">
          {button(3190, "Vorheriges Bild", <ArrowLeft aria-hidden />, () => goTo(index - 1), index === 0)}
          <span className="number" role="status" data-field-id1988="3191">
            {index + 1} / {images.length}
          </span>
          {button(3192, "Nächstes Bild", <ArrowRight aria-hidden />, () => goTo(index + 1), index === last)}
          <select
            aria-label={translateText("Innenbild auswählen")}
            value={index}
            data-field-id1988="3193"
            onChange={({ currentTarget }) => goTo(Number(currentTarget.value))}
          >
            {images.map(({ image: key, title: name }, place) => (
              <option key={key} value={place}>
                {name ? `${place + 1} · ${name}` : place + 1}
              </option>
            ))}
          </select>
          {button(3194, "Verkleinern", <Minus aria-hidden />, () => gestures.zoomBy(-ZOOM_STEP), scale <= 1)}
          <button type="button" className="flat" data-field-id1988="3195" onClick={gestures.reset}>
            {translateText("Einpassen")}
          </button>
          {button(
            3196,
            "Vergrößern",
            <Plus aria-hidden />,
            () => gestures.zoomBy(ZOOM_STEP),
            scale >= LARGEST_SCALE,
          )}
        </div>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: all that it does has buttons and keys, too */}
        <div
          ref={frame}
          className={scale > 1 ? "booklet-frame zoomed" : "booklet-frame"}
          onDoubleClick={gestures.toggle}
          {...gestures.handlers}
        >
          {failed ? (
            <p className="empty" role="alert" data-field-id1988="3197">
              <ImageOff aria-hidden />
              {translateText("Das Bild konnte nicht geladen werden.")}
            </p>
          ) : (
            <img
              key={image.image}
              ref={picture}
              src={image.image}
              alt={`${image.title || translateText("Innenbild")} ${index + 1} / ${images.length}`}
              draggable={false}
              data-field-key1988={image.source_key || index}
              style={{ transform: `translate(${x}px, ${y}px) scale(${scale})` }}
              onLoad={gestures.fit}
              onError={() => setFailed(true)}
            />
          )}
        </div>
        {(image.title || image.source_url) && (
          <p className="booklet-caption">
            <span>{image.title}</span>
            <SourceLink number={3198} url={image.source_url} />
          </p>
        )}
      </div>
    </div>,
    document.body,
  );
}
