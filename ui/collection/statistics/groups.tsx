/** Songs and albums that the user has more than once. */
import { ChevronRight, Disc3 } from "lucide-react";
import { type ReactNode, useState } from "react";
import { briefTitle } from "../../../records/display";
import { kindLabel } from "../../../records/kinds";
import type { MediaRecord } from "../../../records/record";
import type { AlbumInBothFormats, DuplicateTrack } from "../../../records/statistics";
import { formatCount } from "../../shell/base/format-count";
import { useRoot } from "../../shell/root/context";

const MOST_SONGS = 100;

export function DuplicateTracks({ songs }: { songs: readonly DuplicateTrack[] }) {
  const { translateText, locale } = useRoot();
  return (
    <section className="card">
      <h2>{translateText("Mehrfach vorhandene Lieder")}</h2>
      <p className="quiet">
        {translateText("Gleicher bereinigter Titel und Interpret auf mehreren Einträgen.")}
      </p>
      <div className="statistics-groups">
        {songs.slice(0, MOST_SONGS).map(({ title, artist, count, albums }, index) => (
          <Group
            key={`${title}\n${artist}`}
            id="3059"
            recordId="3060"
            index={index}
            title={title}
            artist={artist}
            mark={`${formatCount(count, locale())} ×`}
            albums={albums}
            showsTitles
          />
        ))}
      </div>
      <p className="quiet">{translateText("Anzeige der ersten 100 Gruppen.")}</p>
    </section>
  );
}

export function AlbumsInBothFormats({ albums }: { albums: readonly AlbumInBothFormats[] }) {
  const { translateText } = useRoot();
  return (
    <section className="card">
      <h2>{translateText("Alben auf CD und LP")}</h2>
      <p className="quiet">
        {translateText(
          "Gruppiert nach Interpret und bereinigtem Albumtitel. Unterschiedliche Ausgaben bleiben erhalten.",
        )}
      </p>
      <div className="statistics-groups">
        {albums.map(({ title, artist, albums: records }, index) => (
          <Group
            key={`${title}\n${artist}`}
            id="3061"
            recordId="3062"
            index={index}
            title={title}
            artist={artist}
            mark={<Disc3 aria-hidden />}
            albums={records}
          />
        ))}
      </div>
    </section>
  );
}

interface GroupProps {
  id: string;
  recordId: string;
  index: number;
  title: string;
  artist: string;
  mark: ReactNode;
  albums: readonly MediaRecord[];
  /** The media have titles of their own. */
  showsTitles?: boolean;
}

function Group({ id, recordId, index, title, artist, mark, albums, showsTitles = false }: GroupProps) {
  const { translateText, openDetails, texts } = useRoot();
  const [open, setOpen] = useState(false);
  return (
    <details data-field-key1988={index} onToggle={({ currentTarget }) => setOpen(currentTarget.open)}>
      <summary className="list-row" data-field-id1988={id}>
        <span>
          <strong>{title}</strong>
          <span className="quiet">{artist || translateText("Interpret unbekannt")}</span>
        </span>
        <span className="number">{mark}</span>
        <ChevronRight className="chevron" aria-hidden />
      </summary>
      {open && (
        <ul className="list">
          {albums.map((album) => (
            <li key={album.id}>
              <button
                type="button"
                className="list-row"
                data-field-id1988={recordId}
                data-field-key1988={album.id}
                onClick={() => openDetails(album)}
              >
                <span>
                  {translateText(kindLabel(album))}
                  {showsTitles && ` · ${briefTitle(album)}`}
                  <span className="quiet">{texts.locationPhrase(album)}</span>
                </span>
              </button>
            </li>
          ))}
        </ul>
      )}
    </details>
  );
}
