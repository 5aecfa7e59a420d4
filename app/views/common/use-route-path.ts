import { useEffect, useState } from "react";
import { getRoutePath, onRoutePathChange } from "@/core/ui/router";

interface RoutePath {
  readonly current: string;
  readonly previous: string | null;
}

/** The window's route and the one before. */
export default function useRoutePath(): RoutePath {
  const [path, setPath] = useState<RoutePath>(() => ({ current: getRoutePath(), previous: null }));
  useEffect(() => {
    const subscription = onRoutePathChange((current, previous) => setPath({ current, previous }));
    // It may have changed between drawing and here.
    setPath((drawn) => {
      const current = getRoutePath();
      return drawn.current === current ? drawn : { current, previous: drawn.current };
    });
    return () => subscription.unsubscribe();
  }, []);
  return path;
}
