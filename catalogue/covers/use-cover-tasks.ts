import { useEffect, useRef, useState } from "react";
import { errorMessage } from "../../shared/errors";
import { DiscogsOnlineError } from "../../ui/shell/base/discogs-requests";
import { useRoot } from "../../ui/shell/root/context";
import { discogsErrorText } from "../discogs/error-text";

export interface CoverTasks {
  busy: boolean;
  /** Why the last task failed, in the interface language; empty when it didn't. */
  error: string;
  /** Whoever turns to something else knows already. */
  forgetError(): void;
  /** Hands over what the work brings, unless the panel is gone or a newer task began by then. */
  run<Value>(work: () => Promise<Value>, use: (value: Value) => void, options?: TaskOptions): Promise<void>;
}

interface TaskOptions {
  /** The editor awaits it without the panel too, so somebody has to say that it failed. */
  outlivesPanel?: boolean;
}

/** The newest task counts: whoever searches again doesn't wait for the first answer. */
export function useCoverTasks(): CoverTasks {
  const { translateText, language, showError } = useRoot();
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState("");
  const newest = useRef<object>(undefined);
  useEffect(
    () => () => {
      newest.current = undefined;
    },
    [],
  );

  async function run<Value>(
    work: () => Promise<Value>,
    use: (value: Value) => void,
    { outlivesPanel = false }: TaskOptions = {},
  ): Promise<void> {
    const task = {};
    newest.current = task;
    setBusy(true);
    setError("");
    try {
      const value = await work();
      if (newest.current === task) use(value);
    } catch (failure) {
      const isDiscogs = failure instanceof DiscogsOnlineError;
      const text = isDiscogs ? discogsErrorText(language(), failure) : translateText(errorMessage(failure));
      if (newest.current === task) setError(text);
      else if (outlivesPanel) showError(text);
    }
    if (newest.current === task) setBusy(false);
  }

  return { busy, error, forgetError: () => setError(""), run };
}
