/** Music folders by the volume on which they lie, so that they are found again under another drive letter. */
import { stat } from "node:fs/promises";
import { win32 } from "node:path";
import { queryPowerShell } from "../../host/processes/powershell";
import { objectOf } from "../../shared/json";

export interface WindowsVolume {
  /** The volume's own path, which stays the same whatever letter it gets. */
  readonly id: string;
  readonly drive: string;
}

/** Where a folder lies, whatever letter its drive has. */
export interface VolumeIdentity {
  readonly volumeId: string;
  readonly relative: string;
  /** The volume's number in its file system, which can be read without asking another program. */
  readonly serial?: number;
}

const MOST_VOLUMES = 64;
const LONGEST_PATH = 32760;
const MOST_OUTPUT = 1024 * 1024;
const volumePath = /^\\\\\?\\Volume\{[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}\}\\$/i;

// Removable and fixed drives, the only ones that keep their volume.
export const VOLUMES_SCRIPT = `
$ErrorActionPreference = 'Stop'
ConvertTo-Json -Compress -InputObject @(
  Get-CimInstance -ClassName Win32_Volume -Filter 'DriveType = 2 OR DriveType = 3' |
    Where-Object { $_.DriveLetter -and $_.DeviceID } |
    ForEach-Object { [PSCustomObject]@{ drive = $_.DriveLetter; id = $_.DeviceID } }
)`;

export async function readWindowsVolumes(): Promise<WindowsVolume[]> {
  return validateVolumes(await queryPowerShell(VOLUMES_SCRIPT, { maxBuffer: MOST_OUTPUT }));
}

/** The number of the volume that a folder's drive letter stands for now; nothing when none is there. */
export async function readVolumeSerial(folder: string): Promise<number | undefined> {
  const status = await stat(folder.slice(0, 3), { bigint: true }).catch(() => undefined);
  // Some versions of Node give more than the 32 bits that every file system has.
  return status && Number(BigInt.asUintN(32, status.dev));
}

/** Refuses an inventory that is ambiguous as a whole, so that it never moves a folder. */
export function validateVolumes(value: unknown): WindowsVolume[] {
  if (!Array.isArray(value) || value.length > MOST_VOLUMES) throw new Error("Invalid volume inventory");
  const volumes = value.map(checkedVolume);
  for (const key of ["id", "drive"] as const) {
    if (new Set(volumes.map((volume) => volume[key])).size < volumes.length) {
      throw new Error("Ambiguous volume inventory");
    }
  }
  return volumes;
}

function checkedVolume(entry: unknown): WindowsVolume {
  const { drive, id } = objectOf(entry);
  const isVolume =
    typeof id === "string" && volumePath.test(id) && typeof drive === "string" && /^[a-z]:$/i.test(drive);
  if (!isVolume) throw new Error("Invalid volume identity");
  return { id: id.toLowerCase(), drive: drive.toUpperCase() };
}

/** The identity of a folder; nothing where its drive has none, as on the network. */
export function identifyRoot(folder: unknown, inventory: readonly WindowsVolume[]): VolumeIdentity | null {
  if (typeof folder !== "string" || !/^[a-z]:[\\/]/i.test(folder)) return null;
  const path = win32.normalize(folder);
  const volume = inventory.find(({ drive }) => drive === path.slice(0, 2).toUpperCase());
  const relative = path.slice(3);
  if (!volume || relative.split("\\").includes("..") || /[\0\r\n]/.test(relative)) return null;
  return { volumeId: volume.id, relative };
}

/** The folder under the letter that its volume has now. The identity may come from a file, so it is checked. */
export function relocateRoot(identity: unknown, inventory: readonly WindowsVolume[]): string | null {
  const { relative, volumeId } = objectOf(identity);
  if (typeof volumeId !== "string" || !volumePath.test(volumeId)) return null;
  if (typeof relative !== "string" || relative.length > LONGEST_PATH || /[\0\r\n:]/.test(relative))
    return null;
  if (win32.isAbsolute(relative)) return null;
  if (relative.split(/[\\/]/).some((part) => part === "." || part === "..")) return null;
  const volumes = inventory.filter(({ id }) => id === volumeId.toLowerCase());
  return volumes.length === 1 ? win32.join(`${volumes[0]?.drive}\\`, relative) : null;
}
