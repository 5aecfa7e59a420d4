import { Fragment, type ReactNode } from "react";

/** False leaves the row out. */
export type Fact = false | readonly [label: string, value: ReactNode];

export interface FactListProps {
  className: string;
  facts: readonly Fact[];
}

/** Values with their labels, in two columns. */
export default function FactList({ className, facts }: FactListProps) {
  return (
    <dl className={className}>
      {facts.map(
        (fact) =>
          fact && (
            <Fragment key={fact[0]}>
              <dt>{fact[0]}</dt>
              <dd>{fact[1]}</dd>
            </Fragment>
          ),
      )}
    </dl>
  );
}
