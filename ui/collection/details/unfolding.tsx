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
