/** The texts of messages in the history window, which works on the records of the main window. */
import type { Lang } from "@/core/lang";
import type { MembersStore } from "@/core/members/members-store";
import type { User } from "@/core/profile/user";
import { createMessageTexts } from "./chat-message-helper/texts";

interface MainWindow {
  readonly chathistoryAPI: {
    readonly Lang: Lang;
    readonly membersStore: MembersStore;
    /** Who was logged in when the window was opened. */
    readonly currentUser: User;
  };
}

const { chathistoryAPI } = globalThis as unknown as MainWindow;
const { Lang: lang, membersStore, currentUser } = chathistoryAPI;

export const {
  normalizeMentionsInMessage,
  linkMentionsInText,
  renderChatMessageContent,
  onRenderChatMessageContent,
  getChatMessageSender,
  getChatMessageSummaryText,
  getChatMessageMentionType,
} = createMessageTexts({
  members: membersStore,
  lang,
  currentUser: () => currentUser,
  knowsConferences: false,
});
