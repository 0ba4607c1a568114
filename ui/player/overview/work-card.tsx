/** One album: in which forms it is there, and when asked, where each of them is. */
import { ChevronDown, Folder, SquareArrowOutUpRight } from "lucide-react";
import { useCallback, useContext, useId, useState } from "react";
import type { MediaRecord } from "../../../records/record";
import type { MediaOverviewRow1500, MediaOverviewTracks } from "../../../shared/music";
import { withColon } from "../../../texts/with-colon";
import { physicalFormat } from "../media-filter";
import { requestMusic1500 } from "../request";
import { AlbumCover } from "../screens/album-cover";
import { bitrateLabel } from "../screens/labels";
import { OverviewContext, sourceLabel, TRACKS_PER_PAGE, TracksAnswer, useOverviewText } from "./tracks";
import { useAnswer } from "./use-answer";
import type { MediaWork, WorkFolder } from "./works";

/**
 * The work may have editions, folders or both; the card leaves out the counts and headings of what
 * it lacks.
 */
interface OverviewCardProps {
  work: MediaWork;
  onOpenAlbum: ((recordId: string) => void) | undefined;
}

/**
 * A closed card draws only what the work already holds. Opening it adds editions and folders,
 * still without a request; the library is asked only when a folder inside is opened. A page of 100
 * works thus costs no question for files.
 */
export function OverviewCard1500({ onOpenAlbum, work }: OverviewCardProps) {
  const text = useOverviewText();
  const [isOpen, setOpen] = useState(false);
  // The button refers to this id only while the card is open, because the details don't exist in
  // the document before that.
  const details = useId();
  const { digitalTracks, editions } = work;
  // The substitutes are for reading and for the button's name. The cover gets the plain values of
  // the work, so it isn't looked up under a word such as the one for unknown.
  const artist = work.artist || text("unknown");
  const title = work.title || text("untitled");
  // A count of 0 becomes false and is filtered out: two editions and no files give one entry and
  // no separator.
  const counts = [
    editions.length > 0 && text("overviewEditions", { count: editions.length }),
    digitalTracks > 0 && text("overviewDigitalTracks", { count: digitalTracks }),
  ].filter(Boolean);
  return (
    <li className="work" data-work={work.id} data-open={isOpen || undefined}>
      <article className="table-row">
        <AlbumCover
          isSmall
          record={{ album: work.title, artist: work.artist, albumIds: editions.map(({ id }) => id) }}
        />
        <div className="work-name">
          <h3>{title}</h3>
          <span className="quiet">{artist}</span>
        </div>
        <div className="work-forms">
          <fieldset aria-label={text("overviewFormats")}>
            {work.formats.map((format) => (
              <span key={format} className="badge" data-field-key1988={format}>
                {format}
              </span>
            ))}
          </fieldset>
          <span className="quiet">{counts.join(" · ")}</span>
        </div>
        <button
          type="button"
          className="icon work-open"
          data-field-id1988={3422}
          data-field-key1988={work.id}
          aria-expanded={isOpen}
          aria-controls={isOpen ? details : undefined}
          aria-label={`${withColon(text(isOpen ? "overviewHideDetails" : "overviewShowDetails"))} ${artist} – ${title}`}
          onClick={() => setOpen(!isOpen)}
        >
          <ChevronDown aria-hidden />
        </button>
      </article>
      {isOpen && (
        <div id={details} className="work-details">
          {editions.length > 0 && (
            <section>
              <h4>{text("overviewPhysical")}</h4>
              {editions.map((record) => (
                <Edition key={record.id} record={record} onOpenAlbum={onOpenAlbum} />
              ))}
            </section>
          )}
          {work.digital.length > 0 ? (
            <section>
              <h4>{text("overviewDigital")}</h4>
              {work.digital.map((entry) => (
                <OverviewFolder1500 key={entry.folder.id} {...entry} />
              ))}
            </section>
          ) : (
            <p className="quiet">{text("overviewNoDigital")}</p>
          )}
        </div>
      )}
    </li>
  );
}

interface EditionProps {
  record: MediaRecord;
  onOpenAlbum: ((recordId: string) => void) | undefined;
}

/**
 * One physical copy with its place on the shelf. A missing shelf or number is drawn as a dash, so
 * the line keeps its form: "Regalfach: A 7 · Nummer: 12" has both.
 */
function Edition({ onOpenAlbum, record }: EditionProps) {
  const text = useOverviewText();
  const { availability, format, id, position, shelf, year } = record;
  // The record's own format gets a second line only when it says something else than this kind, so
  // the same word isn't shown twice.
  const kind = physicalFormat(record);
  return (
    <div className="work-part" data-field-key1988={id}>
      <div>
        <p className="work-place">
          {withColon(text("overviewShelf"))} {shelf || "—"} · {withColon(text("overviewNumber"))}{" "}
          {position || "—"}
        </p>
        <p className="quiet">
          {[kind, year].filter(Boolean).join(" · ")}
          {format && format !== kind && (
            <>
              <br />
              {format}
            </>
          )}
        </p>
        {availability === "missing" && <p className="overview-warning">{text("overviewMissing")}</p>}
      </div>
      {onOpenAlbum && (
        <button type="button" className="flat" data-field-id1988={3423} onClick={() => onOpenAlbum(id)}>
          <SquareArrowOutUpRight aria-hidden />
          {text("overviewOpenEdition")}
        </button>
      )}
    </div>
  );
}

