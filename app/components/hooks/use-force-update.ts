import { useCallback, useState } from "react";

/**
 * Draws a component anew on demand. `updateSymbol` is another one after each forced update, so
 * that derived values can depend on it.
 */
export default function useForceUpdate(): { updateSymbol: symbol; forceUpdate: () => void } {
  const [updateSymbol, setUpdateSymbol] = useState(() => Symbol("force-update"));
  const forceUpdate = useCallback(() => setUpdateSymbol(Symbol("force-update")), []);
  return { updateSymbol, forceUpdate };
}
