import { useEffect, useRef, useState } from "react";
import { errorCode } from "../../shared/errors";
import { discogsAvailable } from "../../ui/shell/base/discogs-requests";
import { secondsToWait } from "./error-text";

interface TaskOptions {
  /** Something is edited that a task could meet. */
  blocked: boolean;
  onBusyChange(busy: boolean): void;
}

interface Tasks {
  busy: boolean;
  /** Nothing may begin: something runs, or Discogs wants to be left alone for a while. */
  disabled: boolean;
  error: unknown;
  run(task: () => Promise<void>): Promise<void>;
  /** Whether a long task may still go on. */
  mayGoOn(): boolean;
}

const CLOCK_MS = 500;

/** One task at a time, for as long as the page is shown. */
export function useTasks(options: TaskOptions): Tasks {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<unknown>();
  const [waitUntil, setWaitUntil] = useState(0);
  const [now, setNow] = useState(Date.now);
  const running = useRef(false);
  const shown = useRef(false);
  const latest = useRef(options);
  latest.current = options;
  const isWaiting = waitUntil > now;

  useEffect(() => {
    shown.current = true;
    return () => {
      shown.current = false;
      if (running.current) latest.current.onBusyChange(false);
    };
  }, []);
  useEffect(() => {
    if (!isWaiting) return undefined;
    const clock = setInterval(() => setNow(Date.now()), CLOCK_MS);
    return () => clearInterval(clock);
  }, [isWaiting]);

  async function run(task: () => Promise<void>): Promise<void> {
    const { blocked, onBusyChange } = latest.current;
    if (running.current || blocked || !discogsAvailable() || waitUntil > Date.now()) return;
    running.current = true;
    setBusy(true);
    setError(undefined);
    onBusyChange(true);
    try {
      await task();
    } catch (failure) {
      setError(failure);
      if (errorCode(failure) === "rate_limit") {
        setNow(Date.now());
        setWaitUntil(Date.now() + secondsToWait(failure) * 1000);
      }
    } finally {
      running.current = false;
      setBusy(false);
      if (shown.current) onBusyChange(false);
    }
  }

  return {
    busy,
    disabled: !discogsAvailable() || options.blocked || busy || isWaiting,
    error,
    run,
    mayGoOn: () => shown.current && !latest.current.blocked,
  };
}
