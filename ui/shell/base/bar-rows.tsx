import { formatCount } from "./format-count";
import "./bar-rows.css";

const MOST_ROWS = 18;

interface BarRowsProps {
  /** In the order to show; the first ones are drawn. */
  rows: readonly { label: string; count: number }[];
  /** Shown when there are none. */
  empty: string;
}

/** Counts as horizontal bars, measured by the largest. */
export function BarRows({ rows, empty }: BarRowsProps) {
  if (rows.length === 0) return <p className="quiet">{empty}</p>;
  const largest = rows.reduce((most, { count }) => Math.max(most, count), 1);
  return (
    <ul className="bar-rows">
      {rows.slice(0, MOST_ROWS).map(({ label, count }) => (
        <li key={label} data-field-key1988={label}>
          <span>{label || "—"}</span>
          <span className="number">{formatCount(count)}</span>
          <span className="bar">
            <span style={{ width: `${(count / largest) * 100}%` }} />
          </span>
        </li>
      ))}
    </ul>
  );
}
