import type { ReactNode } from "react";
import "./member-profile.css";

/** A caption and what stands behind it. Without a value there is no line. */
export type ProfileFact = readonly [caption: string, value: ReactNode];

/** What is known of somebody, line by line, ready to be copied. */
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
