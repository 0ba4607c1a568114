/** Everything that listens or speaks in the page: one dictation turn and one speech output at a time. */
import { ABORTED, CodedError, DISK_FULL } from "../../../shared/errors";
import { readAppInfo } from "./bridge";
import { readStored, writeStored } from "./storage";
import { listenInBrowser, speakInBrowser, type WebTurn } from "./web-speech";

const SWITCH_KEY = "kf-voice-goodie-1010";
/**
 * Milliseconds a dictation may take. The limit is lifted once the word for stopping was heard.
 */
const LISTEN_LIMIT = 75_000;
const SWITCHED_OFF = "Das Sprachmodul ist ausgeschaltet.";

/** The word "Abbruch" was said in place of an answer; two taps confirm it. */
export interface VoiceCancelRequest {
  /**
   * The id of the dictation that heard the word; `confirmVoiceCancel` must be given the same one.
   */
  requestId: string;
  /** The locale in which the turn listened. */
  lang: string;
  /**
   * 1 until the first tap, 2 while the second is awaited.
   */
  stage: 1 | 2;
}

export interface Voice {
  /** Whether this system can listen and speak at all. */
  readonly available: boolean;
  /** The user's switch on this computer; off until they turn it on. */
  isVoiceEnabled1010(): boolean;
  /** Throws when the storage refuses. */
  setVoiceEnabled1010(on: boolean): void;
  /** One spoken answer, untrimmed and never empty. A stopped turn fails with the message "aborted". */
  listenOnce(locale: string): Promise<string>;
  /** Settles when the text has been spoken. */
  speakText(text: string, locale: string): Promise<void>;
  stopVoiceInput(): void;
  stopVoiceOutput(): void;
  /** Silences speech and ends the program. */
  closeApplication(): void;
  /**
   * Gives the same object until the request changes; each stage is a new object.
   */
  pendingVoiceCancel(): VoiceCancelRequest | undefined;
  subscribeVoiceCancel(listener: () => void): () => void;
  /**
   * "stale" means that no running dictation waits under this id, "armed" that one more tap is
   * needed, "confirmed" that everything was stopped.
   */
  confirmVoiceCancel(requestId: string): "stale" | "armed" | "confirmed";
}

declare global {
  interface WindowEventMap {
    "kf-voice-goodie": CustomEvent<{ enabled: boolean }>;
    "kf-voice-abort-request": CustomEvent<VoiceCancelRequest>;
    "kf-voice-abort-cleared": CustomEvent<{ requestId: string }>;
  }
}

/** A running dictation or speech output. */
interface Turn {
  abort(): void;
}

/**
 * Keeps the running turns in its closure. A turn is a promise plus an entry in `dictation` or
 * `speech`; the host or, without one, the browser reports its outcome. Whatever the outcome, it
 * passes through the turn's own `end`, which clears the timer, the listeners and the entry.
 */
