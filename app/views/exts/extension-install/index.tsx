import type { HTMLAttributes } from "react";
import Icon from "@/components/icon";
import type { Extension } from "@/exts/base-extension";
import { classes } from "@/utils/html-helper";
import DialogActionButtons from "@/views/common/dialog-action-buttons";
import useLang from "@/views/common/use-lang";
import ExtensionRights from "@/views/exts/extension-rights";
import "./extension-install.css";

export interface ExtensionInstallProps extends HTMLAttributes<HTMLDivElement> {
  extension: Extension;
  onConfirm?: () => unknown;
  onRequestClose?: () => unknown;
}

/** Tells what a package may do, before it is installed. */
export default function ExtensionInstall({
  extension,
  className,
  onConfirm,
  onRequestClose,
  ...rest
}: ExtensionInstallProps) {
  const [lang] = useLang();
  return (
    <div {...rest} className={classes("app-extension-install", className)}>
      <div className="alert">
        <Icon name="alert-outline" />
        {lang.string("exts.installWarning")}
      </div>
      <ExtensionRights extension={extension} title={lang.string("exts.installation.permissions")} />
      <DialogActionButtons
        primaryBtnText={lang.string("exts.install")}
        onClickPrimary={onConfirm}
        onClickCancel={onRequestClose}
      />
    </div>
  );
}
