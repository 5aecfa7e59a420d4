import type { MouseEvent } from "react";
import Button from "@/components/button";
import { showContextMenu } from "@/components/context-menu";
import { showToast } from "@/components/messager";
import config from "@/config";
import platform from "@/platform";
import { maskSecrets } from "@/utils/mask-secrets";
import useLang from "@/views/common/use-lang";
import type { WebViewHandle } from "@/views/common/webview";
import type { PageState } from "./page-state";

interface ToolButtonProps {
  icon: string;
  label: string;
  disabled?: boolean;
  onClick: () => unknown;
  onContextMenu?: (event: MouseEvent) => void;
}

export const ToolButton = ({ label, ...rest }: ToolButtonProps) => (
  <Button {...rest} className="iconbutton hint--bottom-left" data-hint={label} />
);

interface PageToolsProps {
  view: WebViewHandle | null;
  page: PageState;
  getAddress: () => string;
  openInBrowser: () => void;
  isLoading: boolean;
  onReload: () => void;
}

/** Buttons that navigate, reload and share the page. */
export default function PageTools({
  view,
  page,
  getAddress,
  openInBrowser,
  isLoading,
  onReload,
}: PageToolsProps) {
  const [lang] = useLang();
  const webview = view?.webview;

  const copyAddress = (): void => {
    platform.call("clipboard.writeText", maskSecrets(getAddress()));
    showToast(lang.string("common.copied"), {
      type: "success",
      autoHide: true,
    });
  };
  const reload = (ignoreCache: boolean): void => {
    onReload();
    view?.reloadWebview(ignoreCache);
  };
  const showReloadMenu = (event: MouseEvent): void => {
    event.preventDefault();
    const label = lang.string("webview.foreceReload");
    const position = { x: event.clientX, y: event.clientY, direction: "bottom-left" };
    showContextMenu(position, [{ label, click: () => reload(true) }]);
  };

  return (
    <>
      <ToolButton
        icon="auto-fix"
        label={lang.string("ext.app.openDevTools")}
        onClick={() => webview?.openDevTools()}
      />
      <ToolButton icon="link" label={lang.string("common.copyLink")} onClick={copyAddress} />
      <ToolButton
        icon="open-in-new"
        label={lang.string("webview.openInBrowser")}
        onClick={openInBrowser}
      />
      {!config.ui["webview.frame.hiddenNavButtons"] && (
        <>
          <ToolButton
            icon="arrow-left"
            label={lang.string("webview.goBack")}
            disabled={!page.canGoBack}
            onClick={() => webview?.goBack()}
          />
          <ToolButton
            icon="arrow-right"
            label={lang.string("webview.goForward")}
            disabled={!page.canGoForward}
            onClick={() => webview?.goForward()}
          />
        </>
      )}
      {isLoading ? (
        <ToolButton
          icon="close-circle-outline"
          label={lang.string("webview.stopLoad")}
          onClick={() => (webview ?? view?.iframe)?.stop()}
        />
      ) : (
        <ToolButton
          icon="reload"
          label={lang.string("webview.reload")}
          onClick={() => reload(false)}
          onContextMenu={showReloadMenu}
        />
      )}
    </>
  );
}
