/** Shows which message the next one replies to. */
import { memo } from "react";
import Button from "@/components/button";
import Icon from "@/components/icon";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { sendContentToChat } from "@/core/im/send-box-bridge";
import { getAllUserConfig } from "@/core/profile";
import useLang from "@/views/common/use-lang";
import { useUserConfig } from "@/views/common/use-user-config";
import "@/views/chats/chat-sendbox/chat-sendbox.css";
import { SenderName } from "@/views/chats/message-replied";
import useMessageSummary from "@/views/chats/use-message-summary";

function ReplyLine({ gid, messageID }: { gid: string; messageID: number }) {
  const [lang] = useLang();
  const summary = useMessageSummary(gid, messageID);
  const message = chatMessagesStore.peekCacheItem(messageID);
  if (!message) return null;
  function close(): void {
    getAllUserConfig()?.setChatReplyTo(gid, null);
    // Focus the send box, because the clicked button is removed.
    sendContentToChat("", { cgid: gid });
  }
  return (
    <div className="app-chat-reply">
      <Icon name="reply-circle" />
      <a href={`krt://showChatMessage//${messageID}`}>
        {/* The summary of a notification begins with its sender. */}
        {!message.isNotification && (
          <>
            <SenderName message={message} />:{" "}
          </>
        )}
        {summary}
      </a>
      <Button
        className="iconbutton small hint--top-left"
        icon="close"
        data-hint={lang.string("common.cancel")}
        onClick={close}
      />
    </div>
  );
}

function ChatSendboxReplyView({ gid }: { gid: string }) {
  const messageID = Number(useUserConfig(`temp.im.chat.replyTo.${gid}`));
  return messageID ? <ReplyLine gid={gid} messageID={messageID} /> : null;
}

export default memo(ChatSendboxReplyView);
