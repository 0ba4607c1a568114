/*
 * Encrypts and decrypts texts with AES-256-GCM under a key hashed from the account string alone.
 */
import { createCipheriv, createDecipheriv, createHash, randomBytes } from "node:crypto";
import type { Desktop } from "../desktop";

const CIPHER = "aes-256-gcm";
const [IV_BYTES, PROOF_BYTES] = [12, 16];

/** Seals texts as Windows does: only the account that sealed one can open it. */
export function accountStrings(account: string): Desktop["strings"] {
  const key = createHash("sha256").update(account).digest();
  return {
    isAsyncEncryptionAvailable: async () => true,
    async encryptStringAsync(text) {
      const iv = randomBytes(IV_BYTES);
      const cipher = createCipheriv(CIPHER, key, iv);
      // The tag can be read only after final(). Decryption cuts by length: 5 bytes of text give 12
      // + 5 + 16 = 33.
      return Buffer.concat([iv, cipher.update(text), cipher.final(), cipher.getAuthTag()]);
    },
    async decryptStringAsync(bytes) {
      const decipher = createDecipheriv(CIPHER, key, bytes.subarray(0, IV_BYTES), {
        authTagLength: PROOF_BYTES,
      });
      decipher.setAuthTag(bytes.subarray(-PROOF_BYTES));
      // With another account's key or changed bytes, final() throws and the promise rejects.
      const text = Buffer.concat([decipher.update(bytes.subarray(IV_BYTES, -PROOF_BYTES)), decipher.final()]);
      return { result: text.toString(), shouldReEncrypt: false };
    },
  };
}
