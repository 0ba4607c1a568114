/**
 * The browser engine begins the local storage anew when it can't write to it, as on a full disk, and every setting lies
 * there. So a copy lies in the database, which refuses such a write instead and keeps what it has.
 */
import { isPlainRecord, sameValue } from "../../../shared/json";
import { readStored, storedTexts, whenStored, writeStored } from "../base/storage";
import type { StateDatabase } from "./state-database";

const COPY = "stored-texts";
/** Gone with everything else when the storage was begun anew. */
const MARK = "kf-storage-begun";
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
      await bringBack(state);
      const texts = storedTexts();
      if (sameValue(texts, copied)) return;
      await state.write((entries) => entries.put(COPY, texts), "Speichern abgebrochen");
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

/** What was stored since the loss is newer than the copy. */
async function bringBack(state: StateDatabase): Promise<void> {
  if (readStored(MARK) !== null) return;
  const kept = await state.read((entries) => entries.get(COPY));
  for (const [key, text] of isPlainRecord(kept) ? Object.entries(kept) : []) {
    if (typeof text === "string" && readStored(key) === null) writeStored(key, text);
  }
  writeStored(MARK, new Date().toISOString());
}
