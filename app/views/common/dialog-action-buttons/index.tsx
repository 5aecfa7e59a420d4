import { type MouseEvent, memo } from "react";
import Button from "@/components/button";
import platform from "@/platform";
import { type ClassItem, classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import "./dialog-action-buttons.css";

type Click = (event: MouseEvent<HTMLElement>) => unknown;

export interface DialogActionButtonsProps {
  /** Of the row that holds both. */
  className?: ClassItem;
  primaryBtnText?: string | null;
  cancelBtnText?: string | null;
  primaryBtnClassName?: string;
  cancelBtnClassName?: string;
  /** As long as it is absent, nothing can be confirmed. */
  onClickPrimary?: Click | null | undefined;
  onClickCancel?: Click | null | undefined;
}

/** The end of a dialog that draws its own buttons. On macOS confirming stands last. */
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
