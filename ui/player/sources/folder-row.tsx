import { type ReactNode, useId } from "react";
import "./sources.css";

interface FolderRowProps {
  label: ReactNode;
  /** Where the folder lies, or that there is none yet. */
  place: ReactNode;
  /** The row's field number and key. */
  field?: readonly [id: number, key: string];
  /** What can be done with the folder. */
  children?: ReactNode;
}

export function FolderRow({ children, field, label, place }: FolderRowProps) {
  const id = useId();
  return (
    <li className="list-row folder-row" data-field-id1988={field?.[0]} data-field-key1988={field?.[1]}>
      <div id={id}>
        <strong>{label}</strong>
        <span className="quiet">{place}</span>
      </div>
      {children && (
        // biome-ignore lint/a11y/useSemanticElements: the folder names the group, a legend would repeat it
        <div className="row" role="group" aria-labelledby={id}>
          {children}
        </div>
      )}
    </li>
  );
}
