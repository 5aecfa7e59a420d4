/** The state of an embedded page that its title bar shows. */
import { useEffect, useState } from "react";
import { type PageSteps, readSteps } from "@/utils/embedded-page";
import { isWebAddress } from "@/utils/html-helper";

export interface PageState extends PageSteps {
  /** An address; empty without an icon. */
  readonly icon: string;
}

/** Events after which the page's history can be another one. */
const HISTORY_EVENTS = ["dom-ready", "did-navigate-in-page", "did-stop-loading"] as const;

export function usePageState(webview: HTMLWebViewElement | null | undefined): PageState {
  const [steps, setSteps] = useState<PageSteps>({ canGoBack: false, canGoForward: false });
  const [icon, setIcon] = useState("");
  useEffect(() => {
    if (!webview) return undefined;
    const lookAtSteps = () => setSteps((before) => readSteps(webview) ?? before);
    const takeIcon = ({ favicons: [first = ""] }: WebviewEvents["page-favicon-updated"]) =>
      setIcon(isWebAddress(first) || first.startsWith("data:image/") ? first : "");
    for (const name of HISTORY_EVENTS) webview.addEventListener(name, lookAtSteps);
    webview.addEventListener("page-favicon-updated", takeIcon);
    return () => {
      for (const name of HISTORY_EVENTS) webview.removeEventListener(name, lookAtSteps);
      webview.removeEventListener("page-favicon-updated", takeIcon);
    };
  }, [webview]);
  return { ...steps, icon };
}
