import type { ReactNode } from "react";
import "./sources.css";

interface FolderRowProps {
  label: ReactNode;
  /** Where the folder lies, or that there is none yet. */
  place: ReactNode;
  /** What can be done with the folder. */
  children?: ReactNode;
}

export function FolderRow({ children, label, place }: FolderRowProps) {
  return (
    <li className="list-row folder-row">
      <div>
        <strong>{label}</strong>
        <span className="quiet">{place}</span>
      </div>
      {children && <div className="row">{children}</div>}
    </li>
  );
}
