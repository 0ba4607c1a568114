/** Turns a chosen file into an address: complete copy, tags where they are missing, decoded where needed. */
import type { AudioSource, CompleteAudioLease1970 } from "../../audio/complete-cache";
import { sha256Hex } from "../../host/files/sha256";
import { errorCode } from "../../shared/errors";
import {
  LOUDNESS_ALGORITHM,
  type MusicLocation1500,
  type MusicRecord1500,
  type PlaybackDescriptor1970,
} from "../../shared/music";
import { checkRequest1970, requestSignal1970 } from "../lanes";
import type { Library } from "../library";
import { decoderOf } from "./decoders";
import { belowMinimum, type ResolvedSource1970, shareRoot } from "./resolve";
import type { AudioTokens } from "./tokens";

/** A location whose complete copy is there already. */
interface CopiedSource extends Pick<ResolvedSource1970, "location" | "root" | "verifyCachedMetadata"> {
  /**
   * Its presence is what `isCopied` goes by, so a source still to be copied mustn't carry this
   * field.
   */
  readonly cacheLease1970: CompleteAudioLease1970;
}

type ChosenSource = ResolvedSource1970 | CopiedSource;

const TAGS_TIMEOUT_MS = 12_000;

function isCopied(chosen: ChosenSource): chosen is CopiedSource {
  return "cacheLease1970" in chosen;
}

export function createFinish(library: Library, tokens: AudioTokens) {
  const { catalogue, completeAudio, options } = library;

  /** Reads what only the file can tell from its copy, where the source was too slow to ask. */
  async function readTags(
    record: MusicRecord1500,
    location: MusicLocation1500,
    lease: CompleteAudioLease1970,
    source: AudioSource | undefined,
    signal: AbortSignal | undefined,
  ): Promise<void> {
    const metadata = await library.files.metadata(lease.file, {
      signal,
      context: { signal, deadlineAt: Date.now() + TAGS_TIMEOUT_MS },
      sourceName1990: location.relativePath,
    });
    // The source may have been switched off while the tags were read, so it is asked about again
    // before the record is changed.
    library.sources.requireEnabled3000(location.rootId);
    // The time is that of the source, not of the copy; without an opened source the known one
    // serves, else 0.
    const mtimeMs = source?.stat.mtimeMs ?? location.mtimeMs ?? 0;
    library.records.applyMetadata(record, location, metadata, { size: lease.stat.size, mtimeMs });
    // Checked after the tags are applied, since the bitrate may be known only now.
    if (!library.isAllowed(record, location)) throw belowMinimum();
  }

  // Goes from copy to tags to decoding to address, and asks between the steps whether source and
  // request still stand. It takes over the lease of a copied source: on success the lease goes to
  // `tokens`, on failure it is released here.
  return async function finishPlayback1970(
    record: MusicRecord1500,
    chosen: ChosenSource,
    requestId1970: string,
    signal = requestSignal1970(),
  ): Promise<PlaybackDescriptor1970> {
    const { location, root } = chosen;
    const { requireEnabled3000 } = library.sources;
    // Set before the `try`, so that a given lease is released even when the first check fails.
    let lease = isCopied(chosen) ? chosen.cacheLease1970 : undefined;
    try {
      requireEnabled3000(location.rootId);
      const source = isCopied(chosen) ? undefined : chosen;
      if (source) lease = await completeAudio.prepare(record, location, source, signal);
      if (!lease) throw new Error("No copy to play");
      requireEnabled3000(location.rootId);
      const isShared = location.rootId === shareRoot.id;
      if (isShared) await options.ownedCloud1990?.ensureVerified3000({ allowSaved: true, signal });
      if (chosen.verifyCachedMetadata || (isShared && !location.scanned)) {
        await readTags(record, location, lease, source, signal);
      }
      checkRequest1970();

      // Read after the tags, which may have just filled in duration and codec.
      const durationSec = location.durationSec ?? record.durationSec;
      const decoder1604 = decoderOf(location.codec);
      // The decoder's name is also the library's member: "alac" calls `library.alac.decode`.
      // Without a decoder this stays undefined.
      const decodedPath =
        decoder1604 && (await library[decoder1604].decode(lease.file, lease.stat, durationSec));
      checkRequest1970();
      requireEnabled3000(location.rootId);

      const { entry } = lease;
      // Another content, decoder or loudness algorithm gives another key, so an older analysis
      // isn't taken for this file. The order counts, since the list is hashed as JSON.
      const analysed = [
        location.id,
        entry.sourcePath,
        entry.sourceBytes,
        entry.sourceMtimeMs,
        entry.sha256,
        decoder1604 ?? "native",
        LOUDNESS_ALGORITHM,
      ];
      // A location that isn't in the catalogue travels with its record, as its id alone couldn't
      // be looked up there.
      const url = tokens.add({
        decodedPath,
        decoder1604,
        recordId: record.id,
        locationId: location.id,
        unlisted: catalogue.locations.has(location.id) ? undefined : { record, location },
        lease,
        requestId1970,
      });
      return {
        analysisKey1950: sha256Hex(JSON.stringify(analysed)),
        url,
        sourceId: root.id,
        sourceRole: root.role,
        sourceKind: root.kind ?? library.sources.kind(entry.sourcePath),
        locationId: location.id,
        recordId: record.id,
        sourcePath: entry.sourcePath,
        format: location.format ?? record.format,
        bitrateMode: location.bitrateMode ?? null,
        bitrate: location.bitrate ?? record.bitrate ?? null,
        durationSec: durationSec ?? null,
        usingFallback: root.role === "fallback",
        cacheReady1970: true,
      };
    } catch (error) {
      lease?.release();
      // A source switched off meanwhile says nothing about the file, so no failure is recorded;
      // the error goes on to the caller all the same.
      if (library.sources.isPermitted(location.rootId) && errorCode(error) !== "source_disabled") {
        completeAudio.recordFailure(record, location, error);
      }
      throw error;
    }
  };
}
