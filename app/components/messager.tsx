/** Toasts: short messages that don't take the focus. */
import { isValidElement, type MouseEvent, type ReactNode } from "react";
import lang from "@/core/lang";
import fuid from "@/utils/fuid";
import { classes } from "@/utils/html-helper";
import { findPageInUse } from "@/window-bridge";
import Button from "./button";
import {
  type DisplayLayerProps,
  displayHide,
  displayRemove,
  displayShow,
  type LayerCallback,
} from "./display";
import { type IconContent, renderIcon } from "./icon";

export interface MessagerAction {
  readonly name?: string;
  readonly icon?: IconContent;
  readonly label?: string;
  readonly url?: string;
  readonly href?: string;
  /** Return false to keep the toast open. */
  readonly click?: (action: MessagerAction, event: MouseEvent<HTMLElement>) => unknown;
}

export interface MessagerOptions extends Omit<DisplayLayerProps, "onAction"> {
  type?: "info" | "success" | "warning" | "danger" | (string & {});
  /** Text below the message, which then becomes the title. */
  content?: ReactNode;
  icon?: IconContent;
  /** Such as "top-left", "bottom" or "center". */
  position?: string;
  /** In milliseconds; true means 5 seconds. */
  autoHide?: number | boolean;
  /** Hides the toast with the next click outside it, which also has its usual effect. */
  hideOnClick?: boolean;
  closeButton?: boolean;
  actions?: readonly MessagerAction[];
  onAction?: (action: MessagerAction, event: MouseEvent<HTMLElement>) => unknown;
}

const AUTO_HIDE_DELAY = 5000;

const timers = new Map<string, ReturnType<typeof setTimeout>>();

function stopTimer(id: string): void {
  clearTimeout(timers.get(id));
  timers.delete(id);
}

function startTimer(id: string, autoHide: number | boolean | undefined): void {
  stopTimer(id);
  if (!autoHide) return;
  const delay = typeof autoHide === "number" ? autoHide : AUTO_HIDE_DELAY;
  timers.set(
    id,
    setTimeout(() => displayHide(id), delay),
  );
}

/** Ids of the toasts with `hideOnClick`. */
const passing = new Set<string>();

function hidePassing({ target }: PointerEvent): void {
  for (const id of passing) {
    if (!document.getElementById(id)?.contains(target as Node)) displayHide(id);
  }
}

function setHideOnClick(id: string, hidesOnClick: boolean): void {
  if (hidesOnClick) passing.add(id);
  else passing.delete(id);
  // Adding the same listener again has no effect.
  if (hidesOnClick) document.addEventListener("pointerdown", hidePassing, true);
}

function renderBody(message: ReactNode, content: ReactNode, icon: IconContent): ReactNode {
  if (!content && !icon) return message;
  return (
    <>
      {isValidElement(icon) ? (
        <div className="-flex-none messager-icon">{icon}</div>
      ) : (
        renderIcon(icon, { className: "-flex-auto messager-icon" })
      )}
      <div className="messager-content">
        {content ? (
          <>
            <div className="messager-title strong">{message}</div>
            {content}
          </>
        ) : (
          message
        )}
      </div>
    </>
  );
}

interface ActionLinkProps {
  action: MessagerAction;
  press: NonNullable<MessagerAction["click"]>;
}

function ActionLink({ action, press }: ActionLinkProps) {
  const { icon, label, href, url } = action;
  return (
    <Button
      type="a"
      url={href ?? url}
      className={icon ? "small" : "plain small"}
      icon={icon}
      label={icon ? undefined : label}
      data-hint={icon ? label : undefined}
      title={icon ? undefined : label}
      onClick={(event) => press(action, event)}
    />
  );
}

/** Plain texts can be shown by another page, in their usual place. */
function showWhereUsed(message: ReactNode, options: MessagerOptions): boolean {
  const { id, style: _style, ...rest } = options;
  if (typeof message !== "string" || id || typeof rest.content === "object") return false;
  const page = findPageInUse();
  page?.showMessager(message, rest);
  return page !== undefined;
}

/** A text appears in the client's window that is in use, everything else in this one. */
export function showMessager(
  message: ReactNode,
  options: MessagerOptions = {},
  callback?: LayerCallback | null,
): ReturnType<typeof displayShow> {
  if (!callback && showWhereUsed(message, options)) return null;
  const {
    id = fuid(),
    type = "info",
    content,
    icon,
    position = "top",
    autoHide,
    hideOnClick = false,
    closeButton = true,
    actions = [],
    onAction,
    className,
    rootClassName,
    backdropClassName = "clean",
    onHidden,
    ...layer
  } = options;
  const close: MessagerAction = {
    name: "close",
    icon: "close",
    label: lang.string("common.close"),
    click: () => true, // closes the toast, regardless of `onAction`
  };
  const shownActions = closeButton ? [...actions, close] : actions;
  const press = (action: MessagerAction, event: MouseEvent<HTMLElement>) => {
    let result = onAction?.(action, event);
    if (action.click) result = action.click(action, event);
    if (result !== false) displayHide(id);
  };
  startTimer(id, autoHide);
  setHideOnClick(id, hideOnClick);
  return displayShow(
    {
      role: type === "danger" || type === "warning" ? "alert" : "status",
      ...layer,
      id,
      backdropClassName,
      rootClassName: classes(rootClassName, `position-${position}`),
      className: classes("messager layer", className || "-rounded", type),
      content: renderBody(message, content, icon),
      footer: shownActions.length > 0 && (
        <div className="nav">
          {shownActions.map((action, index) => (
            <ActionLink key={action.name ?? action.label ?? index} action={action} press={press} />
          ))}
        </div>
      ),
      plugName: "messager",
      onHidden(shown) {
        if (shown.isGone) {
          stopTimer(id);
          passing.delete(id);
        }
        onHidden?.(shown);
      },
    },
    callback,
  );
}

/**
 * Shows a toast that doesn't take any click from the page. Without `autoHide` it goes with the next
 * one.
 */
export const showToast = (
  message: ReactNode,
  options: MessagerOptions = {},
): ReturnType<typeof displayShow> =>
  showMessager(message, { backdrop: false, hideOnClick: !options.autoHide, ...options });

const Messager = { show: showMessager, hide: displayHide, remove: displayRemove };
export default Messager;
