import { Mic, Search, Square } from "lucide-react";
import type { FormEvent, RefObject } from "react";
import { recordFormatNames } from "../../../records/display";
import { kindLabel, type MediaKind, normalizeVisibleKinds } from "../../../records/kinds";
import type { RecordFormat } from "../../../records/record";
import { goAlongRow } from "../../shell/base/arrow-keys";
import { useStore } from "../../shell/base/store";
import { useRoot, useRootState } from "../../shell/root/context";
import { findVisibleItems } from "../../shell/root/found-media";
import { isOccupied } from "../../shell/root/types";
import { GenreFilterField } from "../genres/genre-filter-field";
import { SearchTextField } from "./search-text-field";
import "./search-form.css";

interface SearchFormProps {
  firstField: RefObject<HTMLInputElement | null>;
}

export function SearchForm({ firstField }: SearchFormProps) {
  const { translateText, search } = useRoot();
  const query = useStore(search.state, (state) => state.criteria.query);
  const heardQuestion = useStore(search.state, (state) => state.heardQuestion);
  const includeCompilations = useStore(search.state, (state) => state.criteria.includeCompilations);
  const searchesRecords = useStore(search.state, (state) => state.criteria.kind === "Schallplatte");

  function submit(event: FormEvent<HTMLFormElement>): void {
    event.preventDefault();
    search.submitSearchForm(event.currentTarget);
  }

  return (
    // Half a year finds nothing, which says enough; the browser would complain in its own language.
    <form className="search-form" noValidate onSubmit={submit}>
      <KindChoice />
      <div className="search-filters">
        <GenreFilter />
        <YearField name="yearFrom" label="Jahr von" ids={["3021", "3022"]} />
        <YearField name="yearTo" label="Jahr bis" ids={["3023", "3024"]} />
      </div>
      <div className="search-texts">
        <SearchTextField field="artist" inputRef={firstField} />
        <SearchTextField field="track" />
        <SearchTextField field="album" />
        {query !== "" && (
          <label className="field" data-field-id1988="3027">
            {translateText("Suchbegriff")}
            <input
              name="query"
              data-field-id1988="3028"
              value={query}
              onChange={({ currentTarget }) => search.setCriteria({ query: currentTarget.value })}
            />
          </label>
        )}
        {searchesRecords && <FormatChoice />}
        {heardQuestion !== "" && (
          <p className="heard-question quiet" role="status" data-field-id1988="3029">
            <Mic aria-hidden />
            {heardQuestion}
          </p>
        )}
        <div className="search-start">
          <label className="choice" data-field-id1988="3030">
            <input
              type="checkbox"
              data-field-id1988="3031"
              checked={includeCompilations}
              onChange={({ currentTarget }) =>
                search.setCriteria({ includeCompilations: currentTarget.checked })
              }
            />
            {translateText("Auch auf Samplern")}
          </label>
          <button type="submit" data-field-id1988="3032" data-autocomplete-submit>
            <Search aria-hidden />
            {translateText("Suchen")}
          </button>
        </div>
      </div>
    </form>
  );
}

/** Where is …? The first question of all turns the voice module on. */
function QuestionButton() {
  const { translateText, search, stopVoiceActivity } = useRoot();
  const listening = useRootState((state) => state.listening);
  const occupied = useRootState(isOccupied);
  return (
    <button
      type="button"
      className={listening ? "sign danger listening" : "sign"}
      data-field-id1988="3019"
      disabled={occupied}
      onClick={listening ? stopVoiceActivity : search.askSpokenSearch}
    >
      {listening ? <Square aria-hidden /> : <Mic aria-hidden />}
      {listening ? (
        <span>{translateText("Stoppen")}</span>
      ) : (
        <span>
          {translateText("Suchfrage sprechen")}
          <small className="quiet">{translateText("Tippen und fragen: Wo steht …?")}</small>
        </span>
      )}
    </button>
  );
}

function KindChoice() {
  const { translateText, search, voice } = useRoot();
  const chosen = useStore(search.state, (state) => state.criteria.kind);
  const kinds = normalizeVisibleKinds(useRootState((state) => state.preferences.visibleKinds));
  const choice = (kind: MediaKind | "all", label: string) => (
    <button
      key={kind}
      type="button"
      data-field-id1988="3020"
      data-field-key1988={kind}
      aria-pressed={kind === chosen}
      // One stop for the keyboard, whose arrows lead on.
      tabIndex={kind === chosen ? 0 : -1}
      onClick={() => search.setCriteria({ kind })}
    >
      {translateText(label)}
    </button>
  );
  return (
    <div className="search-kinds">
      {voice.available && <QuestionButton />}
      <h2>{translateText("Musik suchen")}</h2>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't be a row of buttons */}
      <div
        className="segments filter slides"
        role="group"
        aria-label={translateText("Medium")}
        onKeyDown={goAlongRow}
      >
        {choice("all", "Alle")}
        {kinds.map((kind) => choice(kind, kindLabel(kind)))}
      </div>
    </div>
  );
}

function GenreFilter() {
  const { translateText, state, search } = useRoot();
  const items = useRootState((root) => root.items);
  const preferences = useRootState((root) => root.preferences);
  const genre = useStore(search.state, (searched) => searched.criteria.genre);
  return (
    <GenreFilterField
      items={findVisibleItems(items, preferences)}
      value={genre}
      tr={translateText}
      onOpen={() => state.set({ genreDialog: true })}
      onReset={() => search.setCriteria({ genre: "all" })}
    />
  );
}

function FormatChoice() {
  const { translateText, search } = useRoot();
  const format = useStore(search.state, (state) => state.criteria.recordFormat);
  return (
    <label className="field" data-field-id1988="3046">
      {translateText("Plattenformat")}
      <select
        data-field-id1988="3047"
        value={format}
        onChange={({ currentTarget }) =>
          search.setCriteria({ recordFormat: currentTarget.value as RecordFormat | "all" })
        }
      >
        <option value="all">{translateText("Alle")}</option>
        {Object.entries(recordFormatNames).map(([value, label]) => (
          <option key={value} value={value}>
            {translateText(label)}
          </option>
        ))}
      </select>
    </label>
  );
}

interface YearFieldProps {
  name: "yearFrom" | "yearTo";
  label: string;
  ids: readonly [field: string, input: string];
}

function YearField({ name, label, ids: [fieldId, inputId] }: YearFieldProps) {
  const { translateText, search } = useRoot();
  const year = useStore(search.state, (state) => state.criteria[name]);
  return (
    <label className="field" data-field-id1988={fieldId}>
      {translateText(label)}
      <input
        type="number"
        min={1800}
        max={2200}
        placeholder="—"
        data-field-id1988={inputId}
        value={year}
        onChange={({ currentTarget }) => search.setCriteria({ [name]: currentTarget.value })}
        // Turning the wheel is meant to scroll the results.
        onWheel={({ currentTarget }) => currentTarget.blur()}
      />
    </label>
  );
}
