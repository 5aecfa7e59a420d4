import type { HTMLAttributes } from "react";
import Icon from "@/components/icon";
import { AppExtension } from "@/exts/app-extension";
import type { Extension } from "@/exts/base-extension";
import { classes } from "@/utils/html-helper";
import DialogActionButtons from "@/views/common/dialog-action-buttons";
import ExtensionPermissions from "@/views/common/extension-permissions";
import useLang from "@/views/common/use-lang";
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
  const { usesPermissions } = extension;
  // The page of such an app can use local files.
  const hasLocalPage = extension instanceof AppExtension && extension.isLocalWebView;
  return (
    <div {...rest} className={classes("app-extension-install", className)}>
      <div className="alert">
        <Icon name="alert-outline" />
        {lang.string("exts.installWarning")}
      </div>
      {(usesPermissions.length > 0 || hasLocalPage) && (
        <>
          <p>{lang.string("exts.installation.permissions")}</p>
          <div className="app-extension-install-list">
            {hasLocalPage && <strong>{lang.string("ext.api.level.description.L7")}</strong>}
            <ExtensionPermissions permissions={usesPermissions} />
          </div>
        </>
      )}
      <DialogActionButtons
        primaryBtnText={lang.string("exts.install")}
        onClickPrimary={onConfirm}
        onClickCancel={onRequestClose}
      />
    </div>
  );
}
