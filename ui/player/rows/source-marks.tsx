/** Small marks that tell on what kind of drive a recording lies. */
import type { MusicRecord1500, MusicSettings1500 } from "../../../shared/music";
import { useLabels, usePageState } from "../screens/context";

const sourceKinds = ["internal", "onedrive", "nas"] as const;
type SourceKind = (typeof sourceKinds)[number];
const kindsOfRoots: Partial<Record<string, SourceKind>> = {
  local: "internal",
  onedrive: "onedrive",
  smb: "nas",
};

function recordSourceKinds1973(
  { locations = [] }: Pick<MusicRecord1500, "locations">,
  roots: MusicSettings1500["roots"] = [],
): SourceKind[] {
  const found = new Set(
    locations
      .filter(({ superseded }) => !superseded)
      .map(({ rootId, scanned }) => {
        const byRole = !scanned && (rootId === "primary" || rootId === "fallback");
        const root =
          roots.find(({ id }) => id === rootId) ?? roots.find(({ role }) => byRole && role === rootId);
        return kindsOfRoots[root?.kind ?? ""];
      }),
  );
  return sourceKinds.filter((kind) => found.has(kind));
}

export function SourceTitle1973({ record, title }: { record: MusicRecord1500; title: string }) {
  const { sourceKind } = useLabels();
  const roots = usePageState((state) => state.status?.settings.roots);
  const kinds = recordSourceKinds1973(record, roots);
  const primary = ["internal", "nas", "onedrive"].find((kind) => kinds.includes(kind as SourceKind));
  return (
    <strong className="source-title" data-source-kind={primary}>
      <span className="source-title-text">{title}</span>
      {kinds.length > 0 && (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset would not stand in a line of text
        <span
          role="group"
          className="source-marks"
          data-count={kinds.length}
          data-usual={kinds.join() === "internal" || undefined}
          aria-label={kinds.map(sourceKind).join(", ")}
        >
          {kinds.map((kind) => (
            <span
              key={kind}
              role="img"
              data-source-kind={kind}
              data-field-key1988={kind}
              data-primary={kind === primary || undefined}
              aria-label={sourceKind(kind)}
              data-help1602={sourceKind(kind)}
            />
          ))}
        </span>
      )}
    </strong>
  );
}
