import { useLayoutEffect, useRef } from "react";
import type { PrintPreview1200 } from "./print-document";
import { toPixels } from "./print-text";

const LEAST_SCALE = 0.15;
const MARGINS = toPixels(24);
/** Pages this near to the view are drawn already. */
const DRAWN_AROUND = "1200px";

/** The page's own distance to the edge of the paper is the printer's; here the paper has it. */
const STYLES = `
.paper{position:relative;width:calc((var(--width) + 24mm) * var(--scale));height:calc((var(--height) + 24mm) * var(--scale));margin:0 auto 16px;background:#fff;box-shadow:0 1px 6px #0006}
.paper>.kfpr-page{position:absolute;inset:calc(12mm * var(--scale));transform:scale(var(--scale));transform-origin:0 0}
`;

/**
 * Shows the pages as they print, as large as there is room. Their styles stay among themselves, and only the pages in
 * view are drawn: a long list has hundreds.
 */
export function PaperView({ preview }: { preview: PrintPreview1200 }) {
  const area = useRef<HTMLDivElement>(null);
  const inside = useRef<ShadowRoot>(null);
  useLayoutEffect(() => {
    if (!area.current) return;
    inside.current ??= area.current.attachShadow({ mode: "closed" });
    return showPages(area.current, inside.current, preview);
  }, [preview]);
  return <div ref={area} className="paper-view" />;
}

function showPages(
  area: HTMLElement,
  inside: ShadowRoot,
  { css, previewHtml }: PrintPreview1200,
): () => void {
  const styles = new CSSStyleSheet();
  styles.replaceSync(css + STYLES);
  inside.adoptedStyleSheets = [styles];
  const root = document.createElement("div");
  root.className = "kfpr-root";
  const papers = new Map(
    previewHtml.map((html) => {
      const paper = document.createElement("div");
      paper.className = "paper";
      return [paper as Element, html];
    }),
  );
  inside.replaceChildren(root);
  // It is measured alone: with the others in place, each look at a size would lay out all of them.
  const [first, ...others] = papers;
  if (first) {
    first[0].innerHTML = first[1];
    root.append(first[0]);
  }
  const page = first?.[0].firstElementChild;
  const [width, height] = page instanceof HTMLElement ? [page.offsetWidth, page.offsetHeight] : [1, 1];
  root.style.setProperty("--width", `${width}px`);
  root.style.setProperty("--height", `${height}px`);

  function fitWidth(): void {
    const scale = Math.min(1, Math.max(LEAST_SCALE, (area.clientWidth - 16) / (width + MARGINS)));
    root.style.setProperty("--scale", String(scale));
  }
  fitWidth();
  root.append(...others.map(([paper]) => paper));
  const sizes = new ResizeObserver(fitWidth);
  sizes.observe(area);
  const views = new IntersectionObserver(
    (changes) => {
      for (const { target, isIntersecting } of changes) {
        const isDrawn = target.firstChild !== null;
        if (isIntersecting && !isDrawn) target.innerHTML = papers.get(target) ?? "";
        else if (!isIntersecting) target.replaceChildren();
      }
    },
    { rootMargin: DRAWN_AROUND },
  );
  for (const paper of papers.keys()) views.observe(paper);
  return () => {
    sizes.disconnect();
    views.disconnect();
  };
}
