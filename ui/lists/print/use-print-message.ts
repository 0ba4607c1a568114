import { useEffect, useState } from "react";

interface PrintMessage {
  text: string;
  isFailure: boolean;
}

const MESSAGE_TIME = 8000;

/** What is said of a print for a moment, and whether its list is still becoming a file: another print waits for that. */
export function usePrintMessage() {
  const [message, setMessage] = useState<PrintMessage>();
  const [isWriting, setWriting] = useState(false);

  useEffect(() => {
    if (!message) return;
    const timer = setTimeout(() => setMessage(undefined), MESSAGE_TIME);
    return () => clearTimeout(timer);
  }, [message]);

  // A long list takes a while to become a file. The word that it is there comes from the frame, in the message's place.
  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    function hear({ detail }: WindowEventMap["kf-print-started"]): void {
      setWriting(detail.saved === false);
      if (detail.saved !== undefined) setMessage(undefined);
    }
    window.addEventListener("kf-print-started", hear, { signal });
    function hearEnd(): void {
      setWriting(false);
      // Nothing is open any more, and a failure is said by the host.
      setMessage((last) => (last?.isFailure ? last : undefined));
    }
    window.addEventListener("kf-print-error", hearEnd, { signal });
    return () => listening.abort();
  }, []);

  return { message, setMessage, isWriting };
}
