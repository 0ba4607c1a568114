/** The link to the shared folder: what may be one, and the one that an owner's setup carries. */
import { createDecipheriv } from "node:crypto";
import { LONGEST_SHARE_LINK } from "../../shared/service-addresses";
import { sourceError3000 } from "./errors";
import { isLinkHost, isPlainAddress } from "./requests";

/** An owner's link, sealed, with what it takes to open it: whoever can read the setup can read the link. */
export interface LinkSeed {
  readonly key: string;
  readonly iv: string;
  /** The link, followed by 16 bytes that prove it. */
  readonly ciphertext: string;
  /** Names this edition of the seed. */
  readonly revision: string;
  /** Digests of earlier links that this one may replace. */
  readonly replaces?: readonly string[];
  /** Digest of the listing that comes with the seed. */
  readonly inventory?: string;
}

const PROOF_BYTES = 16;

export function validateShare(value: unknown): string {
  const link = typeof value === "string" ? value.trim() : "";
  const isPlain = link !== "" && link.length <= LONGEST_SHARE_LINK && !/[\0-\x20\x7f]/.test(link);
  if (!isPlain || !URL.canParse(link)) throw sourceError3000("onedrive_link_invalid");
  const url = new URL(link);
  if (!isPlainAddress(url) || link.includes("#") || !isLinkHost(url.hostname)) {
    throw sourceError3000("onedrive_link_invalid");
  }
  return link;
}

export function openSeed({ ciphertext, iv, key }: LinkSeed): string {
  const sealed = Buffer.from(ciphertext, "base64");
  const decipher = createDecipheriv("aes-256-gcm", Buffer.from(key, "base64"), Buffer.from(iv, "base64"), {
    authTagLength: PROOF_BYTES,
  });
  decipher.setAuthTag(sealed.subarray(-PROOF_BYTES));
  return decipher.update(sealed.subarray(0, -PROOF_BYTES), undefined, "utf8") + decipher.final("utf8");
}

/** The seed's link; empty without a seed. */
export function seedLink(seed: LinkSeed | undefined): string {
  return seed ? validateShare(openSeed(seed)) : "";
}
