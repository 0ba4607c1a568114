import { useEffect, useRef, useState } from "react";
import { errorMessage, isAborted } from "../../../shared/errors";
import { useRoot } from "../../shell/root/context";

interface SpokenSearchOptions {
  onText(text: string): void;
  /** Told in the interface language; empty when nothing is known of the cause. */
  onFailure(message: string): void;
}

/** Listens for one search term at a time. Whatever a stopped or older turn hears counts no more. */
export function useSpokenSearch({ onFailure, onText }: SpokenSearchOptions) {
  const { locale, translateText, voice } = useRoot();
  const turns = useRef(0);
  const [isListening, setListening] = useState(false);

  function stop(): void {
    turns.current += 1;
    setListening(false);
    voice.stopVoiceInput();
  }

  async function listen(): Promise<void> {
    turns.current += 1;
    const turn = turns.current;
    setListening(true);
    try {
      voice.setVoiceEnabled1010(true);
      const text = (await voice.listenOnce(locale())).trim();
      if (turn === turns.current && text !== "") onText(text);
    } catch (error) {
      if (turn === turns.current && !isAborted(error)) onFailure(translateText(errorMessage(error)));
    }
    if (turn === turns.current) setListening(false);
  }

  useEffect(
    () => () => {
      turns.current += 1;
      voice.stopVoiceInput();
    },
    [voice],
  );

  return { isListening, listen, stop };
}
