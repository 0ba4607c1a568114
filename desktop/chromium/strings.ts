import type { Desktop } from "../desktop";

/** No protected store that could be relied on here: callers ask first and keep no secret. */
export function createStringProtection(): Desktop["strings"] {
  return {
    isAsyncEncryptionAvailable: async () => false,
    encryptStringAsync: refuse,
    decryptStringAsync: refuse,
  };
}

async function refuse(): Promise<never> {
  throw new Error("String protection is not available on this system");
}
