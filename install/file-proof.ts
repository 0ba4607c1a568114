import { hashFile } from "../host/files/hash-file";
import { CodedError } from "../shared/errors";

export interface ContentProof {
  readonly bytes: number;
  readonly sha256: string;
}

/** Proves a file of a package or an installation by its length and content. */
export async function fileRow1501(file: string): Promise<ContentProof> {
  const hashed = await hashFile(file);
  if (!hashed) throw new CodedError("update_local_path", "Lokale Updateeingabe ist keine reguläre Datei");
  if (hashed.changed) throw new CodedError("update_local_changed", "Lokale Updateeingabe wurde verändert");
  return { bytes: hashed.bytes, sha256: hashed.sha256 };
}
