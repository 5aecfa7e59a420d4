import { ChildWindow } from "@/views/common/child-page";
import useLang from "@/views/common/use-lang";
import WebviewFrame from "@/views/common/webview-frame";
import type { WebviewAPI } from "@/views/common/webview-window";
import "./webview-window.css";

declare global {
  interface Window {
    readonly webviewAPI?: WebviewAPI;
  }
}

export default function WebviewWindow() {
  const [lang] = useLang();
  const { webviewAPI } = window;
  const title = [lang.string("file.preview"), webviewAPI?.title].filter(Boolean).join(" - ");
  return (
    <ChildWindow title={title}>
      {webviewAPI && (
        <WebviewFrame
          src={webviewAPI.sourceUrl}
          title={webviewAPI.title}
          favicon={webviewAPI.favicon}
          titleBarStyle={webviewAPI.titleBarStyle}
          options={webviewAPI.webviewOptions}
          onRequestOpenUrl={(address) => webviewAPI.openUrl(address)}
        />
      )}
    </ChildWindow>
  );
}
