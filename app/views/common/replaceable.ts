/** Lets packages replace views of the client. */
import {
  type ComponentType,
  createContext,
  createElement,
  type ReactNode,
  use,
  useMemo,
} from "react";

/**
 * Names of the views around a view that are drawn by their replacements. They aren't replaced again
 * there, or a replacement that contains the original would draw itself forever. With each new set, all
 * views look for their replacements again.
 */
export const ReplacedAround = createContext<ReadonlySet<string>>(new Set());

function Replaced({ name, children }: { name: string; children?: ReactNode }) {
  const around = use(ReplacedAround);
  const value = useMemo(() => new Set([...around, name]), [around, name]);
  return createElement(ReplacedAround, { value }, children);
}

/**
 * Returns a component that draws the replacement of a view, or the view itself.
 *
 * @param name module name by which packages know the view
 */
export default function replaceable<Props extends object>(
  name: string,
  OriginalView: ComponentType<Props>,
): ((props: Props) => ReactNode) & { readonly OriginalView: ComponentType<Props> } {
  const Replaceable = (props: Props): ReactNode => {
    const around = use(ReplacedAround);
    const Replacement = globalThis.replaceViews?.[name];
    if (!Replacement || around.has(name)) return createElement(OriginalView, props);
    return createElement(
      Replaced,
      { name },
      createElement(Replacement, { ...props, OriginalView }),
    );
  };
  // Error messages and developer tools show it.
  Object.defineProperty(Replaceable, "name", { value: name });
  return Object.assign(Replaceable, { OriginalView });
}
