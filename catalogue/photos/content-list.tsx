import { useRoot } from "../../ui/shell/root/context";
import type { ContentLine } from "./content-lines";

interface ContentListProps {
  lines: readonly ContentLine[];
  onChange(lines: ContentLine[]): void;
}

/** The lines that may become songs or clips: those that are ticked will. */
export function ContentList({ lines, onChange }: ContentListProps) {
  const { translateText } = useRoot();
  const change = (place: number, changed: Partial<ContentLine>) =>
    onChange(lines.map((line, index) => (index === place ? { ...line, ...changed } : line)));
  return (
    <ol className="photo-contents">
      {lines.map((line, place) => {
        const label = (german: string) => `${translateText(german)} ${place + 1}`;
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: the lines keep their places
          <li key={place} data-field-key1988={place}>
            <input
              type="checkbox"
              aria-label={label("Inhalt übernehmen")}
              checked={line.selected}
              data-field-id1988="3720"
              onChange={({ currentTarget }) => change(place, { selected: currentTarget.checked })}
            />
            <input
              aria-label={label("Position")}
              value={line.position}
              data-field-id1988="3721"
              onChange={({ currentTarget }) => change(place, { position: currentTarget.value })}
            />
            <input
              aria-label={label("Titel")}
              value={line.title}
              data-field-id1988="3722"
              onChange={({ currentTarget }) => change(place, { title: currentTarget.value })}
            />
            <span className="number quiet">{line.duration}</span>
          </li>
        );
      })}
    </ol>
  );
}
