import { useEffect, useRef, useState } from "react";

export interface PanelTaskOptions {
  /** Something is edited that a task could meet. */
  blocked: boolean;
  onBusyChange(busy: boolean): void;
  failureText(error: unknown): string;
}

export interface PanelTasks {
  busy: boolean;
  /** Nothing may begin. */
  disabled: boolean;
  message: string;
  setMessage(message: string): void;
  /** Does nothing while another task runs. A failure becomes the message. */
  run(task: () => Promise<void>): Promise<void>;
  /** Whether a look in the background may happen now. */
  isIdle(): boolean;
}

/** One task at a time, for as long as the page is shown. */
export function usePanelTasks(options: PanelTaskOptions): PanelTasks {
  const [busy, setBusy] = useState(false);
  const [message, setMessage] = useState("");
  const running = useRef(false);
  const shown = useRef(false);
  const latest = useRef(options);
  latest.current = options;

  useEffect(() => {
    shown.current = true;
    return () => {
      shown.current = false;
      if (running.current) latest.current.onBusyChange(false);
    };
  }, []);

  const isIdle = () => shown.current && !running.current && !latest.current.blocked;

  return {
    busy,
    disabled: busy || options.blocked,
    message,
    setMessage,
    isIdle,
    async run(task) {
      if (!isIdle()) return;
      running.current = true;
      setBusy(true);
      setMessage("");
      latest.current.onBusyChange(true);
      try {
        await task();
      } catch (error) {
        setMessage(latest.current.failureText(error));
      } finally {
        running.current = false;
        setBusy(false);
        if (shown.current) latest.current.onBusyChange(false);
      }
    },
  };
}