export function createVoice(): Voice {
  // Only an explicit `false` rules speech out; a host that says nothing about it, or no host,
  // counts as able.
  const available = readAppInfo()?.speech !== false;
  const cancelListeners = new Set<() => void>();
  let dictation: Turn | undefined;
  let speech: Turn | undefined;
  // The browser's handles are kept apart from the turns, because a turn that has already failed,
  // for example by timeout, may still have to be silenced.
  let webDictation: WebTurn | undefined;
  let webSpeech: WebTurn | undefined;
  let pendingCancel: VoiceCancelRequest | undefined;
  let requests = 0;

  window.addEventListener("kf-voice-goodie", silenceWhenOff);
  // Browsers send storage events to the other pages of the same origin, not to the one that wrote.
  // Switching off elsewhere is therefore announced here again, which also silences this page's
  // turns.
  window.addEventListener("storage", ({ key }) => {
    if (key === SWITCH_KEY && !isVoiceEnabled1010()) announceSwitch(false);
  });

  function isVoiceEnabled1010(): boolean {
    return available && readStored(SWITCH_KEY) === "1";
  }

  function silenceWhenOff(): void {
    // Reads the stored switch and not the event's detail, so the new value has to be stored before
    // the event is sent.
    if (isVoiceEnabled1010()) return;
    stopVoiceInput();
    stopVoiceOutput();
  }

  function newRequestId(): string {
    requests += 1;
    // The counter keeps two ids apart that are made within the same millisecond.
    return `${Date.now()}-${requests}`;
  }

  async function listenOnce(locale: string): Promise<string> {
    // The earlier turn fails with "aborted" before the new one takes its entry, even if the switch
    // turns out to be off.
    stopVoiceInput();
    if (!isVoiceEnabled1010()) throw new Error(SWITCHED_OFF);
    const id = newRequestId();
    return new Promise((resolve, reject) => {
      // Aborting its signal removes the turn's window listeners and also marks the turn as over
      // for callbacks that come late.
      const waiting = new AbortController();
      const { signal } = waiting;
      const turn = { abort: () => fail("aborted") };
      let cancelHeard = false;
      const timer = setTimeout(() => {
        // Failing comes first, so that whatever stopping the microphone sets off meets a finished
        // turn and the error remains "timeout".
        fail("timeout");
        silenceInput();
      }, LISTEN_LIMIT);

      function end(): void {
        clearTimeout(timer);
        waiting.abort();
        // Clears only what belongs to this turn, so a late end can't wipe the entry of a newer
        // one.
        if (dictation === turn) dictation = undefined;
        if (pendingCancel?.requestId === id) setPendingCancel(undefined);
      }
      function fail(code: string): void {
        end();
        reject(speechError(code));
      }

      function hear(text: string): void {
        // The browser's callbacks aren't bound to the signal, so a result for a finished turn has
        // to be turned away here.
        if (signal.aborted || cancelHeard) return;
        if (isSpokenCancel(text)) {
          // The turn now waits for the person's two taps, however long they take.
          cancelHeard = true;
          clearTimeout(timer);
          setPendingCancel({ requestId: id, lang: locale, stage: 1 });
        } else if (text === "") {
          fail("no-match");
        } else {
          end();
          resolve(text);
        }
      }
      function failUnheard(code: string): void {
        // Recognition may well end while the taps are awaited. Without the second check that end
        // would fail the turn and take the question away.
        if (!signal.aborted && !cancelHeard) fail(code);
      }

      // Set before anything starts: a start can fail at once, and `end` must then find this entry,
      // or a dead turn would stay behind.
      dictation = turn;
      if (!window.KFNative) {
        webDictation = listenInBrowser(locale, { onEnd: hear, onFailure: failUnheard });
        return;
      }
      const start = window.KFNative.startListeningRequest;
      if (!start) return fail("unavailable");
      // Both listeners are in place before `start` is called, so an event sent during that call
      // isn't missed.
      window.addEventListener(
        "kf-speech",
        ({ detail }) => {
          if (detail.requestId === id) hear(detail.text);
        },
        { signal },
      );
      window.addEventListener(
        "kf-speech-error",
        ({ detail }) => {
          // Dictation and output share this event. A fault is left to the output if either its
          // source or the beginning of its code says "tts".
          const meant = detail.requestId === id && detail.source !== "tts" && !detail.code.startsWith("tts");
          if (meant) failUnheard(detail.code);
        },
        { signal },
      );
      try {
        start(locale, id);
      } catch {
        fail("start");
      }
    });
  }

  async function speakText(text: string, locale: string): Promise<void> {
    // Ends an earlier output and any dictation before anything is checked, so both stop even for
    // an empty text.
    stopVoiceOutput();
    stopVoiceInput();
    if (!isVoiceEnabled1010()) throw new Error(SWITCHED_OFF);
    if (text === "") return;
    const id = newRequestId();
    return new Promise((resolve, reject) => {
      const waiting = new AbortController();
      const { signal } = waiting;
      const turn = { abort: () => fail("aborted") };
      // Allows 150 ms a character, within 15 to 120 seconds: 40 characters come to 6 seconds and
      // get 15, 400 get 60, and 1,000 come to 150 and get 120.
      const timer = setTimeout(
        () => {
          fail("tts-timeout");
          silenceOutput();
        },
        Math.max(15_000, Math.min(120_000, 150 * text.length)),
      );

      function end(): void {
        clearTimeout(timer);
        waiting.abort();
        if (speech === turn) speech = undefined;
      }
      function fail(code: string): void {
        end();
        reject(speechError(code, "tts"));
      }

      function finish(): void {
        end();
        resolve();
      }

      speech = turn;
      if (!window.KFNative) {
        const onFailure = (code: string) => !signal.aborted && fail(code);
        webSpeech = speakInBrowser(text, locale, { onEnd: finish, onFailure });
        return;
      }
      const start = window.KFNative.speakRequest;
      if (!start) return fail("tts-unavailable");
      window.addEventListener(
        "kf-speech-end",
        ({ detail }) => {
          if (detail.requestId === id) finish();
        },
        { signal },
      );
      window.addEventListener(
        "kf-speech-error",
        ({ detail }) => {
          // An unlisted code still reaches the caller, with the general message for failed output.
          if (detail.requestId === id && detail.source !== "recognition") fail(detail.code);
        },
        { signal },
      );
      try {
        start(text, locale, id);
      } catch {
        fail("tts");
      }
    });
  }

  function stopVoiceInput(): void {
    // The waiting promise is rejected first; then host and browser are silenced, even when no turn
    // is known.
    dictation?.abort();
    silenceInput();
  }

  function stopVoiceOutput(): void {
    speech?.abort();
    silenceOutput();
  }

  function silenceInput(): void {
    // Each step is tried on its own, so a host that throws doesn't keep the browser's recognition
    // running.
    tryQuietly(() => window.KFNative?.stopListening?.());
    tryQuietly(() => webDictation?.abort());
    webDictation = undefined;
  }

  function silenceOutput(): void {
    tryQuietly(() => window.KFNative?.stopSpeaking?.());
    tryQuietly(() => webSpeech?.abort());
    webSpeech = undefined;
  }

  function setPendingCancel(next: VoiceCancelRequest | undefined): void {
    const last = pendingCancel;
    // Stored before anyone is told, so a listener that calls `pendingVoiceCancel` gets the new
    // state.
    pendingCancel = next;
    // Goes through a copy, so listeners may subscribe or unsubscribe while they are being called.
    for (const listener of [...cancelListeners]) listener();
    if (next) window.dispatchEvent(new CustomEvent("kf-voice-abort-request", { detail: next }));
    else if (last) {
      const detail = { requestId: last.requestId };
      window.dispatchEvent(new CustomEvent("kf-voice-abort-cleared", { detail }));
    }
  }

  return {
    available,
    isVoiceEnabled1010,
    setVoiceEnabled1010(on) {
      // If storing fails, nothing is announced and running turns go on.
      if (!writeStored(SWITCH_KEY, on ? "1" : "0")) {
        throw new Error(DISK_FULL);
      }
      announceSwitch(on);
    },
    listenOnce,
    speakText,
    stopVoiceInput,
    stopVoiceOutput,
    closeApplication() {
      stopVoiceInput();
      stopVoiceOutput();
      if (window.KFNative?.closeApp) window.KFNative.closeApp();
      else window.close();
    },
    pendingVoiceCancel: () => pendingCancel,
    subscribeVoiceCancel(listener) {
      cancelListeners.add(listener);
      return () => cancelListeners.delete(listener);
    },
    confirmVoiceCancel(requestId) {
      if (pendingCancel?.requestId !== requestId || !dictation) return "stale";
      if (pendingCancel.stage === 1) {
        // Makes a new object and announces it, so subscribers and the window event both learn of
        // stage 2.
        setPendingCancel({ ...pendingCancel, stage: 2 });
        return "armed";
      }
      // Rejects the dictation with "aborted"; its `end` also clears the pending request, so a
      // further tap is "stale".
      stopVoiceInput();
      stopVoiceOutput();
      return "confirmed";
    },
  };
}

