import type { ReactNode } from "react";
import { PHOTO_TYPES } from "./photos/photo-pictures";
import "./file-button.css";

interface FileButtonProps {
  /** The number of the label; its chooser carries the next one. */
  number: number;
  icon: ReactNode;
  label: string;
  /** Takes the picture with the camera, where the system has one for that. */
  camera?: boolean;
  disabled: boolean;
  onFile(file: File): void;
}

/** Looks like every button, and lets a person choose a picture. */
export function FileButton({ number, icon, label, camera = false, disabled, onFile }: FileButtonProps) {
  return (
    <label className="button flat file-button" data-field-id1988={number}>
      {icon}
      {label}
      <input
        type="file"
        className="visually-hidden"
        accept={PHOTO_TYPES}
        capture={camera ? "environment" : undefined}
        data-field-id1988={number + 1}
        disabled={disabled}
        onChange={({ currentTarget }) => {
          const [file] = currentTarget.files ?? [];
          // The same file may be chosen again.
          currentTarget.value = "";
          if (file) onFile(file);
        }}
      />
    </label>
  );
}
