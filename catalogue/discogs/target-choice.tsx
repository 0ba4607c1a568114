import { memo } from "react";
import { kindLabel } from "../../ui/collection/rules/kinds";
import type { MediaRecord } from "../../ui/collection/rules/record";
import type { DiscogsRelease } from "../../ui/collection/rules/release";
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

/** The media that a release may be compared with. */
export function TargetChoice({ text, release, owned, target, disabled, onChange }: TargetChoiceProps) {
  return (
    <label className="field">
      {text("existing")}
      <select
        value={target?.id ?? ""}
        disabled={disabled}
        onChange={({ target: { value } }) => onChange(owned.find(({ id }) => id === value))}
      >
        <option value="">{text("chooseTarget")}</option>
        <Media owned={owned} releaseId={release.id} />
      </select>
    </label>
  );
}

/** There may be thousands, so they are drawn only when another one is. */
const Media = memo(function Media({
  owned,
  releaseId,
}: {
  owned: readonly MediaRecord[];
  releaseId: number;
}) {
  const { translateText } = useRoot();
  return owned.map((medium) => (
    <option key={medium.id} value={medium.id}>
      {medium.discogs_id === releaseId && "✓ "}
      {medium.artist} · {medium.title} · {translateText(kindLabel(medium))} · {medium.shelf}/{medium.position}
    </option>
  ));
});
