/** Dialogs with custom content, and ready-made ones: alert, confirm and prompt. */
import type { MouseEvent, ReactNode } from "react";
import Button from "@/components/button";
import {
  type DisplayLayer,
  type DisplayLayerProps,
  displayGetRef,
  displayHide,
  displayRemove,
  displayShow,
  type LayerAction,
  type LayerCallback,
} from "@/components/display";
import InputControl, { type InputControlProps } from "@/components/input-control";
import pageLang from "@/core/lang";
import fuid from "@/utils/fuid";
import { classes } from "@/utils/html-helper";
import { arrangeActions, type ModalAction, type ModalActions } from "./actions";
import ModalFooter, { type ActionHandler } from "./footer";

export type { ModalAction, ModalActions } from "./actions";
export { disableModalAction } from "./footer";

export interface HeaderButton {
  readonly id: string;
  readonly iconName: string;
  readonly title?: string;
  readonly onClick?: (event: MouseEvent<HTMLElement>) => unknown;
}

export interface ModalOptions extends Omit<DisplayLayerProps, "title" | "onSubmit"> {
  title?: ReactNode;
  headingClassName?: string;
  closeButton?: boolean;
  headerButtons?: readonly HeaderButton[];
  /**
   * A list of buttons, true (confirm and cancel), "submit" or "cancel". Other values hide the
   * footer.
   */
  actions?: ModalActions;
  /** If a handler returns false or fails, the dialog stays open. */
  onSubmit?: ActionHandler;
  onCancel?: ActionHandler;
}

type ShownLayer = ReturnType<typeof displayShow>;
type Texts = Pick<typeof pageLang, "string">;

let lang: Texts = pageLang;

/** Replaces the language object that dialogs use. */
export function setLangObj(object: Texts): void {
  lang = object;
}

const isMac = typeof navigator !== "undefined" && navigator.userAgent.includes("Mac OS");

interface HeadingParts {
  id: string;
  title: ReactNode;
  className: string | undefined;
  hasCloseButton: boolean;
  buttons: readonly HeaderButton[];
}

function renderHeading({ id, title, className, hasCloseButton, buttons }: HeadingParts): ReactNode {
  if (!title && !hasCloseButton) return null;
  return (
    <div className={classes("heading", className)}>
      <div className="title" id={`${id}-title`}>
        {title}
      </div>
      {(hasCloseButton || buttons.length > 0) && (
        <div className="nav">
          {buttons.map(({ id: key, iconName, title: hint, onClick }) => (
            <Button
              key={key}
              type="a"
              className="small close -rounded"
              icon={iconName}
              aria-label={hint ?? key}
              data-hint={hint}
              onClick={onClick}
            />
          ))}
          {hasCloseButton && (
            <Button
              type="a"
              className="small close -rounded hint--bottom-left"
              icon="close"
              data-hint={lang.string("common.close")}
              onClick={() => displayRemove(id)}
            />
          )}
        </div>
      )}
    </div>
  );
}

/**
 * Creates the click handler of the buttons. It ignores repeated clicks and closes the dialog
 * afterwards.
 */
function createPress(id: string, { onAction, onSubmit, onCancel }: ModalOptions): ActionHandler {
  const running = new Set<ModalAction>();
  let isClosing = false;
  return async (action, event) => {
    if (isClosing || running.has(action)) return;
    running.add(action);
    const layer = displayGetRef(id);
    try {
      const results = await Promise.all([
        onAction?.(action, event),
        action.type === "submit" && onSubmit ? onSubmit(action, event) : null,
        action.type === "cancel" && onCancel ? onCancel(action, event) : null,
        action.click?.(action, event),
      ]);
      if (results.includes(false) || isClosing) return;
      // The dialog was opened again while the action was running.
      if (displayGetRef(id) !== layer) return;
      isClosing = true;
      displayHide(id, () => {
        isClosing = false;
      });
    } finally {
      running.delete(action);
    }
  };
}

/** A `hotkey` handler: Enter presses the confirm button. */
export function confirmOnEnter({ code }: KeyboardEvent, { displayElement }: DisplayLayer): void {
  if (code !== "Enter" && code !== "NumpadEnter") return;
  displayElement?.querySelector<HTMLElement>(":scope > .footer > .action-submit")?.click();
}

