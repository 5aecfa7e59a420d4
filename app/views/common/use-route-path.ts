import { useEffect, useState } from "react";
import { getRoutePath, onRoutePathChange } from "@/core/ui/router";

interface RoutePath {
  readonly current: string;
  readonly previous: string | null;
}

/** Returns the current and the previous route of the window. */
export default function useRoutePath(): RoutePath {
  const [path, setPath] = useState<RoutePath>(() => ({ current: getRoutePath(), previous: null }));
  useEffect(() => {
    const subscription = onRoutePathChange((current, previous) => setPath({ current, previous }));
    // The route may have changed between rendering and this effect.
    setPath((drawn) => {
      const current = getRoutePath();
      return drawn.current === current ? drawn : { current, previous: drawn.current };
    });
    return () => subscription.unsubscribe();
  }, []);
  return path;
}
