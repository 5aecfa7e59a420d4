/** What a frame's title bar shows of its page. */
import { useEffect, useState } from "react";
import { isWebAddress } from "@/utils/html-helper";

interface PageSteps {
  readonly canGoBack: boolean;
  readonly canGoForward: boolean;
}

export interface PageState extends PageSteps {
  /** The address of the page's icon, or an empty text. */
  readonly icon: string;
}

/** Before its first page is there, a web view answers with errors. */
function readSteps(webview: HTMLWebViewElement): PageSteps | null {
  try {
    return { canGoBack: webview.canGoBack(), canGoForward: webview.canGoForward() };
  } catch {
    return null;
  }
}

export function readAddress(webview: HTMLWebViewElement): string {
  try {
    return webview.getURL();
  } catch {
    return "";
  }
}

/** Each may have changed what lies before and behind the page. */
const STEPS = ["dom-ready", "did-navigate-in-page", "did-stop-loading"] as const;

export function usePageState(webview: HTMLWebViewElement | null | undefined): PageState {
  const [steps, setSteps] = useState<PageSteps>({ canGoBack: false, canGoForward: false });
  const [icon, setIcon] = useState("");
  useEffect(() => {
    if (!webview) return undefined;
    const lookAtSteps = () => setSteps((before) => readSteps(webview) ?? before);
    const takeIcon = ({ favicons: [first = ""] }: WebviewEvents["page-favicon-updated"]) =>
      setIcon(isWebAddress(first) || first.startsWith("data:image/") ? first : "");
    for (const name of STEPS) webview.addEventListener(name, lookAtSteps);
    webview.addEventListener("page-favicon-updated", takeIcon);
    return () => {
      for (const name of STEPS) webview.removeEventListener(name, lookAtSteps);
      webview.removeEventListener("page-favicon-updated", takeIcon);
    };
  }, [webview]);
  return { ...steps, icon };
}
