export interface WindowsVolume {
  readonly id: string;
  readonly drive: string;
}

/** Where a folder lies, whatever letter its drive has. */
export interface VolumeIdentity {
  readonly volumeId: string;
  readonly relative: string;
}
