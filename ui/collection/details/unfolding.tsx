import type { ReactNode } from "react";
import { useRoot } from "../../shell/root/context";

export interface UnfoldingProps {
  number: number;
  title: string;
  children: ReactNode;
}

/** What few people want to see each time. */
export function Unfolding({ number, title, children }: UnfoldingProps) {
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

export function BackCover({ number, address }: { number: number; address: string | undefined }) {
  const { translateText, texts } = useRoot();
  if (!address) return null;
  const title = translateText("Rückseite");
  return (
    <Unfolding number={number} title={title}>
      <img src={texts.coverAddress(address)} alt={title} loading="lazy" />
    </Unfolding>
  );
}
