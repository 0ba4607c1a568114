/** The link in use, the folder that it has proven, and what ends when another link is saved. */
import { timeLimit, waitWithin } from "../../shared/async";
import { CodedError } from "../../shared/errors";
import type { OwnedCloudStatus1990 } from "../../shared/music";
import { isPassing, preservedError, sourceError3000 } from "./errors";
import type { FolderProof } from "./fixed-root";
import { type ProvenFolder, verifyLink } from "./proof";
import type { ShareRequests } from "./requests";
import type { ShareSettings } from "./settings";

export interface Connection {
  readonly requests: ShareRequests;
  /** Settles once the settings are read; tells whether a link is in use. */
  readonly ready: Promise<boolean>;
  readonly settings: ShareSettings | undefined;
  readonly proven: ProvenFolder | undefined;
  /** Rises with every saved link. */
  readonly revision: number;
  /** Fires with the caller's wish, the end of the program, or another link. */
  endSignal(caller?: AbortSignal): AbortSignal;
  /** The same, and at the end of the time. */
  signalFor(milliseconds: number, caller?: AbortSignal): AbortSignal;
  /** Fails when the caller or another link ended the work that began at this revision. */
  checkRevision(revision: number, caller?: AbortSignal): void;
  /** The settings with a link in use; fails while one is being saved, and without one. */
  requireLink(): Promise<ShareSettings>;
  requireNoSave(): void;
  /** The proven folder; a forced proof is made anew. */
  open(force: boolean, caller?: AbortSignal): Promise<ProvenFolder>;
  /** Notes a failure of work that began at this revision, and gives it as it may leave the share. */
  fail(error: unknown, revision: number): CodedError;
  forgetProof(): void;
  /**
   * Works in the proven folder. The service forgets a guest after a day: whoever is refused opens the link anew, once,
   * and works again.
   */
  inFolder<Value>(work: (folder: ProvenFolder) => Promise<Value>, caller?: AbortSignal): Promise<Value>;
  ensureVerified3000(options?: {
    allowSaved?: boolean;
    signal?: AbortSignal | undefined;
  }): Promise<{ verified: true; identity: string; folder: string; saved: boolean }>;
  settingsStatus(): Promise<OwnedCloudStatus1990>;
  checkSettings(link: unknown): Promise<OwnedCloudStatus1990>;
  saveSettings(link: unknown): Promise<OwnedCloudStatus1990>;
  close(): void;
}

const FOLDER = "OneDrive/Klangfach";
const PROOF_MS = 30_000;

