import { useEffect } from "react";
import { translateSettingsText } from "../../../texts/translate";
import { withColon } from "../../../texts/with-colon";
import { goAlongRow } from "../../shell/base/arrow-keys";
import { formatCount } from "../../shell/base/format-count";
import { changeMusicSettings } from "../management/source-actions";
import { physicalFormatOrder1503 } from "../media-filter";
import { filterTabs } from "../page/state";
import { MinimumBitrateChoice } from "../screens/bitrate-choice";
import { ChoiceList1500 } from "../screens/choice-list";
import { useLabels, useMusicPage, usePageState } from "../screens/context";
import { genreOptions, languageLabel } from "../screens/labels";
import { MusicDialog1500 } from "../screens/music-dialog";

const DEFAULT_BITRATE = 128_000;

function formatLabel(format: string, text: (key: string) => string): string {
  if (format === "unassigned") return text("mediaUnassigned1503");
  if (format === "Vinyl") return text("mediaOtherVinyl1503");
  return format === "Maxi" ? "Maxi-Single" : format;
}

/** What the list is narrowed to, in one line. */
export function useFilterText(): string {
  const { text } = useLabels();
  const { genres, languages, media } = usePageState((state) => state.filters);
  const listed = (chosen: readonly string[] | null, labels: (chosen: readonly string[]) => string) => {
    if (chosen === null) return text("all");
    return chosen.length === 0 ? text("none") : labels(chosen);
  };
  const view = usePageState((state) => state.view);
  return [
    `${withColon(text("genres"))} ${genres === null ? text("all") : text("filterCount", { count: genres.length })}`,
    `${withColon(text("languages"))} ${listed(languages, (tags) => {
      const first = tags.slice(0, 2).map((tag) => languageLabel(tag, text));
      return first.join(", ") + (tags.length > 2 ? " …" : "");
    })}`,
    `${withColon(text("mediaFilter1503"))} ${listed(media, (formats) => formats.map((each) => formatLabel(each, text)).join(", "))}`,
    ...(view === "favourites" || view === "playlists" ? [text(view)] : []),
  ].join(" · ");
}

export function FilterSummary({ inDialog = false }: { inDialog?: boolean }) {
  const page = useMusicPage();
  const { text } = useLabels();
  const summary = useFilterText();
  const bitrate = usePageState((state) => state.status?.settings.minimumBitrate ?? DEFAULT_BITRATE);
  const matchMode = usePageState((state) => (state.query && !inDialog ? state.matchMode : undefined));
  // A list that leaves nothing out needs no words about it.
  const hasFilter = usePageState((state) => Object.values(state.filters).some((chosen) => chosen !== null));
  const tells = hasFilter || inDialog;
  return (
    <p
      className={tells || matchMode ? "filter-summary quiet" : "visually-hidden"}
      role="status"
      data-field-id1988={3542}
    >
      <span className={tells ? undefined : "visually-hidden"}>
        {withColon(text("activeFilters"))} {summary} · {withColon(text("minimumBitrate"))}{" "}
        {Math.round(bitrate / 1000)} kbit/s (MP3)
      </span>
      {matchMode && (
        <button
          type="button"
          className="bare link"
          data-field-id1988={3543}
          onClick={() => {
            const { query, searchField } = page.state.get();
            page.state.set({ pendingSearch: searchField.trim() || query });
          }}
        >
          {text(matchMode === "start" ? "searchStart" : "searchText")}
        </button>
      )}
    </p>
  );
}

