/** Loads releases and covers from Discogs. Nothing here changes the collection: that needs a choice of the user's. */
import { Disc3, X } from "lucide-react";
import { useEffect, useMemo, useRef, useState } from "react";
import type { MediaRecord } from "../../records/record";
import type { DiscogsRelease } from "../../records/release";
import { withoutDemoExamples } from "../../records/samples";
import { errorCode } from "../../shared/errors";
import type { Language } from "../../shared/languages";
import { discogsOnlineTexts } from "../../texts/discogs-online";
import { keyedText } from "../../texts/read";
import {
  configureDiscogs,
  type DiscogsCollectionRef,
  DiscogsOnlineError,
  type DiscogsStatus,
  discogsAvailable,
  discogsStatus,
  downloadDiscogsCover,
  fetchDiscogsRelease,
  forgetDiscogsToken,
  type LocalCovers,
} from "../../ui/shell/base/discogs-requests";
import { Access } from "./access";
import { CoverLoader, type CoverRun } from "./cover-loader";
import { discogsErrorText } from "./error-text";
import { Loaders } from "./loaders";
import { useMissingCovers } from "./missing-covers";
import { paced } from "./paced";
import { findTarget, type Preview, ReleasePreview } from "./release-preview";
import { loadPage, type ResultPage, ResultRows } from "./result-rows";
import { useTasks } from "./use-tasks";
import "./online-panel.css";

interface DiscogsOnlinePanelProps {
  lang: Language;
  items: readonly MediaRecord[];
  /** What was looked for in the stored catalogue just before. */
  sought?: string;
  /** Something is edited, so nothing may begin here, and covers stop loading. */
  blocked: boolean;
  onBusyChange(busy: boolean): void;
  /** The release goes to a medium, or becomes a new one without it. */
  onUseRelease(
    release: DiscogsRelease,
    target: MediaRecord | undefined,
    collectionReference: DiscogsCollectionRef | undefined,
  ): void;
  onCoversChanged(covers: LocalCovers): void;
  onClose?(): void;
}

/** A text of this page in the interface language. */
export type PageText = (key: string, parameters?: Record<string, unknown>) => string;

const UNKNOWN: DiscogsStatus = { username: "", tokenSaved: false, tokenActive: false, covers: {} };
const NEEDS_ACCESS = new Set(["auth_required", "invalid_token", "token_storage", "username_mismatch"]);
/** What is wrong with one cover alone, and no reason to leave out the others. */
const FAULTS_OF_ONE_COVER = new Set(["not_found", "forbidden", "invalid_image"]);

