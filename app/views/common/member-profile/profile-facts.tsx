import type { ReactNode } from "react";
import "./member-profile.css";

/** A row without a value isn't shown. */
export type ProfileFact = readonly [caption: string, value: ReactNode];

/** Table with contact data. The values can be selected. */
export default function ProfileFacts({ facts }: { facts: readonly ProfileFact[] }) {
  return (
    <dl className="app-profile-facts">
      {facts.map(
        ([caption, value]) =>
          Boolean(value) && (
            <div key={caption}>
              <dt>{caption}</dt>
              <dd className="user-selectable">{value}</dd>
            </div>
          ),
      )}
    </dl>
  );
}
