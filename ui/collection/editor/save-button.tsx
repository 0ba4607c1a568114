import { Check } from "lucide-react";
import { useRootState } from "../../shell/root/context";

export interface SaveButtonProps {
  number: number;
  label: string;
  /** What the form's key for saving does too. */
  onSave: () => void;
}

export function SaveButton({ number, label, onSave }: SaveButtonProps) {
  const busy = useRootState((state) => state.busy);
  const listening = useRootState((state) => state.listening);
  return (
    <button
      type="button"
      className="primary"
      aria-keyshortcuts="Control+S"
      data-field-id1988={number}
      disabled={busy || listening}
      onClick={onSave}
    >
      {busy ? <span className="spinner" /> : <Check aria-hidden />}
      {label}
    </button>
  );
}
