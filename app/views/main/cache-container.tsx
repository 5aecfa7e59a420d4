import { memo, Suspense, useEffect, useState } from "react";
import ErrorBoundary from "@/components/error-boundary";
import replaceable from "@/components/replaceable";
import useUserVerified from "@/views/common/use-current-user/use-user-verified";
import { type SectionMatch, sections } from "./sections";

export interface CacheContainerProps {
  /** Null if the route doesn't belong to a section. */
  match: SectionMatch | null;
}

/** Paths of the sections that have been shown. They stay mounted after a logout. */
const visited = new Set<string>();

const NOWHERE: SectionMatch = { url: "", params: {} };
const IDLE_LIMIT = 3000;

/** Delays rendering until the login form is ready for input or a user has logged in. */
function useReadyToDraw(): boolean {
  const isVerified = useUserVerified();
  const [isIdle, setIsIdle] = useState(false);
  useEffect(() => {
    const request = requestIdleCallback(() => setIsIdle(true), { timeout: IDLE_LIMIT });
    return () => cancelIdleCallback(request);
  }, []);
  return isIdle || isVerified;
}

/**
 * Shows the section of the current route. Sections that were shown before stay mounted and hidden.
 */
function CacheContainer({ match }: CacheContainerProps) {
  const isReady = useReadyToDraw();
  const shownMatch = match ?? NOWHERE;
  const current = isReady && sections.find(({ path }) => shownMatch.url.startsWith(path));
  if (current) visited.add(current.path);
  return (
    <main className="app-main-container user-app-no-dragable dock">
      {sections
        .filter(({ path }) => visited.has(path))
        .map((section) => (
          <ErrorBoundary key={section.path}>
            <Suspense>
              <section.View
                className="app-container"
                match={shownMatch}
                {...(section !== current && { hidden: true })}
              />
            </Suspense>
          </ErrorBoundary>
        ))}
    </main>
  );
}

export default replaceable("views/main/CacheContainer", memo(CacheContainer));
