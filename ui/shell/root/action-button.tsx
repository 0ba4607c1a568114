import { type ReactNode, type Ref, useState } from "react";
import { useRootState } from "./context";

interface ActionButtonProps {
  ref?: Ref<HTMLButtonElement>;
  id?: string;
  icon: ReactNode;
  primary?: boolean;
  /** For another reason than that something runs. */
  disabled?: boolean;
  run(): Promise<void>;
  children: ReactNode;
}

/** Shows that its own operation runs, which may take a while. */
export function ActionButton({ ref, id, icon, primary, disabled, run, children }: ActionButtonProps) {
  const busy = useRootState((state) => state.busy);
  const [running, setRunning] = useState(false);
  async function start(): Promise<void> {
    setRunning(true);
    await run();
    setRunning(false);
  }
  return (
    <button
      ref={ref}
      type="button"
      className={primary ? "primary" : undefined}
      data-field-id1988={id}
      disabled={busy || disabled}
      onClick={start}
    >
      {running ? <span className="spinner" /> : icon}
      {children}
    </button>
  );
}
