import type { ReactNode } from "react";

interface RecordMainAreaProps {
  /** What a tap on the row does; without it the row only shows. */
  onTap?: (() => void) | undefined;
  children: ReactNode;
}

/** What a row tells about its recording. */
export function RecordMainArea3100({ children, onTap }: RecordMainAreaProps) {
  if (!onTap) return <div className="row-main">{children}</div>;
  return (
    <button type="button" className="bare row-main" data-field-id1988={3591} onClick={onTap}>
      {children}
    </button>
  );
}