export function FiltersDialog() {
  const page = useMusicPage();
  const { text } = useLabels();
  const tab = usePageState((state) => state.filterTab);
  const total = usePageState((state) => state.total);
  const isReady = usePageState((state) => state.status?.ready === true);
  const isLoading = usePageState((state) => state.listLoading);
  const stats = usePageState((state) => state.status?.stats);
  return (
    <MusicDialog1500 t={text} title={text("filters")} onClose={() => page.closeDialog("filters")}>
      <div className="tabs" role="tablist" onKeyDown={goAlongRow}>
        {filterTabs.map((each) => (
          <button
            key={each}
            type="button"
            role="tab"
            data-field-id1988={3626}
            data-field-key1988={each}
            aria-selected={tab === each}
            tabIndex={tab === each ? 0 : -1}
            onClick={() => page.state.set({ filterTab: each })}
          >
            {text(each)}
          </button>
        ))}
      </div>
      {tab === "genres" && <GenreFilter />}
      {tab === "languages" && <LanguageFilter />}
      {tab === "mediaFilter1503" && <MediaFilter />}
      {tab === "quality1601" && <QualityFilter />}
      <p role="status" data-field-id1988={3627}>
        {withColon(translateSettingsText(page.language(), "Katalogeinträge"))}{" "}
        {stats ? formatCount(stats.records, page.language()) : "—"} ·{" "}
        {!isReady
          ? text("catalogueInitializing")
          : isLoading
            ? text("loading")
            : text("results", { count: total })}
        {tab === "languages" && stats?.languageUnknown
          ? ` · ${text("unknownLanguagesCount", { count: stats.languageUnknown })}`
          : ""}
      </p>
      <FilterSummary inDialog />
      <div className="dialog-actions">
        <button type="button" data-field-id1988={3628} onClick={page.clearMusicFilters1500}>
          {text("clear")}
        </button>
      </div>
    </MusicDialog1500>
  );
}

function GenreFilter() {
  const page = useMusicPage();
  const { text } = useLabels();
  const genres = usePageState((state) => state.genres);
  const value = usePageState((state) => state.filters.genres);
  const options = [
    { id: "unknown", label: text("unknown") },
    ...genreOptions(
      genres.filter(({ enabled, id }) => enabled && id !== "unknown"),
      page.language(),
    ),
  ];
  return (
    <ChoiceList1500
      title={text("genres")}
      options={options}
      value={value}
      onChange={(chosen) => page.setFilters({ genres: chosen })}
    />
  );
}

function LanguageFilter() {
  const page = useMusicPage();
  const { text } = useLabels();
  const languages = usePageState((state) => state.languages);
  const value = usePageState((state) => state.filters.languages);
  const tags = ["unknown", ...languages.filter((tag) => tag !== "unknown")];
  return (
    <ChoiceList1500
      title={text("languages")}
      options={tags.map((tag) => ({ id: tag, label: languageLabel(tag, text) }))}
      value={value}
      onChange={(chosen) => page.setFilters({ languages: chosen })}
    />
  );
}

function MediaFilter() {
  const page = useMusicPage();
  const { text } = useLabels();
  const value = usePageState((state) => state.filters.media);
  // Nobody should wait for it after the choice. Whoever chooses hears of a failure.
  useEffect(() => void page.tellCollection().catch(() => {}), [page]);
  return (
    <>
      <ChoiceList1500
        title={text("mediaFilter1503")}
        options={physicalFormatOrder1503.map((format) => ({ id: format, label: formatLabel(format, text) }))}
        value={value}
        onChange={(chosen) => page.setFilters({ media: chosen })}
      />
      <p className="quiet">{text("mediaFilterHelp1503")}</p>
    </>
  );
}

function QualityFilter() {
  const page = useMusicPage();
  const { text } = useLabels();
  const bitrate = usePageState((state) => state.status?.settings.minimumBitrate ?? DEFAULT_BITRATE);
  return (
    <div className="stack">
      <MinimumBitrateChoice
        value={bitrate}
        onChange={(minimumBitrate) =>
          void changeMusicSettings(page, { minimumBitrate }, text("sourceSettingsSaved"))
        }
      />
      {["minimumHint1601", "minimumAdvanced1601", "minimumUnknown1601"].map((key) => (
        <p key={key} className="quiet">
          {text(key)}
        </p>
      ))}
    </div>
  );
}
