/**
 * Which file and print operations run. The host's answers to them carry no request id, so there is only one of each
 * kind at a time in a page.
 */
export interface BusyFlags {
  fileOutputBusy: boolean;
  filePickerBusy: boolean;
  printFrameBusy: boolean;
}

export function createBusyFlags(): BusyFlags {
  return { fileOutputBusy: false, filePickerBusy: false, printFrameBusy: false };
}

/** Runs an operation, or fails at once while one of its kind runs, which goes on undisturbed. */
export async function runAlone<Value>(
  flags: BusyFlags,
  flag: keyof BusyFlags,
  refusal: () => Error,
  operation: () => Promise<Value>,
): Promise<Value> {
  if (flags[flag]) throw refusal();
  flags[flag] = true;
  try {
    return await operation();
  } finally {
    flags[flag] = false;
  }
}
