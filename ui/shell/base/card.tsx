import type { ReactNode } from "react";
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
  return (
    <>
      <button
        type="button"
        className={`${className} card-button`}
        data-field-id1988={field}
        aria-label={name}
        data-help1602={name}
        popoverTarget={id}
      >
        {label}
      </button>
      <div id={id} popover="auto" className="card-below">
        {children}
      </div>
    </>
  );
}
