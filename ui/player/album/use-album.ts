/** The recordings of one medium, as the library knows them, and the user's choices among them. */
import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import type { MediaRecord } from "../../../records/record";
import type { AlbumDescriptor1600, AlbumResolution1600, MusicRecord1500 } from "../../../shared/music";
import { musicErrorKey1500, updateMusicRecord1500 } from "../request";
import {
  albumDescriptor1600,
  clearAlbumSlot1600,
  clearAlbumTracklistSource1600,
  confirmAlbumSlot1600,
  resolveAlbumPlayback1600,
  setAlbumTracklistSource1600,
} from "./album-requests";

type AlbumRequest = (album: AlbumDescriptor1600, signal: AbortSignal) => Promise<AlbumResolution1600>;

function replaceRecord(resolution: AlbumResolution1600, changed: MusicRecord1500): AlbumResolution1600 {
  const renew = (record: MusicRecord1500) => (record.id === changed.id ? changed : record);
  return {
    ...resolution,
    slots: resolution.slots.map((slot) => ({
      ...slot,
      record: slot.record && renew(slot.record),
      candidates: slot.candidates.map(renew),
    })),
  };
}

export function useAlbum(
  record: MediaRecord,
  isReady: boolean,
  onRecordsUpdated: (records: MusicRecord1500[]) => void,
) {
  const album = useMemo(() => albumDescriptor1600(record), [record]);
  const [resolution, setResolution] = useState<AlbumResolution1600>();
  const [isBusy, setBusy] = useState(false);
  const [errorKey, setErrorKey] = useState("");
  const running = useRef<AbortController | undefined>(undefined);

  /** Only the newest request counts; it ends the one before it. */
  const ask = useCallback(
    async (request: AlbumRequest) => {
      running.current?.abort();
      const controller = new AbortController();
      running.current = controller;
      const isNewest = () => running.current === controller && !controller.signal.aborted;
      setBusy(true);
      setErrorKey("");
      try {
        const answer = await request(album, controller.signal);
        if (isNewest()) setResolution(answer);
      } catch (error) {
        if (isNewest()) setErrorKey(musicErrorKey1500(error));
      }
      if (isNewest()) setBusy(false);
    },
    [album],
  );

  const refresh = useCallback(() => {
    setResolution(undefined);
    void ask(resolveAlbumPlayback1600);
  }, [ask]);

  useEffect(() => {
    if (isReady) refresh();
    else {
      setResolution(undefined);
      setBusy(false);
    }
    return () => running.current?.abort();
  }, [isReady, refresh]);

  async function toggleFavourite(recording: MusicRecord1500): Promise<void> {
    const before = running.current;
    const isNewest = () => running.current === before;
    setBusy(true);
    setErrorKey("");
    try {
      const answer = await updateMusicRecord1500(recording.id, { favourite: !recording.favourite });
      if (isNewest()) setResolution((shown) => shown && replaceRecord(shown, answer.record));
      onRecordsUpdated([answer.record]);
    } catch (error) {
      if (isNewest()) setErrorKey(musicErrorKey1500(error));
    }
    if (isNewest()) setBusy(false);
  }

  return {
    resolution,
    isBusy,
    errorKey,
    /** Whether the dialog's buttons act now. */
    isIdle: isReady && !isBusy,
    refresh,
    toggleFavourite,
    confirm: (slotKey: string, recordId: string) =>
      ask((descriptor, signal) => confirmAlbumSlot1600(descriptor, slotKey, recordId, signal)),
    clear: (slotKey: string) => ask((descriptor, signal) => clearAlbumSlot1600(descriptor, slotKey, signal)),
    borrowTracklist: (edition: MediaRecord) =>
      ask((descriptor, signal) =>
        setAlbumTracklistSource1600(descriptor, albumDescriptor1600(edition), signal),
      ),
    returnTracklist: () => ask(clearAlbumTracklistSource1600),
  };
}

export type Album = ReturnType<typeof useAlbum>;
