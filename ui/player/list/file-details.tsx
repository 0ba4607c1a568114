/** The files that hold a recording, and the way of a synced one to its recycle bin. */
import { useEffect, useState } from "react";
import type {
  MusicLocation1500,
  MusicRecord1500,
  MusicRoot3000,
  TrackFileInspection3100,
} from "../../../shared/music";
import { fileDetailsTexts3100 } from "../../../texts/music/file-details";
import { keyedText } from "../../../texts/read";
import { MusicNativeError1500, requestMusic1500 } from "../request";
import { useLabels, useMusicPage, usePageState } from "../screens/context";
import { bitrateText } from "../screens/labels";
import { MusicDialog1500 } from "../screens/music-dialog";
import { Pager } from "../screens/pager";

const PAGE_SIZE = 4;

const errorKeys: ReadonlyMap<string, string> = new Map([
  ["onedrive_file_readonly", "readOnly"],
  ["onedrive_access", "readOnly"],
  ["onedrive_auth_required", "readOnly"],
  ["onedrive_file_changed", "changed"],
  ["onedrive_missing", "changed"],
  ["onedrive_source_changed", "changed"],
  ["onedrive_file_busy", "busy"],
]);

function trackFileErrorText3100(language: string, error: unknown): string {
  const key = error instanceof MusicNativeError1500 ? errorKeys.get(error.code) : undefined;
  return keyedText(fileDetailsTexts3100, language, key ?? "failed");
}

export function FileDetailsDialog() {
  const page = useMusicPage();
  const { file, text } = useLabels();
  const record = usePageState((state) => state.dialogs.files);
  const profiles = usePageState((state) => state.status?.settings.roots) ?? [];
  const allowWrites = usePageState((state) => !state.busy && !state.progress?.running);
  return (
    <MusicDialog1500 t={text} title={file("title")} onClose={() => page.closeDialog("files")}>
      {record && (
        <TrackFiles3100
          record={record}
          profiles={profiles}
          allowWrites={allowWrites}
          onChanged={() => {
            page.player.invalidatePreparedSources();
            page.refreshMusicList1500();
            page.loadMusicStatus1500().catch(() => undefined);
          }}
        />
      )}
    </MusicDialog1500>
  );
}

interface TrackFilesProps {
  record: MusicRecord1500;
  profiles: readonly MusicRoot3000[];
  allowWrites: boolean;
  onChanged(): void;
}

export function TrackFiles3100({ allowWrites, onChanged, profiles, record }: TrackFilesProps) {
  const { file: own, text } = useLabels();
  const [moved, setMoved] = useState<readonly string[]>([]);
  const [wanted, setPage] = useState(0);
  const files = record.locations.filter(({ id, superseded }) => !superseded && !moved.includes(id));
  const pages = Math.max(1, Math.ceil(files.length / PAGE_SIZE));
  const shown = Math.min(wanted, pages - 1);
  return (
    <>
      <p className="quiet">
        {record.title || text("untitled")} · {record.artist || text("unknown")}
      </p>
      {moved.length > 0 && (
        <p className="notice" role="status">
          {own("recycled")}
        </p>
      )}
      {files.length === 0 && <p className="empty">{own("noFiles")}</p>}
      <ul className="list">
        {files.slice(shown * PAGE_SIZE, (shown + 1) * PAGE_SIZE).map((file) => (
          <TrackFileRow3100
            key={file.id}
            recordId={record.id}
            file={file}
            profile={profiles.find(({ id }) => id === file.rootId)}
            allowWrites={allowWrites}
            onTrash={(id) => {
              setMoved((before) => [...before, id]);
              onChanged();
            }}
          />
        ))}
      </ul>
      {pages > 1 && (
        <div className="row pager">
          <Pager page={shown} pages={pages} onPage={setPage} t={text} />
        </div>
      )}
    </>
  );
}

interface TrackFileRowProps {
  recordId: string;
  file: MusicLocation1500;
  profile: MusicRoot3000 | undefined;
  allowWrites: boolean;
  onTrash(locationId: string): void;
}

