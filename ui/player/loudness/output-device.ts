/** Speakers and headsets that come and go. */

declare global {
  interface AudioContext {
    /** An empty name stands for the system's own choice. */
    setSinkId(sink: string | { readonly type: "none" }): Promise<void>;
  }
}

const LOOK_MS = 1000;

async function hasOutput(): Promise<boolean> {
  const devices = await navigator.mediaDevices.enumerateDevices();
  return devices.some(({ kind }) => kind === "audiooutput");
}

/**
 * Until the signal fires, has the context sound again when there is a device after it lost its own, or began without one.
 * By itself it would stay silent. Then calls `onReturn`.
 */
export function followOutputDevice(
  context: AudioContext,
  isSilent: () => boolean,
  onReturn: () => void,
  signal: AbortSignal,
): void {
  let isWaiting = false;
  let isChanged = false;
  const noteChange = () => {
    isChanged = true;
  };
  navigator.mediaDevices.addEventListener("devicechange", noteChange, { signal });

  /** Each look wakes several processes: while nothing plays, only the news of a change is worth one. */
  async function isThereAgain(): Promise<boolean> {
    if (isSilent() && !isChanged) return false;
    isChanged = false;
    return hasOutput();
  }

  async function waitForDevice(): Promise<void> {
    do await new Promise((look) => setTimeout(look, LOOK_MS));
    while (!signal.aborted && !(await isThereAgain()));
    if (signal.aborted) return;
    // Only for another sink does the context open its device anew.
    await context.setSinkId({ type: "none" });
    await context.setSinkId("");
    onReturn();
  }

  function lose(): void {
    if (isWaiting) return;
    isWaiting = true;
    waitForDevice()
      .catch(() => undefined)
      .finally(() => {
        isWaiting = false;
      });
  }

  context.addEventListener("error", lose, { signal });
  hasOutput().then(
    (has) => {
      if (!has) lose();
    },
    () => undefined,
  );
}
