import { type ReactNode, useLayoutEffect, useRef } from "react";
import "./toast.css";

interface ToastProps {
  className: string;
  /** Its field number. */
  id?: string;
  children: ReactNode;
}

/** Something that is said in passing. It lies over the page and its dialogs, so nothing moves when it comes or goes. */
export function Toast({ className, id, children }: ToastProps) {
  const box = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => box.current?.showPopover(), []);
  return (
    <div ref={box} popover="manual" className={`toast ${className}`} role="status" data-field-id1988={id}>
      {children}
    </div>
  );
}
