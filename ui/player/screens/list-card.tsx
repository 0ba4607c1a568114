import type { ReactNode } from "react";

interface ListCardProps {
  id: string;
  /** The button's field number. */
  field?: number;
  className: string;
  /** For a button that is only a picture. */
  name?: string | undefined;
  label: ReactNode;
  children: ReactNode;
}

/** A button above the list, and what it opens: a card that lies over the rows until one goes on elsewhere. */
export function ListCard({ children, className, field, id, label, name }: ListCardProps) {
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
      <div id={id} popover="auto" className="list-card">
        {children}
      </div>
    </>
  );
}
