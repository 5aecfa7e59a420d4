import { useEffect, useState } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";

const ONE_TO_ONE = /\d+&\d+/;

/** Returns whether the other member of a one-to-one chat is typing. */
export default function useChatTyping(gid: string): boolean {
  const [typingIn, setTypingIn] = useState<string | null>(null);
  useEffect(() => {
    if (!ONE_TO_ONE.test(gid)) return undefined;
    const { chatTypingChannel } = chathistoryAPI;
    const id = chatTypingChannel.subscribe(gid, (isTyping) => setTypingIn(isTyping ? gid : null));
    return () => {
      chatTypingChannel.unsubscribe(id);
      // Reset the state, because the end of typing isn't reported without a subscription.
      setTypingIn(null);
    };
  }, [gid]);
  return typingIn === gid;
}
