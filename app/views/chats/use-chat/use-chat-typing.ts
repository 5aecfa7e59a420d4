import { useEffect, useState } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";

const ONE_TO_ONE = /\d+&\d+/;

/** Whether the other member of a one-to-one chat is writing. */
export default function useChatTyping(gid: string): boolean {
  const [typingIn, setTypingIn] = useState<string | null>(null);
  useEffect(() => {
    if (!ONE_TO_ONE.test(gid)) return undefined;
    const { chatTypingChannel } = chathistoryAPI;
    const id = chatTypingChannel.subscribe(gid, (isTyping) => setTypingIn(isTyping ? gid : null));
    return () => {
      chatTypingChannel.unsubscribe(id);
      // That they stopped is told while nobody listens.
      setTypingIn(null);
    };
  }, [gid]);
  return typingIn === gid;
}
