import { useEffect, useEffectEvent } from "react";
import { maskSecrets } from "@/utils/mask-secrets";
import type { PageScripts } from "./prepare-page";

/**
 * Offers the operations of an embedded page for a page in a plain frame. Styles and scripts only work for
 * pages of the client's own origin.
 */
export class FramedPage {
  constructor(readonly iframe: HTMLIFrameElement) {}

  get contentWindow(): Window | null {
    return this.iframe.contentWindow;
  }

  get #document(): Document | null {
    return this.iframe.contentDocument;
  }

  get src(): string {
    return this.#document?.location.href ?? this.iframe.src;
  }

  getURL = (): string => this.src;

  loadURL(address: string): void {
    this.iframe.src = address;
  }

  reload(): void {
    if (this.#document) this.#document.location.reload();
    else this.loadURL(this.iframe.src);
  }

  stop(): void {
    if (this.#document) this.contentWindow?.stop();
  }

  insertCSS(css: string): void {
    const style = document.createElement("style");
    style.textContent = css;
    this.#document?.head.append(style);
  }

  executeScript(code: string, _userGesture = false, done?: () => void): void {
    const script = document.createElement("script");
    script.textContent = code;
    this.#document?.body.append(script);
    done?.();
  }
}

const scriptsIn = (frame: FramedPage): PageScripts => ({
  insertCSS: (css) => frame.insertCSS(css),
  run: (code, userGesture) =>
    new Promise<void>((resolve) => frame.executeScript(code, userGesture, resolve)),
});

export interface PlainPageProps {
  src: string;
  viewId: string;
  setFrame: (element: HTMLIFrameElement | null) => void;
  onLoading(isLoading: boolean): void;
  /** @param page is null when it has another origin than the client */
  onDomReady(page: PageScripts | null): void;
}

/** A web page in a plain frame, without a bridge to the client. */
export default function PlainPage({
  src,
  viewId,
  setFrame,
  onLoading,
  onDomReady,
}: PlainPageProps) {
  const startLoading = useEffectEvent(() => onLoading(true));
  useEffect(() => startLoading(), [src]);
  return (
    <iframe
      ref={setFrame}
      title={maskSecrets(src)}
      id={viewId}
      src={src}
      sandbox="allow-forms allow-modals allow-pointer-lock allow-popups allow-presentation allow-scripts allow-same-origin"
      onLoad={({ currentTarget }) => {
        onDomReady(currentTarget.contentDocument && scriptsIn(new FramedPage(currentTarget)));
        onLoading(false);
      }}
    />
  );
}
