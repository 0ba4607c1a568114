/** What the library knows of a title, and what the user says about it. */
import { useState } from "react";
import type { MusicLocation1500, MusicRecord1500 } from "../../../shared/music";
import { withColon } from "../../../texts/with-colon";
import { uniqueNonEmpty } from "../list-values";
import { ChoiceList1500 } from "../screens/choice-list";
import { useLabels, useMusicPage, usePageState } from "../screens/context";
import { genreOptions, languageLabel } from "../screens/labels";
import { MusicDialog1500 } from "../screens/music-dialog";
import { ArtworkHint6800 } from "./artwork-hint";
import { SaveButtons } from "./assignments";
import { CollectionLinkPicker1500 } from "./link-picker";
import { saveDetails, suggestMedia, titleDetails } from "./metadata";

export function TitleDetailsDialog() {
  const record = usePageState((state) => state.dialogs.details);
  return record && <TitleDetails record={record} />;
}

function TitleDetails({ record }: { record: MusicRecord1500 }) {
  const page = useMusicPage();
  const { text } = useLabels();
  const collection = page.collection();
  const genres = usePageState((state) => state.genres);
  const languages = usePageState((state) => state.languages);
  const isBusy = usePageState((state) => state.busy);
  const isReady = usePageState(({ status }) => status?.ready === true);
  const [details, setDetails] = useState(() => titleDetails(record, genres));
  /** Nothing until the user asks for them. */
  const [suggestions, setSuggestions] = useState<readonly string[]>();
  const close = () => page.closeDialog("details");

  const unlisted = details.genres
    .filter((id) => !genres.some((genre) => genre.id === id))
    .map((id) => ({ id, name: id === "unknown" ? text("unknown") : id }));

  return (
    <MusicDialog1500 wide title={text("details")} t={text} onClose={isBusy ? undefined : close}>
      <div>
        <h3>{record.title || text("untitled")}</h3>
        <ArtworkHint6800 artwork={record.artwork6800} hint={record.languageHint6800} lang={page.language()} />
        <p>
          {record.artist || text("unknown")} · {record.album || text("noAlbum")} · {record.year || "—"}
        </p>
        <p className="quiet">{text("indexOnly")}</p>
      </div>
      <div className="details-choices">
        <ChoiceList1500
          title={text("genres")}
          options={genreOptions([...genres, ...unlisted], page.language())}
          value={details.genres}
          onChange={(chosen) =>
            setDetails({
              ...details,
              genres: chosen ?? genres.filter(({ enabled }) => enabled).map(({ id }) => id),
            })
          }
        />
        <ChoiceList1500
          title={text("languages")}
          options={uniqueNonEmpty([...languages, ...details.languages]).map((tag) => ({
            id: tag,
            label: languageLabel(tag, text),
          }))}
          value={details.languages}
          onChange={(chosen) => setDetails({ ...details, languages: chosen ?? [...languages] })}
        />
      </div>
      <p className="quiet">{text("metadataHelp")}</p>
      <details>
        <summary data-field-id1988={3629}>{text("originalTags")}</summary>
        <p>
          {withColon(text("genres"))} {record.originalGenres.join(", ") || text("unknown")}
        </p>
        <p>
          {withColon(text("languages"))} {record.originalLanguages.join(", ") || text("unknown")}
        </p>
      </details>
      <div className="row spread">
        <h3>{text("linkedMedia")}</h3>
        <button
          type="button"
          data-field-id1988={3630}
          onClick={() => setSuggestions(suggestMedia(record, collection))}
        >
          {text("reviewCandidates")}
        </button>
      </div>
      {suggestions?.length === 0 && <p role="status">{text("noCandidates")}</p>}
      <CollectionLinkPicker1500
        collection={collection}
        value={details.albumIds}
        suggestions={suggestions ?? []}
        t={text}
        onChange={(albumIds) => setDetails({ ...details, albumIds })}
      />
      <details>
        <summary data-field-id1988={3631}>{text("fileLocations")}</summary>
        <ul className="list">
          {record.locations.map((location) => (
            <FileLocation key={location.id} location={location} />
          ))}
        </ul>
      </details>
      <SaveButtons
        ids={[3632, 3633]}
        canSave={isReady}
        onCancel={close}
        onSave={() => void saveDetails(page, record.id, details)}
      />
    </MusicDialog1500>
  );
}

const roleKeys: Partial<Record<string, string>> = { primary: "primarySource", fallback: "fallbackSource" };

function FileLocation({ location }: { location: MusicLocation1500 }) {
  const { text } = useLabels();
  const { available, relativePath, role } = location;
  const state =
    available === undefined || available === null ? "sourceUnknown" : available ? "available" : "missing";
  return (
    <li className="list-row">
      <div>
        <span>{relativePath}</span>
        <span className="quiet">
          {text(roleKeys[role] ?? "sourceUnknown")} · {text(state)}
        </span>
      </div>
    </li>
  );
}
