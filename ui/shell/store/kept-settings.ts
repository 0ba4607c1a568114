/**
 * The browser engine begins the local storage anew when it can't write to it, as on a full disk, and every setting lies
 * there. So a copy lies in the database, which refuses such a write instead and keeps what it has.
 */
import { isPlainRecord, sameValue } from "../../../shared/json";
import { readStored, storedTexts, whenStored, writeStored } from "../base/storage";
import type { StateDatabase } from "./state-database";

const COPY = "stored-texts";
/** Counts the copies, in the local storage and in the copy alike: the one with the higher number is newer. */
const MARK = "kf-storage-copies";
const WRITE_DELAY_MS = 1000;
/** By then a full disk may have room again. */
const RETRY_MS = 60_000;

/** Brings back what the local storage has lost, and keeps the copy up to date until the returned function is called. */
export async function keepSettings(state: StateDatabase): Promise<() => void> {
  await bringBack(state);
  let copied: unknown;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let retry: ReturnType<typeof setTimeout> | undefined;

  async function copy(): Promise<void> {
    timer = undefined;
    clearTimeout(retry);
    try {
      if (readStored(MARK) === null) await bringBack(state);
      const { [MARK]: mark, ...texts } = storedTexts();
      if (sameValue(texts, copied)) return;
      const next = String(numberOf(mark) + 1);
      // First here: what the local storage brings to the disk together with this number is all that the copy holds.
      writeStored(MARK, next);
      await state.write((entries) => entries.put(COPY, { ...texts, [MARK]: next }), "Speichern abgebrochen");
      copied = texts;
    } catch {
      retry = setTimeout(plan, RETRY_MS);
    }
  }

  const plan = () => {
    timer ??= setTimeout(copy, WRITE_DELAY_MS);
  };
  const stop = whenStored(plan);
  plan();
  return () => {
    stop();
    clearTimeout(timer);
    clearTimeout(retry);
  };
}

/**
 * A storage that was begun anew gets what it lacks: all else was stored since. One that only came to the disk too late, as in
 * a power cut or a backup, is older than the copy as a whole.
 */
async function bringBack(state: StateDatabase): Promise<void> {
  const kept = await state.read((entries) => entries.get(COPY));
  if (!isPlainRecord(kept)) return;
  const mark = readStored(MARK);
  if (mark !== null && numberOf(mark) >= numberOf(kept[MARK])) return;
  for (const [key, text] of Object.entries(kept)) {
    if (typeof text === "string" && (mark !== null || readStored(key) === null)) writeStored(key, text);
  }
}

const numberOf = (mark: unknown) => Number(mark) || 0;
