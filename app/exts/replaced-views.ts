/**
 * Offers the views of packages in place of the client's own. They are drawn like all code of
 * packages: with restricted views of records. If one fails, the client's own view is drawn.
 */
import { Component, type ComponentType, createElement, type ReactNode } from "react";
import { changeReplacements, type Replacements } from "@/components/replaceable";
import { asStop, type Stop } from "@/core/events";
import { onSwapUser, onUserLogin } from "@/core/profile";
import { isRecord } from "@/utils/is-record";
import { QuietTimer } from "@/utils/quiet-timer";
import { isSameValue } from "@/utils/same-value";
import type { Extension } from "./base-extension";
import { codeChanges } from "./code-changes";
import { getExts } from "./exts";
import { adaptComponent, hideProps, isComponent } from "./register-extension-api/adapt-view";

/** Packages usually start one after the other. Views are only drawn again after the last one. */
const START_PAUSE = 50;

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

function createReplacement(
  extension: Extension,
  name: string,
  Given: ComponentType,
): Replacements[string] {
  const errorName = `replaceViews["${name}"]`;
  // The same view can fail in each row of a list. One report is enough.
  const report = (error: unknown): void => {
    if (!extension.getError(errorName)) extension.addError(errorName, error);
  };
  return ({ OriginalView, ...props }) => {
    const given = { ...hideProps(props), OriginalView: adaptComponent(OriginalView) };
    const own = createElement(OriginalView, props);
    return createElement(Boundary, { own, report, children: createElement<object>(Given, given) });
  };
}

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

/** Follows packages as they start and stop, and the permissions of the user. */
export function startReplacedViews(): Stop {
  const update = (): void => {
    const offered: Replacements = Object.assign({}, ...getExts().map(getReplacements));
    if (isSameValue(offered, globalThis.replaceViews ?? {})) return;
    // A field that is created again is empty, and the next letters would go to the send box.
    if (document.activeElement?.matches("input, textarea")) {
      document.addEventListener("focusout", updateSoon, { once: true });
    } else changeReplacements(offered);
  };
  const timer = new QuietTimer(update, { pause: START_PAUSE });
  const updateSoon = (): void => timer.restart();
  // The client's first views, such as the login form, are drawn afterwards.
  update();
  return asStop(
    codeChanges.add(({ hasReplaceViews }) => {
      if (hasReplaceViews) updateSoon();
    }),
    // During a login, nothing is permitted yet.
    onSwapUser(update),
    onUserLogin(update),
    () => timer.cancel(),
    () => document.removeEventListener("focusout", updateSoon),
  );
}
