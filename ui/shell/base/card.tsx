import { type FocusEvent, type ReactNode, useRef } from "react";
import "./card.css";

interface CardButtonProps {
  id: string;
  /** The button's field number. */
  field: number;
  className: string;
  /** For a button that is only a picture. */
  name?: string | undefined;
  label: ReactNode;
  children: ReactNode;
}

/** A button, and what it opens: a card that lies over the page below it until one goes on elsewhere. */
export function CardButton({ children, className, field, id, label, name }: CardButtonProps) {
  const card = useRef<HTMLDivElement>(null);
  // A click elsewhere closes the card by itself; the keyboard leaves it without one.
  function closeWhenLeft({ relatedTarget }: FocusEvent<HTMLElement>): void {
    if (!relatedTarget) return;
    const isOwn = card.current?.contains(relatedTarget) || relatedTarget.getAttribute("popovertarget") === id;
    if (!isOwn) card.current?.hidePopover();
  }
  return (
    <>
      <button
        type="button"
        className={`${className} card-button`}
        data-field-id1988={field}
        aria-label={name}
        data-help1602={name}
        popoverTarget={id}
        onBlur={closeWhenLeft}
      >
        {label}
      </button>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only hears that the focus leaves it */}
      <div ref={card} id={id} popover="auto" className="card-below" onBlur={closeWhenLeft}>
        {children}
      </div>
    </>
  );
}