export function createConnection(
  requests: ShareRequests,
  openSettings: () => Promise<ShareSettings>,
): Connection {
  const life = new AbortController();
  let configuration = new AbortController();
  let settings: ShareSettings | undefined;
  let proven: ProvenFolder | undefined;
  let running: Promise<ProvenFolder> | undefined;
  let isSaving = false;
  let revision = 0;
  let lastFailure: string | undefined;

  const opened = openSettings().then((store) => {
    settings = store;
    return store;
  });
  const ready = opened.then(({ enabled }) => enabled);
  ready.catch(() => undefined);

  function endSignal(caller?: AbortSignal): AbortSignal {
    const signals = [life.signal, configuration.signal];
    return AbortSignal.any(caller ? [...signals, caller] : signals);
  }

  const signalFor = (milliseconds: number, caller?: AbortSignal) =>
    AbortSignal.any([endSignal(caller), timeLimit(milliseconds)]);

  function checkRevision(begun: number, caller?: AbortSignal): void {
    if (begun !== revision || caller?.aborted || life.signal.aborted)
      throw sourceError3000("source_cancelled");
  }

  function requireNoSave(): void {
    if (isSaving) throw new CodedError("busy", "OneDrive-Einstellung wird gespeichert.");
  }

  async function requireLink(): Promise<ShareSettings> {
    const store = await opened;
    if (!store.enabled) throw sourceError3000(store.errorCode ?? "onedrive_link_invalid");
    return store;
  }

  function fail(error: unknown, begun: number): CodedError {
    const failure = preservedError(error);
    // Whoever ended the work learnt nothing about the folder.
    if (begun === revision && failure.code !== "source_cancelled") {
      proven = undefined;
      lastFailure = failure.code;
    }
    return failure;
  }

  const expectedIdentity = (store: ShareSettings) => store.rootIdentity ?? proven?.identity;

  async function prove(store: ShareSettings): Promise<ProvenFolder> {
    const begun = revision;
    const { link } = store;
    try {
      const folder = await verifyLink(requests, link, signalFor(PROOF_MS), expectedIdentity(store));
      checkRevision(begun);
      await store.rememberIdentity(folder.identity, link);
      checkRevision(begun);
      proven = folder;
      lastFailure = undefined;
      return folder;
    } catch (error) {
      throw fail(error, begun);
    }
  }

  async function open(force: boolean, caller?: AbortSignal): Promise<ProvenFolder> {
    const store = await requireLink();
    if (proven && !force) return proven;
    if (!running) {
      const proof = prove(store).finally(() => {
        if (running === proof) running = undefined;
      });
      running = proof;
    }
    const proof = running;
    // Whoever gives up leaves the proof to all the others who wait for it.
    return waitWithin(() => proof, { signal: caller }).catch((error) => {
      throw caller?.aborted ? sourceError3000("source_cancelled") : error;
    });
  }

  /** The link in use has to lead where it always did; a new one may lead to another folder. */
  function verify(store: ShareSettings, link: unknown): Promise<ProvenFolder> {
    const isInUse = store.enabled && typeof link === "string" && link.trim() === store.link;
    return verifyLink(requests, link, signalFor(PROOF_MS), isInUse ? expectedIdentity(store) : undefined);
  }

  function provenStatus(folder: ProvenFolder | undefined) {
    return {
      verified: folder !== undefined,
      folder: FOLDER,
      empty: folder ? folder.itemCount === 0 : null,
      checkedAt: folder?.checkedAt ?? null,
    };
  }

  async function settingsStatus(): Promise<OwnedCloudStatus1990> {
    const status = await (await opened).status();
    return { ...status, ...provenStatus(proven), ...(lastFailure && { errorCode: lastFailure }) };
  }

  async function save(store: ShareSettings, link: unknown): Promise<void> {
    const folder = await verify(store, link);
    revision++;
    configuration.abort(sourceError3000("source_cancelled"));
    configuration = new AbortController();
    running = undefined;
    await store.save(link, folder satisfies FolderProof);
    proven = folder;
    lastFailure = undefined;
  }

  return {
    requests,
    ready,
    get settings() {
      return settings;
    },
    get proven() {
      return proven;
    },
    get revision() {
      return revision;
    },
    endSignal,
    signalFor,
    checkRevision,
    requireLink,
    requireNoSave,
    open,
    fail,
    forgetProof() {
      proven = undefined;
    },

    async inFolder(work, caller) {
      const folder = await open(false, caller);
      try {
        return await work(folder);
      } catch (error) {
        const { code } = preservedError(error);
        if (code !== "onedrive_access" && code !== "onedrive_auth_required") throw error;
        // Another one who was refused may have opened it meanwhile.
        return work(await open(proven === folder, caller));
      }
    },

    async ensureVerified3000({ allowSaved = false, signal } = {}) {
      const store = await opened;
      if (signal?.aborted) throw sourceError3000("source_cancelled");
      const isTrusted = lastFailure === undefined || isPassing(lastFailure);
      if (allowSaved && !proven && store.enabled && store.rootIdentity && isTrusted) {
        return { verified: true, identity: store.rootIdentity, folder: FOLDER, saved: true };
      }
      const { identity } = await open(false, signal);
      return { verified: true, identity, folder: FOLDER, saved: false };
    },

    settingsStatus,

    async checkSettings(link) {
      const store = await opened;
      try {
        const folder = await verify(store, link);
        const { errorCode: _, ...status } = await settingsStatus();
        return { ...status, ...provenStatus(folder) };
      } catch (error) {
        throw preservedError(error);
      }
    },

    async saveSettings(link) {
      const store = await opened;
      if (isSaving) throw new CodedError("busy", "OneDrive-Einstellung wird bereits gespeichert.");
      isSaving = true;
      try {
        await save(store, link);
      } catch (error) {
        throw preservedError(error);
      } finally {
        isSaving = false;
      }
      return settingsStatus();
    },

    close: () => life.abort(sourceError3000("source_cancelled")),
  };
}
