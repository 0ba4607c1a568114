/*
 * Lets a person pick the owned medium that a release is compared with. Up to 500 media go straight
 * into the select; above that a search field appears and only its finds are offered. The chosen
 * target belongs to the caller, and only the search text is kept here.
 */
import { useDeferredValue, useMemo, useState } from "react";
import { findForAssignment } from "../../records/catalogue-search";
import { kindLabel } from "../../records/kinds";
import type { MediaRecord } from "../../records/record";
import { artistNames, type DiscogsRelease } from "../../records/release";
import { useRoot } from "../../ui/shell/root/context";
import type { PageText } from "./online-panel";

interface TargetChoiceProps {
  text: PageText;
  release: DiscogsRelease;
  owned: readonly MediaRecord[];
  target: MediaRecord | undefined;
  disabled: boolean;
  onChange(target: MediaRecord | undefined): void;
}

/** Nobody reads a longer list, and the page would stand still while it is drawn. */
const MOST_ENTRIES = 500;

/** The media that a release may be compared with; of a large collection those that a search finds. */
export function TargetChoice({ text, release, owned, target, disabled, onChange }: TargetChoiceProps) {
  const { translateText } = useRoot();
  // Exactly 500 media still count as small and are all listed.
  const isLarge = owned.length > MOST_ENTRIES;
  // The artists are only the starting text: a release that changes while this stays mounted
  // doesn't replace what the field holds.
  const [search, setSearch] = useState(() => artistNames(release.artists));
  // Lets the field keep up with typing while the search and the long list follow later.
  const sought = useDeferredValue(search);
  const found = useMemo(
    () => (isLarge ? findForAssignment(owned, sought, MOST_ENTRIES) : owned),
    [isLarge, owned, sought],
  );
  // A target that the search doesn't find goes in front, since the select could not show a value
  // that has no option.
  const entries = target && !found.includes(target) ? [target, ...found] : found;
  return (
    <>
      {isLarge && (
        <input
          type="search"
          data-field-id1988="3979"
          aria-label={translateText("Eintrag im Regal suchen")}
          placeholder={translateText("Interpret, Album, Fach oder Platz …")}
          value={search}
          disabled={disabled}
          onChange={(event) => setSearch(event.target.value)}
        />
      )}
      <label className="field" data-field-id1988="3980">
        {text("existing")}
        <select
          value={target?.id ?? ""}
          disabled={disabled}
          onChange={({ target: { value } }) => onChange(owned.find(({ id }) => id === value))}
        >
          <option value="">{text("chooseTarget")}</option>
          {entries.map((medium) => (
            <option key={medium.id} value={medium.id}>
              {medium.discogs_id === release.id && "✓ "}
              {medium.artist} · {medium.title} · {translateText(kindLabel(medium))} · {medium.shelf}/
              {medium.position}
            </option>
          ))}
        </select>
      </label>
    </>
  );
}
