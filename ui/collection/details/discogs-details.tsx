/*
 * Turns what a record holds from its release into a link and three groups of lines: notes,
 * identifiers and credits. WrittenLines gets each group even if it is empty, so what happens
 * without lines is decided there.
 */
import { ExternalLink } from "lucide-react";
import type { MediaRecord } from "../../../records/record";
import { releasePage } from "../../../shared/discogs";
import { useRoot } from "../../shell/root/context";
import { WrittenLines } from "./unfolding";

/** What was taken over from a release beyond the facts of the medium. */
export function DiscogsDetails({ record }: { record: MediaRecord }) {
  const { translateText } = useRoot();
  // Identifiers and credits may be missing in a record. They then count as empty lists, without
  // which the calls of map below would fail.
  const { discogs_id: release, discogs_notes: notes, identifiers = [], credits = [] } = record;
  return (
    <>
      {release && (
        <a
          className="details-link"
          href={releasePage(release)}
          target="_blank"
          rel="noreferrer"
          data-field-id1988="3120"
        >
          {translateText("Auf Discogs ansehen")}
          <ExternalLink aria-hidden />
        </a>
      )}
      <WrittenLines number={3121} title="Discogs-Notizen" lines={notes ? [notes] : []} />
      <WrittenLines
        number={3122}
        title="Kennungen"
        lines={identifiers.map(({ type, value, description }) => join([type, value, description], ": "))}
      />
      <WrittenLines
        number={3123}
        title="Mitwirkende"
        lines={credits.map(({ name, role, tracks }) => join([name, role, tracks], " · "))}
      />
    </>
  );
}

/**
 * Missing and empty parts are dropped with their separator: the type "Barcode" and the value "1"
 * without a description give "Barcode: 1".
 */
function join(texts: readonly (string | undefined)[], separator: string): string {
  return texts.filter(Boolean).join(separator);
}
