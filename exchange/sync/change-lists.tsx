/** Says what would change, and names the media only where somebody asks: there may be all of a large collection. */
import { type ReactNode, useState } from "react";
import { lineOf, type MediumLine } from "../../documents/medium-line";
import { withColon } from "../../texts/with-colon";
import { formatCount } from "../../ui/shell/base/format-count";
import { useRoot } from "../../ui/shell/root/context";
import { ChangeCounts } from "../sync-values";
import type { Changes } from "./contract";

type Change = keyof Changes;
export const CHANGES: readonly Change[] = ["added", "edited", "deleted"];
type ChangeWords = Readonly<Record<Change, string>>;

const SHOWN_AT_ONCE = 30;

interface DetailsProps {
  lines: readonly { change?: string; medium: MediumLine }[];
  heading: ReactNode;
  number?: number | undefined;
  fieldKey?: string;
}

export function MediaDetails({ lines, heading, number, fieldKey }: DetailsProps) {
  const { translateText } = useRoot();
  const [open, setOpen] = useState(false);
  const [shown, setShown] = useState(SHOWN_AT_ONCE);
  return (
    <details className="media-details" onToggle={({ currentTarget }) => setOpen(currentTarget.open)}>
      <summary data-field-id1988={number} data-field-key1988={fieldKey}>
        {heading}
      </summary>
      {open && (
        <ul>
          {lines.slice(0, shown).map(({ change, medium }) => (
            <li key={`${change}${medium.id}`}>
              {change && <span className="quiet">{withColon(change)} </span>}
              {lineOf(medium)}
            </li>
          ))}
        </ul>
      )}
      {open && lines.length > shown && (
        <button type="button" data-field-id1988="3991" onClick={() => setShown(shown + SHOWN_AT_ONCE)}>
          {translateText("Weitere 30 anzeigen")}
        </button>
      )}
    </details>
  );
}

/** One list for each kind of change that there is. */
export function ChangeLists({
  changes,
  words,
  number,
}: {
  changes: Changes;
  words: ChangeWords;
  number?: number;
}) {
  const { locale } = useRoot();
  return (
    <div className="cloud-deltas">
      <ChangeCounts counts={changes} words={words} />
      {CHANGES.filter((change) => changes[change].length > 0).map((change) => (
        <MediaDetails
          key={change}
          lines={changes[change].map((medium) => ({ medium }))}
          heading={`${words[change]} (${formatCount(changes[change].length, locale())})`}
          number={number}
          fieldKey={change}
        />
      ))}
    </div>
  );
}