export function DiscogsOnlinePanel(props: DiscogsOnlinePanelProps) {
  const { lang, items, sought, onUseRelease, onCoversChanged, onClose } = props;
  const text: PageText = (key, parameters) => keyedText(discogsOnlineTexts, lang, key, parameters);
  const tasks = useTasks(props);
  const { run, disabled } = tasks;
  const [status, setStatus] = useState(UNKNOWN);
  const [page, setPage] = useState<ResultPage>();
  const [preview, setPreview] = useState<Preview>();
  const [coverRun, setCoverRun] = useState<CoverRun>();
  const stopped = useRef(false);
  const owned = useMemo(() => withoutDemoExamples(items), [items]);
  const missing = useMissingCovers(items, status.covers);

  function applyStatus(next: DiscogsStatus): void {
    setStatus(next);
    onCoversChanged(next.covers);
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the page opens
  useEffect(() => {
    void run(async () => applyStatus(await discogsStatus()));
  }, []);

  const configure = (username: string, token: string, saveToken: boolean) =>
    run(async () => {
      applyStatus(await paced(() => configureDiscogs(username, token, saveToken)).catch(tokenFailure));
      setPage(undefined);
      setPreview(undefined);
    });

  const openRelease = (release: number | string, reference?: DiscogsCollectionRef) =>
    run(async () => {
      const loaded = await paced(() => fetchDiscogsRelease(release));
      setPreview({ release: loaded, reference, target: findTarget(owned, loaded, reference) });
    });

  const openPage = (wanted: Pick<ResultPage, "mode" | "query" | "page">) =>
    run(async () => setPage(await paced(() => loadPage(wanted, status.username))));

  const keepCovers = (addresses: readonly string[]) =>
    run(async () => {
      stopped.current = false;
      let { covers } = status;
      let done = 0;
      let fault: unknown;
      const show = (end?: CoverRun["end"]) => setCoverRun({ done, total: addresses.length, end });
      show();
      try {
        for (const address of addresses) {
          if (stopped.current || !tasks.mayGoOn()) break;
          try {
            covers = { ...covers, [address]: (await downloadDiscogsCover(address)).localUri };
            applyStatus({ ...status, covers });
          } catch (error) {
            if (!FAULTS_OF_ONE_COVER.has(errorCode(error) ?? "")) throw error;
            fault = new DiscogsOnlineError("invalid_image");
          }
          done += 1;
          show();
        }
        if (fault) throw fault;
        show(done === addresses.length ? "completed" : "canceled");
      } catch (error) {
        show("failed");
        throw error;
      }
    });

  return (
    <div className="discogs-online">
      <header>
        <div>
          <h2>{text("title")}</h2>
          <p className="quiet">{text("intro")}</p>
        </div>
        {onClose && (
          <button
            type="button"
            className="sign"
            data-field-id1988="3971"
            disabled={tasks.busy}
            onClick={onClose}
          >
            <X aria-hidden />
            <span>{text("close")}</span>
          </button>
        )}
      </header>
      {!discogsAvailable() && (
        <p className="notice" role="status">
          {text("unavailable")}
        </p>
      )}
      <Access
        key={status.username}
        text={text}
        status={status}
        disabled={disabled}
        isNeeded={NEEDS_ACCESS.has(errorCode(tasks.error) ?? "")}
        onConfigure={configure}
        onForget={() => run(async () => applyStatus(await forgetDiscogsToken()))}
      />
      <Loaders
        text={text}
        disabled={disabled}
        hasUser={status.username !== ""}
        sought={sought}
        onCollection={() => openPage({ mode: "collection", query: "", page: 1 })}
        onRelease={openRelease}
        onSearch={(query) => openPage({ mode: "search", query, page: 1 })}
      />
      <div className="discogs-state" role="status">
        {tasks.busy && (
          <>
            <Disc3 className="turning" aria-hidden />
            {text("busy")}
          </>
        )}
      </div>
      {tasks.error !== undefined && (
        <p className="notice danger" role="alert">
          {discogsErrorText(lang, tasks.error)}
        </p>
      )}
      {(page || preview) && (
        <div className="discogs-found">
          {page && (
            <ResultRows
              text={text}
              page={page}
              disabled={disabled}
              chosen={preview}
              onChoose={(row) => openRelease(row.id, row.collection)}
              onPage={openPage}
            />
          )}
          {preview && (
            <ReleasePreview
              // Another release begins at its top.
              key={preview.release.id}
              text={text}
              preview={preview}
              owned={owned}
              covers={status.covers}
              disabled={disabled}
              onTarget={(target) => setPreview({ ...preview, target })}
              onKeepCover={(address) => keepCovers([address])}
              onUse={(target) => onUseRelease(preview.release, target, preview.reference)}
            />
          )}
        </div>
      )}
      <CoverLoader
        text={text}
        missing={missing.length}
        run={coverRun}
        disabled={disabled}
        onStart={() => keepCovers(missing)}
        onStop={() => {
          stopped.current = true;
        }}
      />
    </div>
  );
}

/** What can't be kept here is the token, not a cover. */
function tokenFailure(error: unknown): never {
  throw errorCode(error) === "cache_io" ? new DiscogsOnlineError("token_storage") : error;
}
