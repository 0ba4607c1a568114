/** What else narrows the list in its own window: years and sources. */
import type { MusicSourceId } from "../../../shared/music";
import { useLabels, useMusicPage, usePageState } from "../screens/context";
import { MusicDialog1500 } from "../screens/music-dialog";
import { ListCounts } from "./collection-counts";
import { FilterSummary } from "./filters";

const EARLIEST_YEAR = 1000;
const LATEST_YEAR = 2200;

export function ViewDialog() {
  const page = useMusicPage();
  const { text, window: windowText } = useLabels();
  return (
    <MusicDialog1500 t={text} title={windowText("viewCollection")} onClose={() => page.closeDialog("view")}>
      <div className="year-fields">
        <YearField name="yearFrom" />
        <YearField name="yearTo" />
      </div>
      <SourceFilter />
      <ListCounts />
      <FilterSummary inDialog />
    </MusicDialog1500>
  );
}

function YearField({ name }: { name: "yearFrom" | "yearTo" }) {
  const page = useMusicPage();
  const { window: windowText } = useLabels();
  const year = usePageState((state) => state[name]);
  return (
    <label className="field" data-field-id1988="3935" data-field-key1988={name}>
      {windowText(name)}
      <input
        type="number"
        min={EARLIEST_YEAR}
        max={LATEST_YEAR}
        value={year}
        onChange={({ target }) => page.browse({ [name]: target.value })}
      />
    </label>
  );
}

function SourceFilter() {
  const page = useMusicPage();
  const { text, window: windowText } = useLabels();
  const source = usePageState((state) => state.source);
  const names: Record<MusicSourceId, string> = {
    primary: text("primarySource"),
    fallback: text("fallbackSource"),
    additional: text("sources"),
    share1990: "OneDrive",
    indexed1990: windowText("musicIndex"),
  };
  return (
    <label className="field" data-field-id1988="3936">
      {windowText("source")}
      <select
        value={source}
        onChange={({ target }) => page.browse({ source: target.value as MusicSourceId | "" })}
      >
        <option value="">{text("all")}</option>
        {Object.entries(names).map(([id, name]) => (
          <option key={id} value={id}>
            {name}
          </option>
        ))}
      </select>
    </label>
  );
}
