/** How the comparison writes what a medium and a release say. */
import { isPlainRecord } from "../../shared/json";
import { withColon } from "../../texts/with-colon";
import { CoverImage } from "../../ui/shell/root/cover-image";

export type Translate = (german: string) => string;

/** What the parts of a value are called. */
const discogsFieldLabels: Readonly<Record<string, string>> = {
  name: "Name",
  role: "Rolle",
  tracks: "Lieder",
  position: "Liedposition",
  title: "Liedtitel",
  artist: "Interpret",
  duration: "Laufzeit",
  group: "Werk / Gruppe",
  side: "Seite",
  counter: "Anfangszählerstand",
  year: "Jahr",
  id: "Kennung",
  type: "Art",
  value: "Wert",
  description: "Beschreibung",
  descriptions: "Beschreibungen",
  qty: "Medienanzahl",
  text: "Text",
  anv: "Namensvariante",
  join: "Verknüpfung",
  resource_url: "Quelle",
  thumbnail_url: "Vorschaubild",
};

interface ValueProps {
  value: unknown;
  tr: Translate;
}

export function DiscogsValueView({ value, tr, field }: ValueProps & { field?: string }) {
  if (isNothing(value) || (Array.isArray(value) && value.length === 0)) {
    return <p className="quiet">{tr("Keine Angabe")}</p>;
  }
  if (Array.isArray(value)) {
    return (
      <ul>
        {value.map((item, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: values have no other key, and never change their order
          <li key={index}>
            <DiscogsValueView value={item} tr={tr} />
          </li>
        ))}
      </ul>
    );
  }
  if (isPlainRecord(value)) {
    return (
      <dl>
        {namedParts(value).map(([name, part]) => (
          <div key={name}>
            <dt>{nameOf(name, tr)}</dt>
            <dd>
              <DiscogsValueView value={part} tr={tr} />
            </dd>
          </div>
        ))}
      </dl>
    );
  }
  const text = String(value);
  return (
    <>
      {field === "cover" && (
        <CoverImage cover={text} alt={tr("Cover")} loading="lazy" referrerPolicy="no-referrer" />
      )}
      {!isOwnPicture(text) && <p>{text}</p>}
    </>
  );
}

export function DiscogsTrackListView({ value, tr }: ValueProps) {
  const tracks: unknown[] = Array.isArray(value) ? value : [];
  if (tracks.length === 0) return <p className="quiet">{tr("Keine Angabe")}</p>;
  return (
    <ol>
      {tracks.filter(isPlainRecord).map(({ position, title, ...details }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: tracks have no other key that is there and distinct
        <li key={index}>
          <strong>
            {String(position || "—")} · {String(title || tr("Ohne Liedtitel"))}
          </strong>
          {namedParts(details).map(([name, detail]) => (
            <span key={name} className="quiet">
              {withColon(nameOf(name, tr))} {isPlainRecord(detail) ? JSON.stringify(detail) : String(detail)}
            </span>
          ))}
        </li>
      ))}
    </ol>
  );
}

function namedParts(value: Record<string, unknown>): [string, unknown][] {
  return Object.entries(value).filter(([, part]) => !isNothing(part) && !isOwnPicture(part));
}

function nameOf(name: string, tr: Translate): string {
  const german = discogsFieldLabels[name];
  return german ? tr(german) : name;
}

/** A film on a cassette may have a photo of its own, whose text is a hundred pages long. */
function isOwnPicture(value: unknown): boolean {
  return typeof value === "string" && value.startsWith("data:");
}

function isNothing(value: unknown): boolean {
  return value === undefined || value === null || value === "";
}
