import { useEffect, useRef, useState } from "react";
import { readAddress } from "@/utils/embedded-page";
import useLang from "@/views/common/use-lang";

export interface FullScreenBarProps {
  webview: HTMLWebViewElement | null;
  /** Whether the page is a file from a chat. */
  isChatFile: boolean;
}

/** Lies over an embedded page that fills the window, since such a page could imitate the client. */
export default function FullScreenBar({ webview, isChatFile }: FullScreenBarProps) {
  const [lang] = useLang();
  const bar = useRef<HTMLDivElement>(null);
  const [address, setAddress] = useState("");
  useEffect(() => {
    const follow = () => {
      // Opened again each time, because the page would lie over a bar that was there before.
      bar.current?.hidePopover();
      const isFull = bar.current?.parentElement?.contains(document.fullscreenElement);
      setAddress(isFull && webview ? readAddress(webview) : "");
      if (isFull) bar.current?.showPopover();
    };
    document.addEventListener("fullscreenchange", follow);
    return () => document.removeEventListener("fullscreenchange", follow);
  }, [webview]);
  // A page of a package has no host.
  const host = URL.canParse(address) && new URL(address).host;
  const page = [lang.string("webview.window.title"), host].filter(Boolean).join(" · ");
  return (
    <div ref={bar} popover="manual" className="webview-full-screen layer">
      {address && (
        <>
          {isChatFile ? lang.string("chat.sendbox.toolbar.file") : page}
          <span className="muted">{lang.string("common.exitFullscreen")}: Esc</span>
        </>
      )}
    </div>
  );
}
