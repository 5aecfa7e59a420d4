import { useEffect, useState } from "react";
import { showToast } from "@/components/messager";
import type { Chat } from "@/core/im/chat";
import { chatsStore } from "@/core/im/chats-store";
import { lang } from "@/core/lang";
import useReconnect from "@/views/common/use-reconnect";

/** Returns the company's public groups. They are loaded when first shown, and again on request. */
export default function usePublicChats(isShown = true) {
  const [chats, setChats] = useState<readonly Chat[]>([]);
  const [stage, setStage] = useState<"new" | "loading" | "done">("new");
  if (isShown && stage === "new") setStage("loading");
  useEffect(() => {
    if (stage !== "loading") return undefined;
    let isWanted = true;
    const end = (act: () => unknown): void => {
      if (!isWanted) return;
      act();
      setStage("done");
    };
    chatsStore.fetchPublicChats().then(
      (list) => end(() => setChats(list)),
      (error: unknown) => end(() => showToast(lang.error(error), { type: "danger" })),
    );
    return () => {
      isWanted = false;
    };
  }, [stage]);
  const reload = (): void => setStage("loading");
  useReconnect(stage === "done" && chats.length === 0, reload);
  return { chats, isLoading: stage === "loading", reload };
}
