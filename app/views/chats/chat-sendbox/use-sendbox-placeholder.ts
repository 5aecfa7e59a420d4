import { useCallback, useSyncExternalStore } from "react";
import type { Chat } from "@/core/im/chat";
import { getOtherMemberInOne2OneChat } from "@/core/im/chat-helper";
import type { Lang } from "@/core/lang";
import { membersStore } from "@/core/members/members-store";
import { useAllUserConfig } from "@/views/common/use-user-config";

const BUSY = new Set(["busy", "away", "meeting"]);

/** Returns a placeholder if the other member of a one-to-one chat is offline or busy. */
function describeAbsence(chat: Chat, lang: Lang): string | undefined {
  const member = chat.isOne2One ? getOtherMemberInOne2OneChat(chat) : null;
  const { displayName, statusName = "" } = member ?? {};
  // The status isn't loaded before the name.
  if (!member || !displayName) return undefined;
  if (!member.isOnline) {
    return lang.format("chat.sendbox.placeholder.memberIsOffline", displayName);
  }
  if (!BUSY.has(statusName)) return undefined;
  const status = lang.string(`member.status.${statusName}`);
  return lang.format("chat.sendbox.placeholder.memberIsBusy", displayName, status);
}

export default function useSendboxPlaceholder(chat: Chat, lang: Lang): string {
  const settings = useAllUserConfig();
  const otherMember = chat.isOne2One ? chat.theOtherMemberID : 0;
  const subscribe = useCallback(
    (listener: () => void) => {
      if (!otherMember) return () => {};
      const id = membersStore.subscribe(otherMember, listener);
      return () => {
        membersStore.unsubscribe(id);
      };
    },
    [otherMember],
  );
  const absence = useSyncExternalStore(subscribe, () => describeAbsence(chat, lang));
  if (absence) return absence;
  const text = lang.string("chat.sendbox.placeholder.sendMessage");
  return settings?.sendMarkdown ? `${text} (Markdown)` : text;
}
