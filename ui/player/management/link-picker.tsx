/** Finds media of the collection and chooses some of them. */
import { useMemo, useState } from "react";
import { derived } from "../../../records/derived";
import { displayTitle, recordArtist } from "../../../records/display";
import { kindLabel } from "../../../records/kinds";
import type { MediaRecord } from "../../../records/record";
import { foldPlain } from "../../../shared/text";
import { goDownList, goToFound } from "../../shell/base/arrow-keys";
import { useRoot } from "../../shell/root/context";
import { uniqueNonEmpty } from "../list-values";
import { Pager } from "../screens/pager";

const PAGE_SIZE = 50;
const MEDIUM = ".link-picker .list input";

interface LinkPickerProps {
  collection: readonly MediaRecord[];
  /** The ids of the chosen media. */
  value: readonly string[];
  onChange(value: string[]): void;
  t(key: string, parameters?: Readonly<Record<string, unknown>>): string;
  /** Likely media; they are not chosen by being suggested. */
  suggestions?: readonly string[];
  disabled?: boolean;
}

const searchedText = derived((medium: MediaRecord) =>
  foldPlain([recordArtist(medium), displayTitle(medium), medium.shelf, medium.position].join(" ")),
);

export function CollectionLinkPicker1500({
  collection,
  disabled = false,
  onChange,
  suggestions = [],
  t,
  value,
}: LinkPickerProps) {
  const { translateText } = useRoot();
  const [search, setSearch] = useState("");
  const [wanted, setWanted] = useState(0);
  const found = useMemo(() => {
    const text = foldPlain(search);
    return text ? collection.filter((medium) => searchedText(medium).includes(text)) : collection;
  }, [collection, search]);
  const pages = Math.max(1, Math.ceil(found.length / PAGE_SIZE));
  const page = Math.min(wanted, pages - 1);

  function choose(id: string, isOn: boolean): void {
    onChange(isOn ? uniqueNonEmpty([...value, id]) : value.filter((chosen) => chosen !== id));
  }

  return (
    <div className="link-picker">
      <label className="field" data-field-id1988={3498}>
        {t("collectionSearch")}
        <input
          type="search"
          data-field-id1988={3499}
          value={search}
          onChange={({ target }) => {
            setSearch(target.value);
            setWanted(0);
          }}
          onKeyDown={(event) => goToFound(event, MEDIUM)}
        />
      </label>
      {suggestions.length > 0 && <p className="notice">{t("candidateNote")}</p>}
      <p className="quiet">{t("collectionSelection", { count: value.length })}</p>
      <ul className="list" onKeyDown={(event) => goDownList(event, MEDIUM)}>
        {found.slice(page * PAGE_SIZE, (page + 1) * PAGE_SIZE).map((medium) => (
          <li key={medium.id}>
            <label
              className="choice"
              data-field-id1988={3500}
              data-field-key1988={medium.id}
              data-candidate={suggestions.includes(medium.id) || undefined}
            >
              <input
                type="checkbox"
                data-field-id1988={3501}
                checked={value.includes(medium.id)}
                disabled={disabled}
                onChange={({ target }) => choose(medium.id, target.checked)}
              />
              <span>
                <b>{displayTitle(medium) || t("untitled")}</b>
                <span className="quiet">
                  {[recordArtist(medium), translateText(kindLabel(medium))].filter(Boolean).join(" · ")} ·{" "}
                  {medium.shelf || "—"} / {medium.position || "—"}
                </span>
              </span>
            </label>
          </li>
        ))}
      </ul>
      <div className="row pager">
        <Pager page={page} pages={pages} onPage={setWanted} t={t} ids={[3502, 3503]} />
      </div>
    </div>
  );
}
