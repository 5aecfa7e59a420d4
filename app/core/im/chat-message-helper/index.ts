/** The texts of messages in the main window. */
import { lang } from "@/core/lang";
import { membersStore } from "@/core/members/members-store";
import { getCurrentUser } from "@/core/profile";
import { createMessageTexts } from "./texts";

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
  currentUser: getCurrentUser,
  knowsConferences: true,
});
