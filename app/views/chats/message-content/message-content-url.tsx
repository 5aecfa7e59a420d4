import { type HTMLAttributes, memo, useCallback, useEffect, useRef, useState } from "react";
import Button from "@/components/button";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { ChatMessage } from "@/core/im/chat-message";
import type { UrlCard } from "@/core/ui/url-meta";
import { classes, isWebAddress } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import MessageCard from "./message-card";

export interface MessageContentUrlProps extends HTMLAttributes<HTMLDivElement> {
  message: ChatMessage;
  /** Load the preview only on request. */
  sleep?: boolean;
}

type State = "waiting" | "loading" | "loaded" | "failed";

/** Link with a preview of its page. */
function MessageContentUrl({ message, sleep = false, className, ...rest }: MessageContentUrlProps) {
  const [lang] = useLang();
  const url = String(message.objectContent?.url ?? "");
  const isPage = isWebAddress(url);
  const [card, setCard] = useState<UrlCard>({ url, title: url });
  const [state, setState] = useState<State>("waiting");
  const latest = useRef<object | null>(null);

  const load = useCallback(
    async (isRequested: boolean): Promise<void> => {
      const request = {};
      latest.current = request;
      setState("loading");
      let meta: UrlCard | undefined;
      try {
        meta = await chathistoryAPI.getUrlMeta(url, isRequested);
      } catch (error) {
        console.warn("The preview of a link can't be loaded.", error);
      }
      if (latest.current !== request) return;
      setCard({ title: url, ...meta, url });
      // Many pages have no preview, so only failures of requested previews are shown.
      setState(meta ? "loaded" : isRequested ? "failed" : "waiting");
    },
    [url],
  );
  useEffect(() => {
    if (!sleep && isPage) void load(false);
    return () => {
      latest.current = null;
    };
  }, [sleep, isPage, load]);

  return (
    <MessageCard
      {...rest}
      className={classes("app-message-content-url", className)}
      card={card}
      header={
        isPage &&
        state !== "loaded" && (
          <Button
            className="small hint--left"
            disabled={state === "loading"}
            icon={state === "loading" ? "loading spin" : "mdi-cards-playing-outline"}
            data-hint={lang.string("chat.message.loadCard")}
            onClick={() => void load(true)}
          />
        )
      }
    >
      {state === "failed" && (
        <div className="card-note" role="alert">
          {lang.string("chat.message.loadCardFailed")}
        </div>
      )}
    </MessageCard>
  );
}

export default memo(MessageContentUrl);
