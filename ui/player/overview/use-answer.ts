import { useEffect, useState } from "react";
import { musicErrorKey1500 } from "../request";

interface Answered<Answer> {
  readonly answer?: Answer;
  /** The key of the text that tells the failure. */
  readonly errorKey?: string;
  readonly isLoading: boolean;
}

/** Asks whenever the question is another one; only the answer to the newest counts. Without a question nothing is known. */
export function useAnswer<Answer>(
  ask: ((signal: AbortSignal) => Promise<Answer>) | undefined,
): Answered<Answer> {
  const [state, setState] = useState<Answered<Answer>>({ isLoading: ask !== undefined });
  useEffect(() => {
    if (!ask) {
      setState({ isLoading: false });
      return;
    }
    const controller = new AbortController();
    const { signal } = controller;
    setState({ isLoading: true });
    ask(signal).then(
      (answer) => !signal.aborted && setState({ answer, isLoading: false }),
      (error) => !signal.aborted && setState({ errorKey: musicErrorKey1500(error), isLoading: false }),
    );
    return () => controller.abort();
  }, [ask]);
  return state;
}