export function showModal(options: ModalOptions = {}, callback?: LayerCallback | null): ShownLayer {
  options.id ||= fuid();
  const { id } = options;
  const {
    title,
    className,
    headingClassName,
    closeButton = true,
    headerButtons = [],
    actions = true,
    footer,
    enableBackdropClick = true,
    onSubmit: _onSubmit,
    onCancel: _onCancel,
    ...layer
  } = options;
  const texts = { confirm: lang.string("common.confirm"), cancel: lang.string("common.cancel") };
  const buttons = arrangeActions(actions, texts, isMac);
  return displayShow(
    {
      role: "dialog",
      "aria-modal": true,
      "aria-labelledby": title ? `${id}-title` : `${id}-content`,
      ...layer,
      className: classes("modal layer -rounded", className),
      header: renderHeading({
        id,
        title,
        className: headingClassName,
        hasCloseButton: closeButton,
        buttons: headerButtons,
      }),
      footer: buttons.length > 0 && (
        <ModalFooter dialogID={id} actions={buttons} press={createPress(id, options)}>
          {footer}
        </ModalFooter>
      ),
      enableBackdropClick,
      plugName: "modal",
    },
    callback,
  );
}

export const showAlert = (
  content: ModalOptions["content"],
  options?: ModalOptions,
  callback?: LayerCallback | null,
): ShownLayer => showModal({ modal: true, content, actions: "submit", ...options }, callback);

/** Returns true if the user confirms. */
export function showConfirm(
  content: ModalOptions["content"],
  options: ModalOptions = {},
  callback?: LayerCallback | null,
): Promise<boolean> {
  return new Promise((resolve) => {
    showModal(
      {
        closeButton: false,
        modal: true,
        content,
        actions: true,
        ...options,
        onAction(action: LayerAction, event) {
          const result = options.onAction?.(action, event);
          if (result !== false) resolve(action.type === "submit");
          return result;
        },
        onHidden(layer) {
          resolve(false);
          options.onHidden?.(layer);
        },
      },
      callback,
    );
  });
}

/**
 * Shows a dialog whose content has its own buttons. Returns what the content passes to `finish`, or
 * undefined if the dialog is closed in another way.
 */
export function askInDialog<Answer>(
  renderContent: (finish: (answer: Answer) => void) => ReactNode,
  { id = fuid(), className }: Pick<ModalOptions, "id" | "className">,
  callback?: LayerCallback | null,
): Promise<Awaited<Answer> | undefined> {
  return new Promise((resolve) => {
    const finish = (answer: Answer): void => {
      resolve(answer as Awaited<Answer>);
      displayHide(id);
    };
    showModal(
      {
        id,
        className,
        modal: true,
        closeButton: false,
        actions: false,
        content: renderContent(finish),
        onHidden: () => resolve(undefined),
      },
      callback,
    );
  });
}

export interface PromptOptions extends Omit<ModalOptions, "onSubmit"> {
  inputProps?: InputControlProps;
  /** Return false to reject the text. */
  onSubmit?: (value: string) => unknown;
}

/** Asks for a text. Returns the initial text if the user cancels. */
export function showPrompt(
  title: ReactNode,
  defaultValue = "",
  { inputProps, onSubmit, ...options }: PromptOptions = {},
  callback?: LayerCallback | null,
): Promise<string> {
  return new Promise((resolve) => {
    let value = defaultValue;
    const submit = (): false | undefined => {
      if (onSubmit?.(value) === false) return false;
      resolve(value);
      return;
    };
    const id = options.id || fuid();
    showModal(
      {
        closeButton: false,
        modal: true,
        title,
        actions: true,
        content: (
          <InputControl
            autoFocus
            defaultValue={defaultValue}
            {...inputProps}
            inputProps={{
              "aria-labelledby": `${id}-title`,
              // Most people type over it. Later, their own cursor stays.
              ref: (field) => field?.select(),
              ...inputProps?.inputProps,
            }}
            onChange={(text, event) => {
              value = text;
              inputProps?.onChange?.(text, event);
            }}
          />
        ),
        ...options,
        id,
        onSubmit: submit,
        // Presses the button, so that a rejected text stays in the dialog.
        hotkey({ code }) {
          if ((code === "Enter" || code === "NumpadEnter") && submit() !== false) displayHide(id);
        },
        onHidden(layer) {
          resolve(defaultValue);
          options.onHidden?.(layer);
        },
      },
      callback,
    );
  });
}

const Modal = {
  show: showModal,
  alert: showAlert,
  confirm: showConfirm,
  prompt: showPrompt,
  hide: displayHide,
  remove: displayRemove,
};
export default Modal;
