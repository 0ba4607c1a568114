/** Finds out which drives and OneDrive accounts this computer has, without a word over the network. */
import { win32 } from "node:path";
import { sha256Hex } from "../../host/files/sha256";
import { queryPowerShell } from "../../host/processes/powershell";
import { isPlainRecord } from "../../shared/json";
import type { DetectedSource1980, MusicSourceKind } from "../../shared/music";
import {
  classifySource1980,
  type DriveRow,
  folderKey,
  isOneDriveMusicFolder3000,
  musicFolderOf,
} from "./one-drive-folders";

interface OneDriveAccount {
  /** The folder that the account keeps in step. */
  readonly root: string;
  readonly cid: string | null;
}

export interface SourceDiscovery {
  /** Asks Windows, once in the program's life. Until then only the environment's accounts are known. */
  load(): Promise<void>;
  kind(path: string): MusicSourceKind;
  oneDriveRoots(): string[];
  /** Whether the path is an account's music folder. */
  validOneDriveRoot(path: string): boolean;
  /** The account whose music folder the path is. */
  accountFor(path: string): OneDriveAccount | null;
  /** Folders that may be offered as sources, whether they exist or not. */
  candidates(): DetectedSource1980[];
}

interface SourceDiscoveryOptions {
  env?: NodeJS.ProcessEnv;
  driveReader?: () => Promise<unknown>;
  accountReader?: () => Promise<unknown>;
}

const MOST_DRIVES = 26;

export const DRIVES_SCRIPT = `
ConvertTo-Json -Compress -InputObject @(
  [System.IO.DriveInfo]::GetDrives() | ForEach-Object {
    [PSCustomObject]@{ path = $_.Name; kind = $_.DriveType.ToString() }
  }
)`;

export const ACCOUNTS_SCRIPT = `
$accounts = 'HKCU:\\Software\\Microsoft\\OneDrive\\Accounts'
ConvertTo-Json -Compress -InputObject @(
  Get-ChildItem -LiteralPath $accounts -ErrorAction SilentlyContinue | ForEach-Object {
    [PSCustomObject]@{ root = $_.GetValue('UserFolder'); cid = $_.GetValue('cid') }
  }
)`;

async function queryRows(script: string): Promise<unknown> {
  return process.platform === "win32" ? queryPowerShell(script) : [];
}

/** The rows of an answer; whatever else a query brings, and a failed one, is none. */
async function rowsOf(query: () => Promise<unknown>): Promise<Record<string, unknown>[]> {
  const rows = await query().catch(() => []);
  return Array.isArray(rows) ? rows.filter(isPlainRecord) : [];
}

export function readOneDriveAccounts3000(): Promise<Record<string, unknown>[]> {
  return rowsOf(() => queryRows(ACCOUNTS_SCRIPT));
}

function isAccountFolder(root: unknown): root is string {
  return (
    typeof root === "string" &&
    /^[a-z]:[\\/]/i.test(root) &&
    !root.split(/[\\/]/).some((part) => part === "." || part === "..")
  );
}

function isDrive(row: Record<string, unknown>): row is Record<string, unknown> & DriveRow {
  return typeof row.path === "string" && /^[a-z]:[\\/]$/i.test(row.path) && typeof row.kind === "string";
}

export function createSourceDiscovery1980({
  env = process.env,
  driveReader = () => queryRows(DRIVES_SCRIPT),
  accountReader = readOneDriveAccounts3000,
}: SourceDiscoveryOptions = {}): SourceDiscovery {
  let drives: readonly DriveRow[] = [];
  const accounts = new Map<string, OneDriveAccount>();
  let loading: Promise<void> | undefined;

  function addAccount(root: unknown, cid?: unknown): void {
    if (!isAccountFolder(root)) return;
    const key = folderKey(root);
    const isCid = typeof cid === "string" && /^[0-9a-f]{16}$/i.test(cid);
    accounts.set(key, {
      root: win32.normalize(root),
      cid: isCid ? cid.toLowerCase() : (accounts.get(key)?.cid ?? null),
    });
  }

  async function load(): Promise<void> {
    const [driveRows, accountRows] = await Promise.all([rowsOf(driveReader), rowsOf(accountReader)]);
    drives = driveRows.filter(isDrive).slice(0, MOST_DRIVES);
    for (const { cid, root } of accountRows) addAccount(root, cid);
  }

  const oneDriveRoots = () => [...accounts.values()].map(({ root }) => root);
  const validOneDriveRoot = (path: string) => isOneDriveMusicFolder3000(path, oneDriveRoots());

  for (const name of ["OneDrive", "OneDriveConsumer", "OneDriveCommercial"]) addAccount(env[name]);

  return {
    load() {
      loading ??= load();
      return loading;
    },
    kind: (path) => classifySource1980(path, { oneDrivePaths: oneDriveRoots(), drives }),
    oneDriveRoots,
    validOneDriveRoot,
    accountFor(path) {
      const key = folderKey(path);
      const account = [...accounts.values()].find(({ root }) => folderKey(musicFolderOf(root)) === key);
      return (validOneDriveRoot(path) && account) || null;
    },
    candidates() {
      const found = new Map<string, DetectedSource1980>();
      const offer = (kind: DetectedSource1980["kind"], path: string) => {
        const key = folderKey(path);
        if (!found.has(key)) found.set(key, { id: candidateId(kind, key), kind, path });
      };
      for (const root of oneDriveRoots()) offer("onedrive", musicFolderOf(root));
      for (const { kind, path } of drives) if (kind === "Network") offer("smb", path);
      return [...found.values()];
    },
  };
}

function candidateId(kind: string, key: string): string {
  const digest = sha256Hex(`${kind}\0${key}`);
  return `source1980-${digest.slice(0, 16)}`;
}
