/** Fills `chathistoryAPI` with the main window's own stores and functions. Tests of views import it, too. */
import { chatsStore } from "@/core/im/chats-store";
import { getMemberAvatar } from "@/core/members/member-helper";
import { membersStore } from "@/core/members/members-store";
import { fillChathistoryAPI } from ".";

export const ownMembers = {
  chatsStore,
  getMemberAvatar,
  membersStore,
};

fillChathistoryAPI(ownMembers);
