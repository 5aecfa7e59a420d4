/*
 * Shows a row of tabs and the pane of the active one. Panes are the child elements, and their
 * React keys link a tab, its pane and the active key. The active key comes from the parent if it
 * passes one, otherwise from local state. Clicks and keys take the same path, because the key
 * handler focuses and clicks the neighbouring tab in the DOM, which ends in `choose`.
 */
import {
  Children,
  type HTMLAttributes,
  isValidElement,
  type KeyboardEvent,
  type ReactElement,
  type ReactNode,
  useId,
  useState,
} from "react";
import { classes } from "@/utils/html-helper";
import { pressable } from "./pressable";
import type { TabPaneProps } from "./tab-pane";

export interface TabsProps extends HTMLAttributes<HTMLDivElement> {
  defaultActivePaneKey?: string | undefined;
  /** Controls which pane is shown. */
  activePaneKey?: string | undefined;
  onPaneChange?: ((key: string, previous: string | undefined) => void) | undefined;
  /** Keeps inactive panes mounted. */
  cache?: boolean;
  navClassName?: string;
  tabPaneClass?: string;
  activeClassName?: string;
  contentClassName?: string;
}

/**
 * Each step turns the current index and the number of tabs into the next index. Arrows wrap
 * around: with 3 tabs, ArrowLeft on index 0 gives (0 + 3 - 1) % 3 = 2. Adding the count keeps the
 * result from being negative.
 */
const STEPS: Readonly<Record<string, (current: number, count: number) => number>> = {
  ArrowRight: (current, count) => (current + 1) % count,
  ArrowLeft: (current, count) => (current + count - 1) % count,
  Home: () => 0,
  End: (_, count) => count - 1,
};

/** Arrow keys select the previous or next tab. */
export function handleTabKey(event: KeyboardEvent<HTMLElement>): void {
  const tabs = [...event.currentTarget.querySelectorAll<HTMLElement>("[role=tab]")];
  const current = tabs.indexOf(event.target as HTMLElement);
  // An unlisted key gives index -1, which finds no tab, so the browser keeps its own handling of
  // that key.
  const next = tabs[STEPS[event.key]?.(current, tabs.length) ?? -1];
  // The check of `current` is needed too: if the event comes from something other than a tab,
  // ArrowRight would turn -1 into 0 and select the first tab.
  if (current < 0 || !next) return;
  event.preventDefault();
  next.focus();
  next.click();
}

/**
 * Skips texts, null and false, which conditional children can leave behind. A fragment isn't
 * unpacked and counts as one pane.
 */
function panesOf(children: ReactNode): ReactElement<TabPaneProps>[] {
  const panes: ReactElement<TabPaneProps>[] = [];
  // Unlike `Children.toArray`, this doesn't change the keys.
  Children.forEach(children, (child) => {
    if (isValidElement<TabPaneProps>(child)) panes.push(child);
  });
  return panes;
}

export function Tabs({
  children,
  defaultActivePaneKey,
  activePaneKey,
  onPaneChange,
  cache = false,
  className,
  navClassName,
  tabPaneClass,
  activeClassName = "active",
  contentClassName = "active",
  ...rest
}: TabsProps) {
  const id = useId();
  // The props only set the initial state here, so a later change of `defaultActivePaneKey` has no
  // effect.
  const [chosenKey, setChosenKey] = useState(activePaneKey ?? defaultActivePaneKey);
  const activeKey = activePaneKey ?? chosenKey;
  const panes = panesOf(children);
  const hasActive = panes.some(({ key }) => key === activeKey);

  const choose = (key: string): void => {
    if (key === activeKey) return;
    // While the parent passes `activePaneKey`, this has no visible effect and the pane changes
    // only when the parent passes another key.
    setChosenKey(key);
    onPaneChange?.(key, activeKey);
  };
  const renderTab = ({ key, props }: ReactElement<TabPaneProps>, index: number) => {
    const isActive = key === activeKey;
    // The prefix from `useId` keeps the ids of several `Tabs` with equal keys apart.
    // `aria-controls` is set only if the pane is mounted, so it doesn't point to a missing
    // element.
    const tab = {
      id: `${id}tab-${key}`,
      className: isActive ? activeClassName : undefined,
      "aria-selected": isActive,
      "aria-controls": isActive || cache ? `${id}pane-${key}` : undefined,
      // Tab focuses only one tab; arrow keys reach the others.
      tabIndex: isActive || (!hasActive && index === 0) ? 0 : -1,
      onClick: () => choose(String(key)),
    };
    return (
      <a key={key} {...tab} {...pressable(tab, "tab")}>
        {props.label}
      </a>
    );
  };
  // Without `cache`, switching unmounts the previous pane and its state is lost. With it, all
  // panes stay mounted and the inactive ones get the class `hidden`.
  return (
    <div {...rest} className={classes("tabs", className, `tabs-active-${activeKey}`)}>
      {/* biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: the tabs lead to the panes below */}
      <nav role="tablist" className={classes("nav", navClassName)} onKeyDown={handleTabKey}>
        {panes.map(renderTab)}
      </nav>
      <div className={classes("content", contentClassName)}>
        {panes
          .filter(({ key }) => cache || key === activeKey)
          .map((pane) => (
            <div
              key={pane.key}
              role="tabpanel"
              id={`${id}pane-${pane.key}`}
              aria-labelledby={`${id}tab-${pane.key}`}
              className={classes(
                "tab-pane",
                pane.key === activeKey ? "active" : "hidden",
                tabPaneClass,
              )}
            >
              {pane}
            </div>
          ))}
      </div>
    </div>
  );
}

export default Tabs;
