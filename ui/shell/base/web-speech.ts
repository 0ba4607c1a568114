/** The browser's own listening and speaking, for a page that runs without the program around it. */

export interface WebTurn {
  abort(): void;
}

/**
 * The part of the browser's speech recognition that is used here.
 */
interface Recognition extends EventTarget {
  lang: string;
  interimResults: boolean;
  continuous: boolean;
  start(): void;
  abort(): void;
}

interface RecognitionEvents {
  result: { results: ArrayLike<ArrayLike<{ transcript: string }>> };
  error: { error: string };
  end: object;
}

/**
 * Browsers offer the constructor under its plain name, with a prefix, or not at all.
 */
type RecognitionWindow = Partial<
  Record<"SpeechRecognition" | "webkitSpeechRecognition", new () => Recognition>
>;

interface WebTurnOptions<Answer> {
  onEnd(answer: Answer): void;
  /** Told with a code of speech failures. */
  onFailure(code: string): void;
}

/**
 * Browser codes that have another name here; others are passed on unchanged.
 */
const RECOGNITION_CODES: Partial<Record<string, string>> = {
  "not-allowed": "permission",
  "no-speech": "no-match",
};

/** Listens for one phrase. */
export function listenInBrowser(
  locale: string,
  { onEnd, onFailure }: WebTurnOptions<string>,
): WebTurn | undefined {
  const { SpeechRecognition, webkitSpeechRecognition } = window as RecognitionWindow;
  const Recognizer = SpeechRecognition ?? webkitSpeechRecognition;
  if (!Recognizer) {
    // Told before the function returns, so the caller's turn must already be set up.
    onFailure("unavailable");
    return undefined;
  }
  const recognition = new Recognizer();
  Object.assign(recognition, { lang: locale, interimResults: false, continuous: false });
  const on = <Name extends keyof RecognitionEvents>(
    name: Name,
    listener: (event: RecognitionEvents[Name]) => void,
  ) => recognition.addEventListener(name, (event) => listener(event as Event & RecognitionEvents[Name]));
  // Takes the first alternative of the first result; without one the answer is empty, which the
  // caller treats as nothing recognised.
  on("result", ({ results }) => onEnd(results[0]?.[0]?.transcript ?? ""));
  on("error", ({ error }) => onFailure(RECOGNITION_CODES[error] ?? error));
  // The end follows results and errors as well. The caller has to ignore it then; it counts only
  // when nothing else was reported.
  on("end", () => onFailure("no-match"));
  try {
    recognition.start();
  } catch {
    onFailure("start");
  }
  return recognition;
}

/**
 * Unlike recognition codes, those not listed here become the general "tts".
 */
const SPEECH_CODES: Partial<Record<string, string>> = {
  canceled: "aborted",
  interrupted: "aborted",
  "language-unavailable": "tts-language",
  "voice-unavailable": "tts-language",
};

export function speakInBrowser(
  text: string,
  locale: string,
  { onEnd, onFailure }: WebTurnOptions<void>,
): WebTurn | undefined {
  if (!("speechSynthesis" in window)) {
    onFailure("tts-unavailable");
    return undefined;
  }
  const utterance = new SpeechSynthesisUtterance(text);
  Object.assign(utterance, { lang: locale, rate: 0.95 });
  utterance.addEventListener("end", () => onEnd());
  utterance.addEventListener("error", ({ error }) => onFailure(SPEECH_CODES[error] ?? "tts"));
  try {
    speechSynthesis.speak(utterance);
  } catch {
    onFailure("tts");
  }
  // `cancel` empties the page's whole speech queue, not just this utterance.
  return { abort: () => speechSynthesis.cancel() };
}
