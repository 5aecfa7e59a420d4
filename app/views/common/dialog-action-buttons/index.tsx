import { type MouseEvent, memo } from "react";
import Button from "@/components/button";
import platform from "@/platform";
import { type ClassItem, classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import "./dialog-action-buttons.css";

type Click = (event: MouseEvent<HTMLElement>) => unknown;

export interface DialogActionButtonsProps {
  /** Class of the row with both buttons. */
  className?: ClassItem;
  primaryBtnText?: string | null;
  cancelBtnText?: string | null;
  primaryBtnClassName?: string;
  cancelBtnClassName?: string;
  /** The button is disabled if this is undefined. */
  onClickPrimary?: Click | null | undefined;
  onClickCancel?: Click | null | undefined;
}

/**
 * Buttons for dialogs without actions of their own. On macOS, the confirm button is the last one.
 */
function DialogActionButtons({
  className,
  primaryBtnText,
  cancelBtnText,
  primaryBtnClassName = "primary",
  cancelBtnClassName = "gray x-outline",
  onClickPrimary,
  onClickCancel,
}: DialogActionButtonsProps) {
  const [lang] = useLang();
  const buttons = [
    <Button
      key="primary"
      className={primaryBtnClassName}
      label={primaryBtnText ?? lang.string("common.confirm")}
      disabled={!onClickPrimary}
      onClick={onClickPrimary ?? undefined}
    />,
    <Button
      key="cancel"
      className={cancelBtnClassName}
      label={cancelBtnText ?? lang.string("common.cancel")}
      onClick={onClickCancel ?? undefined}
    />,
  ];
  return (
    <div className={classes("app-dialog-action-buttons toolbar", className)}>
      {platform.env.isOSX ? buttons.reverse() : buttons}
    </div>
  );
}

export default memo(DialogActionButtons);
