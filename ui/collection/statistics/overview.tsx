import type { MediaRecord } from "../../../records/record";
import type { CollectionStatistics } from "../../../records/statistics";
import { formatCount } from "../../shell/base/format-count";
import { useRoot } from "../../shell/root/context";

const counts: readonly (readonly [NumberOf<CollectionStatistics>, string])[] = [
  ["total", "Sammlungseinträge"],
  ["cd", "CD-Einträge"],
  ["lp", "LP-Einträge"],
  ["vc", "VC-Einträge"],
  ["mc", "MC-Einträge"],
  ["tb", "TB-Einträge"],
  ["md", "MD-Einträge"],
  ["books", "Buch-Einträge"],
  ["discCount", "Erfasste Einzelmedien"],
  ["trackEntries", "Lied-Einträge"],
  ["uniqueTitles", "Unterschiedliche Liedtitel"],
  ["uniqueCombinations", "Titel und Interpret"],
  ["withTracks", "Einträge mit Liedlisten"],
  ["linked", "Mit Discogs verbunden"],
];
const lastCounts: typeof counts = [
  ["unmatched", "Ohne Discogs-Zuordnung"],
  ["missing", "Leere Hüllen"],
  ["unknownArtists", "Lieder ohne bekannten Interpreten"],
];

type NumberOf<Counts> = { [Name in keyof Counts]: Counts[Name] extends number ? Name : never }[keyof Counts];

interface OverviewProps {
  /** Of the media that the interface shows. */
  statistics: CollectionStatistics;
  /** Every medium. */
  items: readonly MediaRecord[];
}

export function Overview({ statistics, items }: OverviewProps) {
  const { translateText, locale } = useRoot();
  const isConfirmed = (record: MediaRecord) => record.discogs_match === "confirmed";
  const confirmed = items.filter(isConfirmed).length;
  const unproven = items.filter((record) => record.discogs_id && !isConfirmed(record)).length;
  const all: [label: string, count: number][] = [
    ...counts.map(([name, label]): [string, number] => [label, statistics[name]]),
    ["Ungeprüfte Discogs-Zuordnungen", unproven],
    ["Bestätigte Discogs-Zuordnungen", confirmed],
    ...lastCounts.map(([name, label]): [string, number] => [label, statistics[name]]),
  ];
  const card = ([label, count]: (typeof all)[number]) => (
    <div key={label} data-field-id1988="3058" data-field-key1988={label}>
      <dd>{formatCount(count, locale())}</dd>
      <dt>{translateText(label)}</dt>
    </div>
  );
  const [total, ...others] = all;
  const none = others.filter(([, count]) => count === 0);
  return (
    <>
      <dl className="statistics-counts">
        {total && card(total)}
        {others.filter(([, count]) => count > 0).map(card)}
      </dl>
      {/* Whoever collects one kind only would look for it among the zeros of all others. */}
      {none.length > 0 && <dl className="statistics-none">{none.map(card)}</dl>}
      <Coverage share={items.length === 0 ? 0 : (statistics.withTracks / items.length) * 100} />
    </>
  );
}

/** How much of the collection can be found by its songs. */
function Coverage({ share }: { share: number }) {
  const { translateText, locale } = useRoot();
  return (
    <section className="card">
      <h2>{translateText("Datenabdeckung")}</h2>
      <progress max={100} value={share} aria-label={translateText("Einträge mit Liedlisten")} />
      <p>
        <strong>{formatCount(Math.round(share), locale())} %</strong> ·{" "}
        {translateText("Einträge mit Liedlisten")}
      </p>
      <ul className="statistics-notes quiet">
        <li>
          {translateText(
            "Mehrfachvorkommen zählen je Exemplar. Unterschiedliche Liedtitel werden nach bereinigtem Titeltext gezählt; Titel und Interpret werden gemeinsam gesondert gezählt. Abweichende Schreibweisen und Versionen können getrennt bleiben.",
          )}
        </li>
        <li>
          {translateText(
            "Lieddaten aus ungeprüften Discogs-Referenzen sind enthalten. Die genaue Ausgabe muss noch am Medium bestätigt werden.",
          )}
        </li>
        <li>
          {translateText(
            "Die Anzahl der Einzelmedien nutzt die erfasste Stückzahl. Unbekannte Stückzahlen werden nicht mitgezählt.",
          )}
        </li>
      </ul>
    </section>
  );
}
