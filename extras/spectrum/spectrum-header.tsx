/** The head of the display window: whose program this is, or the user's own advertisement. */
import { type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { type Advertisement, hasAdvertisement1950 } from "../../records/settings/advertisement";
import { readAppInfo } from "../../ui/shell/base/bridge";
import "./spectrum-header.css";

interface SpectrumHeaderProps {
  advertisement: Advertisement;
  caption: string;
  controls?: ReactNode;
  /** In the display window itself; elsewhere it is a preview. */
  displayWindow?: boolean;
}

export function SpectrumHeader1950(props: SpectrumHeaderProps) {
  const { advertisement, caption, controls, displayWindow = false } = props;
  const isOwn = hasAdvertisement1950(advertisement);
  const left = <AdvertisementText1950 side="left" text={isOwn ? advertisement.left : "Velquor"} />;
  const right = <AdvertisementText1950 side="right" text={isOwn ? advertisement.right : "Software"} />;
  return (
    <header className="spectrum-header" data-own={isOwn} data-preview={!displayWindow || undefined}>
      {displayWindow ? (
        left
      ) : (
        <div>
          <strong>Klangfach</strong>
          {left}
        </div>
      )}
      {isOwn ? (
        advertisement.logo && <img src={advertisement.logo} alt="Logo" draggable={false} />
      ) : (
        <Crest name={displayWindow ? "Familienwappen Velquor" : "Velquor"} />
      )}
      {displayWindow ? (
        right
      ) : (
        <div>
          {right}
          <p className="quiet">
            <span>{controls}</span>
            {caption} <Version />
          </p>
        </div>
      )}
    </header>
  );
}

/** In light and in dark ink; the styles show the one that the theme needs. */
function Crest({ name }: { name: string }) {
  return (
    <div className="crest" role="img" aria-label={name}>
      <img src="/wappen-weiss.png" alt="" draggable={false} />
      <img src="/wappen.png" alt="" draggable={false} />
    </div>
  );
}

function Version() {
  const [version] = useState(() => readAppInfo()?.version);
  return version && `DIZ ${version}`;
}

interface AdvertisementTextProps {
  text: string;
  side: "left" | "right";
}

const START_PX = 32;
const SMALLEST_PX = 13;

/** As large as the window and the room beside the picture allow. */
export function AdvertisementText1950({ side, text }: AdvertisementTextProps) {
  const element = useRef<HTMLParagraphElement>(null);
  const [size, setSize] = useState(START_PX);
  const lines = text.split("\n");

  useLayoutEffect(() => {
    const { current } = element;
    if (!current) return;
    const measure = () => {
      const fitting = fittingSize(current, text.split("\n"));
      setSize((size) => (Math.abs(fitting - size) < 0.1 ? size : fitting));
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(current);
    return () => observer.disconnect();
  }, [text]);

  return (
    <p ref={element} className="advertisement-text" data-side={side} title={text} style={{ fontSize: size }}>
      {lines.map((line, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its place alone
        <span key={index}>{line || "\u00a0"}</span>
      ))}
    </p>
  );
}

function fittingSize(element: HTMLElement, lines: readonly string[]): number {
  const { defaultView, documentElement } = element.ownerDocument;
  const base = Math.max(18, Math.min(34, 0.021 * documentElement.clientWidth));
  const ruler = document.createElement("canvas").getContext("2d");
  if (!ruler || !defaultView) return base;
  ruler.font = `700 ${base}px ${defaultView.getComputedStyle(element).fontFamily}`;
  const widest = Math.max(1, ...lines.map((line) => ruler.measureText(line).width));
  const room = Math.max(1, element.clientWidth - 2);
  return Math.max(SMALLEST_PX, Math.min(base, (base * room) / widest));
}
