import type { Desktop } from "../desktop";

/** No protected store that could be relied on here: callers ask first and keep no secret. */
export function createStringProtection(): Desktop["strings"] {
  return {
    isEncryptionAvailable: () => false,
    encryptString: refuse,
    decryptString: refuse,
  };
}

function refuse(): never {
  throw new Error("String protection is not available on this system");
}