function TrackFileRow3100({ allowWrites, file, onTrash, profile, recordId }: TrackFileRowProps) {
  const language = useMusicPage().language();
  const { file: own, text } = useLabels();
  const isOneDrive = profile?.kind === "onedrive";
  const isAvailable = file.available !== false && profile?.enabled !== false;
  const [inspection, setInspection] = useState<TrackFileInspection3100>();
  const [error, setError] = useState("");
  const [attempt, setAttempt] = useState(0);
  const [isReading, setReading] = useState(isOneDrive && isAvailable);
  const [isAsking, setAsking] = useState(false);
  const [isMoving, setMoving] = useState(false);
  const { bitrate, id: locationId, mtimeMs, relativePath, rootId } = file;
  const isInspected = isAvailable && (isOneDrive || (!bitrate && profile !== undefined));

  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed file and a new attempt are read anew
  useEffect(() => {
    setInspection(undefined);
    setError("");
    setReading(isInspected);
    if (!isInspected) return undefined;
    const controller = new AbortController();
    const { signal } = controller;
    requestMusic1500("trackFile3100", { operation: "inspect", id: recordId, locationId }, signal)
      .then(
        (answer) => !signal.aborted && setInspection(answer as TrackFileInspection3100),
        (failure) => !signal.aborted && setError(trackFileErrorText3100(language, failure)),
      )
      .finally(() => !signal.aborted && setReading(false));
    return () => controller.abort();
  }, [isInspected, recordId, locationId, mtimeMs, bitrate, profile?.profileId, attempt, language]);

  async function move(): Promise<void> {
    if (!inspection?.tag || !allowWrites || isMoving) return;
    const { fileId, tag } = inspection;
    setAsking(false);
    setError("");
    setMoving(true);
    try {
      const request = { operation: "trash", id: recordId, locationId, fileId, tag, confirmed: true } as const;
      await requestMusic1500("trackFile3100", request);
      onTrash(locationId);
    } catch (failure) {
      setInspection(undefined);
      setError(trackFileErrorText3100(language, failure));
    }
    setMoving(false);
  }

  const known = inspection?.bitrate || (isOneDrive ? null : bitrate);
  const canMove = isOneDrive && isAvailable && inspection !== undefined;
  return (
    <li className="list-row file-details">
      <span>
        <strong>{relativePath.split(/[\\/]/).at(-1)}</strong>
        <span className="quiet">{isOneDrive ? "OneDrive" : (profile?.path ?? rootId)}</span>
        <span className="quiet">{relativePath}</span>
        <span role="status">
          {isReading ? own("reading") : `${own("bitrate")} · ${bitrateText(known, own("unknown"))}`}
        </span>
        {!isAvailable && <span className="quiet">{own("unavailable")}</span>}
        {canMove && !inspection.canTrash && <span className="quiet">{own("readOnly")}</span>}
        {canMove && inspection.canTrash && !inspection.tag && <span className="quiet">{own("failed")}</span>}
        {error && <span role="alert">{error}</span>}
      </span>
      {error && !inspection && (
        <button type="button" data-field-id1988="3922" onClick={() => setAttempt((count) => count + 1)}>
          {own("retry")}
        </button>
      )}
      {canMove && inspection.canTrash && inspection.tag && (
        <button
          type="button"
          data-field-id1988="3923"
          disabled={isMoving || !allowWrites || isAsking}
          onClick={() => setAsking(true)}
        >
          {own("recycle")}
        </button>
      )}
      {canMove && isAsking && (
        <div className="notice" role="alert">
          <p>{own("recycle")}?</p>
          <div className="dialog-actions">
            <button type="button" data-field-id1988="3924" onClick={() => setAsking(false)}>
              {text("cancel")}
            </button>
            <button
              type="button"
              className="primary"
              data-field-id1988="3925"
              disabled={!allowWrites || isMoving}
              onClick={() => void move()}
            >
              {own("recycle")}
            </button>
          </div>
        </div>
      )}
    </li>
  );
}
