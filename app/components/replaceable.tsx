/** Lets packages replace views of the client. */
import {
  type ComponentType,
  createContext,
  createElement,
  type ReactNode,
  use,
  useEffect,
  useMemo,
  useState,
} from "react";
import { ListenerSet } from "@/utils/listener-set";

interface ReplacementProps {
  // biome-ignore lint/suspicious/noExplicitAny: each view has other properties
  readonly OriginalView: ComponentType<any>;
}

export type Replacements = Readonly<Record<string, ComponentType<ReplacementProps>>>;

declare global {
  /** The views that packages offer instead of the client's, by module name. */
  var replaceViews: Replacements | undefined;
}

const changes = new ListenerSet<[]>();

/** Replaces views, also those that are already shown. Others return to the client's own. */
export function changeReplacements(replacements: Replacements): void {
  globalThis.replaceViews = replacements;
  changes.call();
}

/**
 * Names of the views around a view that are drawn by their replacements. They aren't replaced again
 * there, or a replacement that contains the original would draw itself forever. With each new set, all
 * views look for their replacements again.
 */
const ReplacedAround = createContext<ReadonlySet<string>>(new Set());

/** Must be at the root of views that can be replaced while they are shown. */
export function ReplaceableViews({ children }: { children: ReactNode }) {
  const [around, setAround] = useState<ReadonlySet<string>>(new Set());
  useEffect(() => {
    const { unsubscribe } = changes.add(() => setAround(new Set()));
    return unsubscribe;
  }, []);
  return <ReplacedAround value={around}>{children}</ReplacedAround>;
}

function Replaced({ name, children }: { name: string; children: ReactNode }) {
  const around = use(ReplacedAround);
  const value = useMemo(() => new Set([...around, name]), [around, name]);
  return <ReplacedAround value={value}>{children}</ReplacedAround>;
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
    return (
      <Replaced name={name}>
        <Replacement {...props} OriginalView={OriginalView} />
      </Replaced>
    );
  };
  // Error messages and developer tools show it.
  Object.defineProperty(Replaceable, "name", { value: name });
  return Object.assign(Replaceable, { OriginalView });
}
