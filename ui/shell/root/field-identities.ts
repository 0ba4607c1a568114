/** Remembers which of several controls with one number got which suffix, so that each keeps it. */
import { isPlainRecord, objectOf } from "../../../shared/json";
import { readStored, writeStored } from "../base/storage";

const STORE = "kf-field-number-identities1988";
const WRITE_DELAY_MS = 300;
/** Long lists would fill the page's storage, in which the settings lie too: of their rows only the first are kept. */
const MOST_KEPT = 300;

interface FieldIdentities {
  /** The number with the suffix that belongs to this control. */
  codeOf(base: string, identity: string): string;
  /** Keeps what is new, a moment after the last call. */
  save(): void;
  /** Keeps it at once. */
  end(): void;
}

interface Slot {
  numbers: Map<string, number>;
  taken: Set<number>;
  /** No smaller number is free. */
  free: number;
}

export function readFieldIdentities(): FieldIdentities {
  const slots = new Map<string, Slot>(
    Object.entries(readObject()).map(([base, numbers]) => [base, toSlot(numbers)]),
  );
  let isChanged = false;
  let timer: number | undefined;

  function write(): void {
    timer = undefined;
    const kept = [...slots].map(([base, { numbers }]) => [
      base,
      Object.fromEntries([...numbers].filter(([, number]) => number < MOST_KEPT)),
    ]);
    if (writeStored(STORE, JSON.stringify(Object.fromEntries(kept)))) isChanged = false;
  }

  return {
    codeOf(base, identity) {
      const slot = slots.get(base) ?? toSlot(undefined);
      slots.set(base, slot);
      let number = slot.numbers.get(identity);
      if (number === undefined) {
        while (slot.taken.has(slot.free)) slot.free += 1;
        number = slot.free;
        slot.numbers.set(identity, number);
        slot.taken.add(number);
        isChanged ||= number < MOST_KEPT;
      }
      return number === 0 ? base : `${base}.${number}`;
    },
    save() {
      if (!isChanged) return;
      window.clearTimeout(timer);
      timer = window.setTimeout(write, WRITE_DELAY_MS);
    },
    end() {
      window.clearTimeout(timer);
      if (isChanged) write();
    },
  };
}

function readObject(): Record<string, unknown> {
  try {
    return objectOf(JSON.parse(readStored(STORE) ?? "{}"));
  } catch {
    return {};
  }
}

/** Whatever is no number of a suffix is given anew. */
function toSlot(stored: unknown): Slot {
  const entries = isPlainRecord(stored) ? Object.entries(stored) : [];
  const numbers = new Map(
    entries.filter(
      (entry): entry is [string, number] => Number.isSafeInteger(entry[1]) && Number(entry[1]) >= 0,
    ),
  );
  return { numbers, taken: new Set(numbers.values()), free: 0 };
}