/** What the codes of a failed dictation or output mean to the user; "aborted" is never shown. */
const speechErrorMessages: ReadonlyMap<string, string> = new Map([
  ["permission", "Mikrofonzugriff wurde nicht erlaubt."],
  ["unavailable", "Spracherkennung ist auf diesem Gerät nicht verfügbar."],
  ["network", "Die Spracherkennung benötigt eine funktionierende Verbindung."],
  ["no-match", "Keine Sprache erkannt. Bitte erneut versuchen."],
  ["timeout", "Die Spracherkennung hat zu lange gedauert. Bitte erneut versuchen."],
  ["busy", "Die Spracherkennung ist noch beschäftigt. Bitte erneut versuchen."],
  ["language", "Die gewählte Sprache ist für die Spracherkennung nicht verfügbar."],
  ["audio", "Das Mikrofon konnte nicht verwendet werden."],
  ["inactive", "Die Spracheingabe wurde unterbrochen. Bitte erneut starten."],
  ["interrupted", "Die Spracheingabe wurde unterbrochen. Bitte erneut starten."],
  ["tts-language", "Die gewählte Stimme ist auf diesem Gerät nicht verfügbar."],
  ["tts-unavailable", "Sprachausgabe ist auf diesem Gerät nicht verfügbar."],
  ["tts-timeout", "Die Sprachausgabe hat zu lange gedauert. Bitte erneut versuchen."],
  ["tts-interrupted", "Die Sprachausgabe wurde unterbrochen. Bitte erneut starten."],
  ["tts", "Die Sprachausgabe ist fehlgeschlagen."],
  ["start", "Die Spracherkennung konnte nicht gestartet werden."],
  ["recognition", "Die Spracherkennung ist fehlgeschlagen."],
  ["aborted", ABORTED],
  ["cancelled", ABORTED],
]);

/**
 * Keeps the original code on the error and borrows only the message: "odd" gets the text of
 * "recognition".
 */
function speechError(code: string, fallbackCode = "recognition"): CodedError {
  const message = speechErrorMessages.get(code) ?? speechErrorMessages.get(fallbackCode);
  return new CodedError(code, message ?? "");
}

/** The German word ends a dictation in every interface language. */
function isSpokenCancel(text: string): boolean {
  // The word must stand alone, apart from punctuation and spaces: "Abbruch!" counts, "Abbruch der
  // Reise" is an ordinary answer. NFKC turns full-width letters into plain ones first.
  return /^[\p{P}\p{Z}\s]*abbruch[\p{P}\p{Z}\s]*$/iu.test(text.normalize("NFKC"));
}

function announceSwitch(enabled: boolean): void {
  // Listeners run before this returns, so after switching off the turns have already been aborted.
  window.dispatchEvent(new CustomEvent("kf-voice-goodie", { detail: { enabled } }));
}

function tryQuietly(operation: () => void): void {
  try {
    operation();
  } catch {
    // Speech that can't be stopped must not stop its caller.
  }
}
