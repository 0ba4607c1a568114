import { Disc3, Music } from "lucide-react";
import { memo } from "react";
import { briefTitle, recordArtist, trackArtist } from "../../../records/display";
import { kindLabel } from "../../../records/kinds";
import { locationNumber, shelfLabel } from "../../../records/location";
import type { MediaRecord } from "../../../records/record";
import type { ListRow } from "../../../records/rows";
import { isDemoExample } from "../../../records/samples";
import type { SearchFilters } from "../../../records/search-filters";
import { usesTrackSort } from "../../../records/sort";
import { withColon } from "../../../texts/with-colon";
import { useRoot, useRootState } from "../../shell/root/context";
import { CoverImage } from "../../shell/root/cover-image";
import { KindSign } from "../kind-sign";
import { PlaceName } from "../place-name";
import { SayPlaceButton } from "../say-place-button";
import { type FoundSong, findSong } from "./found-song";

interface ResultCardProps {
  row: ListRow;
  filters: SearchFilters;
}

/** One medium, or the song that was looked for on it, with the place where it stands. */
export const ResultCard = memo(function ResultCard({ row, filters }: ResultCardProps) {
  const { translateText, openDetails, texts } = useRoot();
  const { album } = row;
  const showsCover = useRootState(() => texts.showsCover(album.cover));
  const showsCovers = useRootState(({ preferences }) => preferences.covers);
  const song = findSong(row, filters);
  const speed = texts.tapeSpeedText(album);
  const sign = <KindSign kind={album.kind} className="table-cover" />;
  return (
    <li className="table-row result-card" data-field-key1988={row.id}>
      <button
        type="button"
        className="bare result-main"
        data-field-id1988="3033"
        onClick={() => openDetails(album)}
      >
        {showsCover ? (
          <CoverImage
            className="table-cover"
            cover={album.cover}
            isSmall
            alt={`${translateText("Cover")} ${briefTitle(album)}`}
            loading="lazy"
            instead={sign}
          />
        ) : (
          // The names stand below each other, with a picture or without.
          showsCovers && sign
        )}
        <span className="table-text result-text">
          {song ? <SongLines album={album} song={song} filters={filters} /> : <AlbumLines album={album} />}
          <span className="table-kind result-marks">
            <span>
              {translateText(kindLabel(album))}
              {speed && ` · ${speed}`}
            </span>
            <span className="quiet">{texts.mediaCountLabel(album)}</span>
          </span>
        </span>
      </button>
      <Place album={album} />
    </li>
  );
});

function AlbumLines({ album }: { album: MediaRecord }) {
  const { translateText } = useRoot();
  return (
    <>
      <strong>{briefTitle(album) || translateText("Ohne Albumtitel")}</strong>
      <span className="table-more">
        <span>{recordArtist(album)}</span>
        <Marks album={album} />
      </span>
    </>
  );
}

interface SongLinesProps {
  album: MediaRecord;
  song: FoundSong;
  filters: SearchFilters;
}

function SongLines({ album, song: { track, others }, filters }: SongLinesProps) {
  const { translateText, texts } = useRoot();
  const bySong = usesTrackSort(filters.sort);
  const sortedByCounter =
    (album.kind === "MC" || album.kind === "TB") && filters.sort?.some(({ key }) => key === "counter");
  const showsCounter = texts.showsCounters(album) || (bySong && sortedByCounter);
  const details = [
    texts.discLabelOf(album, track),
    track.side && `${translateText("Seite")} ${track.side}`,
    showsCounter && track.counter && `${withColon(translateText("Anfangszählerstand"))} ${track.counter}`,
    bySong && `${withColon(translateText("Liednummer"))} ${track.position || "—"}`,
    bySong && track.duration,
  ].filter((detail): detail is string => Boolean(detail));
  return (
    <>
      <strong>
        <Music aria-hidden />
        {track.title}
      </strong>
      <span className="table-more">
        {track.group && <span>{track.group}</span>}
        <span>{trackArtist(album, track) || translateText("Interpret unbekannt")}</span>
        <span className="on-spine">
          <Disc3 aria-hidden />
          {briefTitle(album) || translateText("Ohne Albumtitel")}
        </span>
        {details.map((detail) => (
          <span key={detail}>{detail}</span>
        ))}
        {others > 0 && (
          <span>
            +{others} {translateText("Weitere Liedtreffer")}
          </span>
        )}
        <Marks album={album} />
      </span>
    </>
  );
}

/** What one should know before going to the shelf. */
function Marks({ album }: { album: MediaRecord }) {
  const { translateText } = useRoot();
  const missing = album.availability === "missing";
  const unproven = album.kind !== "CD" && album.discogs_id && album.discogs_match !== "confirmed";
  return (
    <>
      {" "}
      {(missing || album.location_conflict) && (
        <span className="badge warning">
          {translateText(missing ? "Leere Hülle – Medium fehlt" : "Stellplatz mehrfach belegt")}
        </span>
      )}
      {isDemoExample(album) && <span className="badge">{translateText("Testmedium")}</span>}
      {unproven && (
        <span className="badge" title={translateText("Discogs-Referenz – Ausgabe noch ungeprüft")}>
          {translateText("Ausgabe ungeprüft")}
        </span>
      )}
    </>
  );
}

/** Shelf and number, to be read from across the room. */
function Place({ album }: { album: MediaRecord }) {
  const { translateText, openDetails, texts } = useRoot();
  return (
    <div className="result-place">
      <button
        type="button"
        className="bare place result-location"
        data-field-id1988="3034"
        // The keyboard has come by a button that does the same.
        tabIndex={-1}
        onClick={() => openDetails(album)}
      >
        <span>
          <span className="quiet">{translateText(shelfLabel(album))}</span>
          <PlaceName name={album.shelf} longest={12} />
        </span>
        <span>
          <span className="quiet">{texts.numberLabelFor(album)}</span>
          <PlaceName name={locationNumber(album)} longest={7} />
        </span>
      </button>
      <SayPlaceButton record={album} />
      <button
        type="button"
        className="flat"
        data-field-id1988="3035"
        tabIndex={-1}
        onClick={() => openDetails(album)}
      >
        {translateText("Details")}
      </button>
    </div>
  );
}
