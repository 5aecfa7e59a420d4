/**
 * Offers the views of packages in place of the client's own. They are drawn like all code of
 * packages: with restricted views of records. If one fails, the client's own view is drawn.
 */
import { Component, type ComponentType, createElement, type ReactNode } from "react";
import { asStop, type Stop } from "@/core/events";
import { isRecord } from "@/utils/is-record";
import { ListenerSet } from "@/utils/listener-set";
import { QuietTimer } from "@/utils/quiet-timer";
import type { Extension } from "./base-extension";
import { codeChanges } from "./code-changes";
import { getExts } from "./exts";
import { adaptComponent, hideProps, isComponent } from "./register-extension-api/adapt-view";

interface ReplacementProps {
  // biome-ignore lint/suspicious/noExplicitAny: each view has other properties
  readonly OriginalView: ComponentType<any>;
}

declare global {
  /** The views that packages offer instead of the client's, by module name. */
  var replaceViews: Readonly<Record<string, ComponentType<ReplacementProps>>> | undefined;
}

/** Packages usually start one after the other. Views are only drawn again after the last one. */
const START_PAUSE = 50;

/** Called after views have been replaced, or no longer are. */
export const replacementChanges = new ListenerSet<[]>();

interface BoundaryProps {
  readonly children: ReactNode;
  /** Drawn after a failure. */
  readonly own: ReactNode;
  readonly report: (error: unknown) => void;
}

class Boundary extends Component<BoundaryProps> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown): void {
    this.props.report(error);
  }

  override render(): ReactNode {
    return this.state.hasFailed ? this.props.own : this.props.children;
  }
}

function createReplacement(extension: Extension, name: string, Given: ComponentType) {
  const errorName = `replaceViews["${name}"]`;
  // The same view can fail in each row of a list. One report is enough.
  const report = (error: unknown): void => {
    if (!extension.getError(errorName)) extension.addError(errorName, error);
  };
  return ({ OriginalView, ...props }: ReplacementProps): ReactNode => {
    const given = { ...hideProps(props), OriginalView: adaptComponent(OriginalView) };
    const own = createElement(OriginalView, props);
    return createElement(Boundary, { own, report, children: createElement<object>(Given, given) });
  };
}

type Replacements = NonNullable<typeof globalThis.replaceViews>;

/** By what the code exports. New components would lose the state of the views that are shown. */
const replacements = new WeakMap<object, Replacements>();

function getReplacements(extension: Extension): Replacements {
  // The record of a `hot` package says that its views aren't used.
  if (!extension.isModuleLoaded || extension.hot || !extension.hasReplaceViews) return {};
  const { replaceViews: offered } = extension;
  if (!isRecord(offered)) return {};
  const created =
    replacements.get(offered) ??
    Object.fromEntries(
      Object.entries(offered)
        .filter((entry): entry is [string, ComponentType] => isComponent(entry[1]))
        .map(([name, Given]) => [name, createReplacement(extension, name, Given)]),
    );
  replacements.set(offered, created);
  return created;
}

function update(): void {
  globalThis.replaceViews = Object.assign({}, ...getExts().map(getReplacements));
  replacementChanges.call();
}

/** Follows the start and the end of packages. */
export function startReplacedViews(): Stop {
  const timer = new QuietTimer(update, { pause: START_PAUSE });
  return asStop(
    codeChanges.add(({ hasReplaceViews }) => {
      if (hasReplaceViews) timer.restart();
    }),
    () => timer.cancel(),
  );
}
