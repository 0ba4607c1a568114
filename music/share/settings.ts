/** Keeps the link to the shared folder, sealed for the user's account on this computer. Nobody is ever told it. */
import { mkdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Desktop } from "../../desktop/desktop";
import { atomicWrite } from "../../host/files/atomic-write";
import { sha256Hex } from "../../host/files/sha256";
import { createSerialQueue } from "../../shared/async";
import { isSha256Hex } from "../../shared/checks";
import { settingsNames } from "../../shared/data-names";
import { CodedError, errorCode } from "../../shared/errors";
import { isPlainRecord } from "../../shared/json";
import type { OwnedCloudStatus1990 } from "../../shared/music";
import { sourceError3000 } from "./errors";
import { type FolderProof, isRootIdentity } from "./fixed-root";
import { type LinkSeed, seedLink, validateShare } from "./link";

export interface ShareSettings {
  readonly enabled: boolean;
  readonly configured: boolean;
  /** The link in use; empty while the folder can't be used. */
  readonly link: string;
  /** The link's digest; empty without one. */
  readonly fingerprint: string;
  /** The folder that the link has proven once. */
  readonly rootIdentity: string | undefined;
  /** Stands in the ids of the folder's files, so that those of another folder never get theirs. */
  readonly namespace: string;
  readonly seedMatches: boolean;
  /** Whether a listing that names no link can be one of this folder. */
  readonly allowLegacy: boolean;
  readonly errorCode: string | undefined;
  status(): Promise<OwnedCloudStatus1990>;
  save(value: unknown, proof: Partial<FolderProof>): Promise<OwnedCloudStatus1990>;
  /** Notes the folder that the link in use has proven; fails when it had proven another one. */
  rememberIdentity(identity: string, link: string): Promise<void>;
}

export interface ShareSettingsOptions {
  readonly userDataPath: string;
  readonly safeStorage: Desktop["strings"];
  readonly seed?: LinkSeed | undefined;
}

/** The stored form. */
interface Row {
  readonly revision?: unknown;
  readonly userOverride?: unknown;
  readonly encrypted?: unknown;
  readonly rootIdentity3000?: unknown;
  readonly namespace3000?: unknown;
}

export async function privateSourceSettings2001({
  safeStorage,
  seed,
  userDataPath,
}: ShareSettingsOptions): Promise<ShareSettings> {
  const file = join(userDataPath, settingsNames.ownerShare);
  const writes = createSerialQueue();
  let row: Row | undefined;
  let link = "";
  let prepared = "";
  let failure: string | undefined;
  let configured = seed !== undefined;
  let isSaving = false;

  const isAvailable = async () => {
    try {
      return (await safeStorage.isAsyncEncryptionAvailable()) === true;
    } catch {
      return false;
    }
  };
  const unseal = async (encrypted: unknown) =>
    (await safeStorage.decryptStringAsync(Buffer.from(String(encrypted), "base64"))).result;

  /** The sealed link, once it has proven to open again. */
  async function seal(text: string): Promise<string> {
    try {
      if (await isAvailable()) {
        const encrypted = (await safeStorage.encryptStringAsync(text)).toString("base64");
        if ((await unseal(encrypted)) === text) return encrypted;
      }
    } catch {
      // It ends as any other trouble with the protected store.
    }
    throw sourceError3000("source_storage_unavailable");
  }

  async function write(next: Row): Promise<void> {
    try {
      await mkdir(userDataPath, { recursive: true });
      await atomicWrite(file, JSON.stringify(next));
    } catch {
      throw sourceError3000("source_storage_unavailable");
    }
    row = next;
  }

  async function readRow(): Promise<void> {
    const text = await readFile(file, "utf8").catch((error) => {
      if (errorCode(error) !== "ENOENT") throw error;
    });
    if (text === undefined) return;
    configured = true;
    const stored: unknown = JSON.parse(text);
    if (!isPlainRecord(stored)) throw sourceError3000("source_settings_reenter");
    row = stored;
  }

  /** A newer seed takes the place of the link that an earlier one brought, never of one that the user entered. */
  const isReplaced = (stored: Row) =>
    seed !== undefined &&
    prepared !== "" &&
    stored.userOverride !== true &&
    stored.revision !== seed.revision &&
    seed.replaces?.includes(sha256Hex(link)) === true;

  async function open(): Promise<void> {
    try {
      prepared = seedLink(seed);
    } catch {
      failure = "source_settings_reenter";
    }
    try {
      await readRow();
    } catch {
      configured = true;
      failure = "source_settings_reenter";
    }
    if (row) {
      if (await isAvailable()) {
        try {
          link = validateShare(await unseal(row.encrypted));
          failure = undefined;
        } catch {
          failure = "source_settings_reenter";
        }
      } else failure = "source_storage_unavailable";
    } else if (!failure) link = prepared;

    if (link && (!row || isReplaced(row))) {
      const text = prepared || link;
      try {
        const encrypted = await seal(text);
        await write({ revision: seed?.revision ?? "user", userOverride: false, encrypted });
        link = text;
      } catch {
        failure = "source_storage_unavailable";
      }
    }
    if (failure) link = "";
  }

  const rootIdentity = () => (isRootIdentity(row?.rootIdentity3000) ? row.rootIdentity3000 : undefined);

  function namespace(): string {
    if (!link) return "";
    const stored = row?.namespace3000;
    if (rootIdentity() && (stored === "" || isSha256Hex(stored))) return stored;
    const isOwn = link !== prepared && (row?.userOverride === true || seed !== undefined);
    return isOwn ? sha256Hex(link) : "";
  }

  async function status(): Promise<OwnedCloudStatus1990> {
    return {
      editable: true,
      configured,
      restartRequired: false,
      ...(failure && { errorCode: failure }),
      storageAvailable: await isAvailable(),
    };
  }

  async function save(value: unknown, { identity }: Partial<FolderProof>): Promise<OwnedCloudStatus1990> {
    if (isSaving) throw new CodedError("busy", "OneDrive-Einstellung wird bereits gespeichert.");
    isSaving = true;
    try {
      const next = validateShare(value);
      const encrypted = await seal(next);
      await writes.run(async () => {
        const isSameFolder = identity !== undefined && identity === rootIdentity();
        const ownNamespace = next === prepared ? "" : sha256Hex(next);
        await write({
          revision: seed?.revision ?? row?.revision ?? "user",
          userOverride: true,
          encrypted,
          ...(identity !== undefined && {
            rootIdentity3000: identity,
            namespace3000: isSameFolder ? namespace() : ownNamespace,
          }),
        });
        link = next;
        configured = true;
        failure = undefined;
      });
      return await status();
    } finally {
      isSaving = false;
    }
  }

  function rememberIdentity(identity: string, provenLink: string): Promise<void> {
    return writes.run(async () => {
      if (!link || link !== provenLink || !row || row.rootIdentity3000 === identity) return;
      if (rootIdentity()) throw sourceError3000("onedrive_source_changed");
      await write({ ...row, rootIdentity3000: identity });
    });
  }

  await open();
  return {
    get enabled() {
      return link !== "";
    },
    get configured() {
      return configured;
    },
    get link() {
      return link;
    },
    get fingerprint() {
      return link && sha256Hex(link);
    },
    get rootIdentity() {
      return rootIdentity();
    },
    get namespace() {
      return namespace();
    },
    get seedMatches() {
      return prepared !== "" && link === prepared;
    },
    get allowLegacy() {
      return link !== "" && namespace() === "" && (link === prepared || !seed);
    },
    get errorCode() {
      return failure;
    },
    status,
    save,
    rememberIdentity,
  };
}
