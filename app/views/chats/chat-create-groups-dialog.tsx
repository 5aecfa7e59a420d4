import type { LayerCallback } from "@/components/display";
import { showToast } from "@/components/messager";
import { askInDialog } from "@/components/modal";
import type { Chat } from "@/core/im/chat";
import { setActiveChat } from "@/core/im/chat-active-state";
import { createChatWithMembers, setChatCategory } from "@/core/im/im-server/chat-operations";
import { lang } from "@/core/lang";
import { ChatCreateGroupsInfo, type GroupData, type GroupExtras } from "./chat-create-groups-info";

const ID = "app-chat-create-groups-dialog";

const tell = (error: unknown): void => {
  showToast(lang.error(error), { type: "danger" });
};

async function createGroup(
  memberIds: readonly number[],
  { name, public: isPublic }: GroupData,
  { category }: GroupExtras,
): Promise<Chat | undefined> {
  try {
    const chat = await createChatWithMembers(memberIds, { name: name.trim(), public: isPublic });
    setActiveChat(chat.gid);
    if (category) setChatCategory(chat, category).catch(tell);
    return chat;
  } catch (error) {
    console.warn("The group can't be created.", error);
    tell(error);
    return undefined;
  }
}

/** Asks for the name of a new group, creates the group and opens it. */
export const showChatCreateGroupsDialog = (
  memberIds: readonly number[],
  onShown?: LayerCallback | null,
): Promise<Chat | undefined> =>
  askInDialog<Promise<Chat | undefined> | undefined>(
    (finish) => (
      <ChatCreateGroupsInfo
        onRequestClose={(data, extras = { category: "" }) =>
          finish(data?.name.trim() ? createGroup(memberIds, data, extras) : undefined)
        }
      />
    ),
    { id: ID, className: ID },
    onShown,
  );

export default { show: showChatCreateGroupsDialog };
