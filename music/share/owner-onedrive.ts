/** The one folder of a person's OneDrive that is read through a link, without an account of the program's own. */
import { fetchOutside } from "../../host/http/fetch-outside";
import type { Fetcher } from "../../host/http/read-body";
import { createConnection } from "./connection";
import type { OwnedCloud } from "./contract";
import { createFileAccess } from "./file-access";
import { createInventory } from "./inventory";
import type { LinkSeed } from "./link";
import { createShareRequests } from "./requests";
import { privateSourceSettings2001, type ShareSettingsOptions } from "./settings";

export interface OwnerOneDriveOptions extends ShareSettingsOptions {
  readonly dataPath: string;
  readonly seed?: LinkSeed | undefined;
  /** The listing that comes with an owner's setup. */
  readonly inventoryFile?: string | undefined;
  readonly fetcher?: Fetcher;
}

type OwnerOneDrive = Required<OwnedCloud> & { readonly configurationRevision: number };

export function createOwnerOneDrive1990({
  fetcher = fetchOutside,
  dataPath,
  inventoryFile,
  ...settings
}: OwnerOneDriveOptions): OwnerOneDrive {
  const connection = createConnection(createShareRequests(fetcher), () =>
    privateSourceSettings2001(settings),
  );
  const { seed } = settings;
  const inventory = createInventory({ connection, dataPath, seed, inventoryFile });
  const { checkSettings, close, ensureVerified3000, ready, saveSettings } = connection;
  return {
    ...createFileAccess(connection, inventory),
    ready,
    list: inventory.list,
    checkSettings,
    saveSettings,
    async settingsStatus() {
      const status = await connection.settingsStatus();
      return { ...status, ...(inventory.found !== undefined && { listed: inventory.found }) };
    },
    ensureVerified3000,
    close,
    get configured() {
      return connection.settings?.configured ?? false;
    },
    get enabled() {
      return connection.settings?.enabled ?? false;
    },
    get verified() {
      return connection.proven !== undefined;
    },
    get rootIdentity() {
      return connection.proven?.identity ?? connection.settings?.rootIdentity;
    },
    get configurationRevision() {
      return connection.revision;
    },
  };
}
