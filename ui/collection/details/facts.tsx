import { Fragment } from "react";
import { useRoot } from "../../shell/root/context";

export type Fact = readonly [german: string, value: string | number | null | undefined];

interface FactsProps {
  number: number;
  /** What has no value is left out. */
  facts: readonly Fact[];
  /** Facts are told apart by what they are called in German, not by what the name shows. */
  germanKeys?: boolean;
}

/** Names and values, one below the other. */
export function Facts({ number, facts, germanKeys }: FactsProps) {
  const { translateText } = useRoot();
  const known = facts.filter(([, value]) => (value ?? "") !== "");
  if (known.length === 0) return null;
  return (
    <dl className="facts" data-field-id1988={number}>
      {known.map(([german, value]) => {
        const name = translateText(german);
        return (
          <Fragment key={german}>
            <dt data-field-key1988={germanKeys ? german : name}>{name}</dt>
            <dd>{value}</dd>
          </Fragment>
        );
      })}
    </dl>
  );
}
