import type { ReactNode } from "react";
import { AppExtension } from "@/exts/app-extension";
import type { Extension } from "@/exts/base-extension";
import ExtensionPermissions from "@/views/common/extension-permissions";
import useLang from "@/views/common/use-lang";
import "./extension-parts.css";

interface ExtensionRightsProps {
  extension: Extension;
  title: string;
  /** Shown if the extension has no special rights. */
  children?: ReactNode;
}

/** Lists what an extension may do. */
export default function ExtensionRights({ extension, title, children }: ExtensionRightsProps) {
  const [lang] = useLang();
  const { usesPermissions } = extension;
  // The page of such an app can use local files.
  const hasLocalPage = extension instanceof AppExtension && extension.isLocalWebView;
  if (usesPermissions.length === 0 && !hasLocalPage) return children;
  return (
    <>
      <p>{title}</p>
      <div className="app-extension-rights">
        {hasLocalPage && <strong>{lang.string("ext.api.level.description.L7")}</strong>}
        {usesPermissions.length > 0 && <ExtensionPermissions permissions={usesPermissions} />}
      </div>
    </>
  );
}
