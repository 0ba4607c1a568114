import { useEffect, useRef, useState } from "react";
import { errorMessage } from "../../shared/errors";
import { DiscogsOnlineError } from "../../ui/shell/base/discogs-requests";
import { useRoot } from "../../ui/shell/root/context";
import { discogsErrorText } from "../discogs/error-text";

export interface CoverTasks {
  busy: boolean;
  /** Why the last task failed, in the interface language; empty when it didn't. */
  error: string;
  /** Hands over what the work brings, unless the panel is gone or a newer task began by then. */
  run<Value>(work: () => Promise<Value>, use: (value: Value) => void): Promise<void>;
}

/** The newest task counts: whoever searches again doesn't wait for the first answer. */
export function useCoverTasks(): CoverTasks {
  const { translateText, language } = useRoot();
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState("");
  const newest = useRef<object>(undefined);
  useEffect(
    () => () => {
      newest.current = undefined;
    },
    [],
  );

  async function run<Value>(work: () => Promise<Value>, use: (value: Value) => void): Promise<void> {
    const task = {};
    newest.current = task;
    setBusy(true);
    setError("");
    try {
      const value = await work();
      if (newest.current === task) use(value);
    } catch (failure) {
      if (newest.current !== task) return;
      const isDiscogs = failure instanceof DiscogsOnlineError;
      setError(isDiscogs ? discogsErrorText(language(), failure) : translateText(errorMessage(failure)));
    }
    if (newest.current === task) setBusy(false);
  }

  return { busy, error, run };
}
