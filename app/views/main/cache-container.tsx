import { memo, Suspense, useEffect, useState } from "react";
import ErrorBoundary from "@/components/error-boundary";
import useUserVerified from "@/views/common/use-current-user/use-user-verified";
import { type SectionMatch, sections } from "./sections";

export interface CacheContainerProps {
  /** Absent for a route that no section can have. */
  match: SectionMatch | null;
}

/** The paths of the sections that have been shown. They belong to the page, not to a login. */
const visited = new Set<string>();

const NOWHERE: SectionMatch = { url: "", params: {} };
const IDLE_LIMIT = 3000;

/** Not before the login form takes input, unless somebody is faster than that. */
function useReadyToDraw(): boolean {
  const isVerified = useUserVerified();
  const [isIdle, setIsIdle] = useState(false);
  useEffect(() => {
    const request = requestIdleCallback(() => setIsIdle(true), { timeout: IDLE_LIMIT });
    return () => cancelIdleCallback(request);
  }, []);
  return isIdle || isVerified;
}

/** Shows the section that the route names; those shown before stay, hidden, as they were left. */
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

export default memo(CacheContainer);