/**
 * Tells how the folder came to this work. Another kind of match in the works needs an entry here,
 * or the lookup gives no key.
 */
const matchKeys = {
  explicit: "overviewLinked",
  metadata: "overviewMatched",
  "digital-only": "overviewTagged",
} as const;

/**
 * One folder of the work, with facts taken from its row. Its files are fetched by FolderTracks,
 * which is mounted only while the folder is open; closing it also aborts a question still under
 * way.
 */
function OverviewFolder1500({ folder, match }: WorkFolder) {
  const text = useOverviewText();
  const [isOpen, setOpen] = useState(false);
  // Held here and not in FolderTracks, which goes away on closing, so a folder opened again shows
  // the page it was left on.
  const [page, setPage] = useState(0);
  // Any other kind of folder is described as a track folder.
  const isAlbum = folder.folderKind === "album-folder";
  return (
    <div className="work-folder">
      <div className="work-part">
        <div>
          <p className="path">
            <Folder aria-hidden />
            <strong>{folder.path || folder.relativeFolder || "—"}</strong>
          </p>
          <p className="quiet">
            {text(isAlbum ? "overviewAlbumFolder" : "overviewTrackFolder")} ·{" "}
            {text(sourceLabel(folder.sourceRole))}
          </p>
          <p>{folderFacts(folder, text).join(" · ")}</p>
          <p className="quiet">{reachFacts(folder, text).join(" · ")}</p>
          <p className="quiet">
            {text(matchKeys[match])} · {text("overviewPartial")}
          </p>
          {folder.belowMinimum > 0 && (
            <p className="overview-warning">{text("overviewBelowMinimum", { count: folder.belowMinimum })}</p>
          )}
        </div>
        <button
          type="button"
          className="flat"
          data-field-id1988={3419}
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        >
          {text(isOpen ? "overviewHideDetails" : "overviewDetails")}
        </button>
      </div>
      {isOpen && <FolderTracks rowId={folder.id} page={page} onPage={setPage} />}
    </div>
  );
}

type Text = ReturnType<typeof useOverviewText>;

/**
 * Starts with the number of files and adds the rest only where it applies. An MP3 folder with 12
 * files, 2 of them with unknown bitrate and no WAV, gives three facts: the count, the known
 * bitrates and the 2 unknown ones.
 */
function folderFacts(folder: MediaOverviewRow1500, text: Text): string[] {
  const { bitrateMax, bitrateMin, formats, recordCount, unknownBitrate, wavCount } = folder;
  // One label for the span from lowest to highest rate. If it is empty, an MP3 folder says that
  // the bitrate is unknown; a folder without MP3 says nothing of it.
  const rate = bitrateLabel(bitrateMin, bitrateMax);
  const facts = [text("overviewDigitalTracks", { count: recordCount })];
  if (formats.includes("mp3")) {
    facts.push(rate ? `${withColon(text("overviewKnownBitrates"))} ${rate}` : text("overviewBitrateUnknown"));
  }
  if (unknownBitrate > 0) facts.push(text("overviewUnknownBitrates", { count: unknownBitrate }));
  if (wavCount > 0) facts.push(text("overviewWav", { count: wavCount }));
  return facts;
}

/**
 * Counts how many files were checked, offline or not checked yet.
 */
function reachFacts(
  { offlineCount, uncheckedCount, verifiedCount }: MediaOverviewRow1500,
  text: Text,
): string[] {
  const counts = [
    ["overviewSourceChecked", verifiedCount],
    ["overviewSourceOffline", offlineCount],
    ["overviewSourceUnchecked", uncheckedCount],
  ] as const;
  // Zero counts are left out: 10 checked, 2 offline and 0 unchecked give two entries, and a folder
  // with no counts gives an empty line.
  return counts.filter(([, count]) => count > 0).map(([key, count]) => `${withColon(text(key))} ${count}`);
}

interface FolderTracksProps {
  rowId: string;
  page: number;
  onPage(page: number): void;
}

/**
 * Asks for one page of the folder's files and leaves loading, failure and list to TracksAnswer.
 */
function FolderTracks({ onPage, page, rowId }: FolderTracksProps) {
  // Row ids belong to one overview, so its revision is sent along. When a reload brings another
  // revision, the open folder asks again for the same page.
  const { revision } = useContext(OverviewContext);
  // Must keep its identity between drawings. useAnswer asks whenever the function is another one
  // and then sets state, so a new function each time would ask without end. Page 2 asks from
  // offset 100 for 50 files; an unknown revision is left out of the fields altogether.
  const ask = useCallback(
    (signal: AbortSignal) =>
      requestMusic1500(
        "overview",
        {
          rowId,
          offset: page * TRACKS_PER_PAGE,
          limit: TRACKS_PER_PAGE,
          ...(revision !== undefined && { revision }),
        },
        signal,
      ) as Promise<MediaOverviewTracks>,
    [page, revision, rowId],
  );
  return <TracksAnswer {...useAnswer(ask)} ids={[3420, 3421]} page={page} onPage={onPage} />;
}
