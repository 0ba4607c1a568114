import type { ReactNode } from "react";
import type { MediaKind } from "../../../records/kinds";
import { useRoot } from "../../shell/root/context";
import { CoverImage } from "../../shell/root/cover-image";
import { KindSign } from "../kind-sign";

interface UnfoldingProps {
  number: number;
  title: string;
  children: ReactNode;
}

/** What few people want to see each time. */
function Unfolding({ number, title, children }: UnfoldingProps) {
  return (
    <details>
      <summary data-field-id1988={number}>{title}</summary>
      {children}
    </details>
  );
}

interface WrittenLinesProps {
  number: number;
  title: string;
  lines?: readonly string[];
}

/** Shows nothing without a line. */
export function WrittenLines({ number, title, lines = [] }: WrittenLinesProps) {
  const { translateText } = useRoot();
  if (lines.length === 0) return null;
  return (
    <Unfolding number={number} title={translateText(title)}>
      <p className="written">{lines.join("\n")}</p>
    </Unfolding>
  );
}

interface BackCoverProps {
  number: number;
  kind: MediaKind;
  address: string | undefined;
}

export function BackCover({ number, kind, address }: BackCoverProps) {
  const { translateText } = useRoot();
  if (!address) return null;
  const title = translateText("Rückseite");
  return (
    <Unfolding number={number} title={title}>
      <CoverImage cover={address} alt={title} loading="lazy" instead={<KindSign kind={kind} />} />
    </Unfolding>
  );
}
