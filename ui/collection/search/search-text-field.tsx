import { Mic, Square, X } from "lucide-react";
import type { RefObject } from "react";
import { withColon } from "../../../texts/with-colon";
import { goToFound } from "../../shell/base/arrow-keys";
import { useStore } from "../../shell/base/store";
import { useRoot, useRootState } from "../../shell/root/context";
import type { SearchField } from "../../shell/root/search";
import type { SearchCriteria } from "../../shell/root/search-criteria";
import { isOccupied } from "../../shell/root/types";
import { InlineAutocomplete } from "../completion/inline-autocomplete";
import { useSuggestions } from "../completion/use-suggestions";

type FieldLabels = Readonly<Record<SearchField, string>>;

const labels: FieldLabels = { artist: "Interpret / Band", track: "Liedtitel", album: "Albumtitel" };
const labelsOfKind: Partial<Record<SearchCriteria["kind"], FieldLabels>> = {
  Buch: { artist: "Autor", track: "Liedtitel", album: "Titel / Reihe / Band" },
  VC: { artist: "Interpret / Hauptdarsteller", track: "Film / Clip", album: "Kassette / Film" },
};

interface SearchTextFieldProps {
  field: SearchField;
  inputRef?: RefObject<HTMLInputElement | null>;
}

/** One text to look for: typed, completed or spoken. */
export function SearchTextField({ field, inputRef }: SearchTextFieldProps) {
  const { translateText, locale, search, stopVoiceActivity } = useRoot();
  const value = useStore(search.state, (state) => state.criteria[field]);
  const kind = useStore(search.state, (state) => state.criteria.kind);
  const listening = useRootState((state) => state.listening);
  const mute = useRootState((state) => !state.voiceEnabled || isOccupied(state));
  const onCompilations = useStore(search.state, (state) => state.criteria.includeCompilations);
  const suggestions = useSuggestions(field, onCompilations);
  const label = translateText((labelsOfKind[kind] ?? labels)[field]);
  return (
    <div className="search-text" data-field-id1988="3025" data-field-key1988={field}>
      <InlineAutocomplete
        {...(inputRef && { ref: inputRef })}
        name={field}
        aria-label={label}
        placeholder={label}
        value={value}
        onValueChange={(text) => search.setCriteria({ [field]: text })}
        options={suggestions}
        locale={locale()}
        implicitAccept={false}
        onKeyDown={(event) => goToFound(event, ".result-main, .result-list button")}
      />
      {value !== "" && (
        <button
          type="button"
          className="icon"
          aria-label={`${withColon(label)} ${translateText("Suche leeren")}`}
          data-field-id1988="3026"
          onClick={({ currentTarget }) => {
            // The button goes with the text, and whoever pressed it wants to type another one.
            currentTarget.parentElement?.querySelector("input")?.focus();
            search.setCriteria({ [field]: "" });
          }}
        >
          <X aria-hidden />
        </button>
      )}
      <button
        type="button"
        className="icon"
        aria-label={`${withColon(label)} ${translateText(listening ? "Stoppen" : "diktieren")}`}
        data-field-id1988="3778"
        disabled={mute}
        onClick={listening ? stopVoiceActivity : () => search.dictateSearchField(field)}
      >
        {listening ? <Square aria-hidden /> : <Mic aria-hidden />}
      </button>
    </div>
  );
}
