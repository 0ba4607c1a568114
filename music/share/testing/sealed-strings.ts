import type { Desktop } from "../../../desktop/desktop";

/** Seals texts for one account; another one can't open them. */
export function sealedStrings(account = "Mira"): Desktop["strings"] {
  return {
    isAsyncEncryptionAvailable: async () => true,
    encryptStringAsync: async (text) => Buffer.from([...`${account}|${text}`].reverse().join("")),
    async decryptStringAsync(bytes) {
      const [owner, ...text] = [...bytes.toString()].reverse().join("").split("|");
      if (owner !== account) throw new Error("Sealed for somebody else");
      return { result: text.join("|"), shouldReEncrypt: false };
    },
  };
}
