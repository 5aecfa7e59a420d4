import { useCallback, useState } from "react";

/**
 * Rerenders a component on demand. `updateSymbol` changes with each forced update, for use as a
 * dependency.
 */
export default function useForceUpdate(): { updateSymbol: symbol; forceUpdate: () => void } {
  const [updateSymbol, setUpdateSymbol] = useState(() => Symbol("force-update"));
  const forceUpdate = useCallback(() => setUpdateSymbol(Symbol("force-update")), []);
  return { updateSymbol, forceUpdate };
}
