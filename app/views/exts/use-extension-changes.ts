import { useEffect, useEffectEvent } from "react";
import useForceUpdate from "@/components/hooks/use-force-update";
import { events } from "@/core/events";
import type { Extension } from "@/exts/base-extension";
import { onExtensionChange } from "@/exts/exts";

/** Draws the view again after changes of extensions for which `isRelevant` returns true. */
export default function useExtensionChanges(
  isRelevant: (extension: Extension) => boolean = () => true,
): void {
  const { forceUpdate } = useForceUpdate();
  const update = useEffectEvent((changed: readonly Extension[]) => {
    if (changed.some(isRelevant)) forceUpdate();
  });
  useEffect(() => {
    const subscription = onExtensionChange((changed) => update(changed));
    return () => events.off(subscription);
  }, []);
}
