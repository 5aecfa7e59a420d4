import { memo } from "react";
import Icon from "@/components/icon";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import MessageSummarySpan from "./message-summary-span";
import useChatBulletin from "./use-chat/use-chat-bulletin";

export interface ChatBulletinBannerProps {
  gid: string;
  className?: string;
}

/** Shows the current announcement until it expires or is recalled. */
function ChatBulletinBanner({ gid, className }: ChatBulletinBannerProps) {
  const [lang] = useLang();
  const bulletin = useChatBulletin(gid);
  if (!bulletin) return null;
  const { id, type } = bulletin;
  return (
    <div className={classes("app-chat-bulletin", className)}>
      <Icon name="bullhorn" />
      <MessageSummarySpan
        type="a"
        href={`krt://showChatMessage//${id}`}
        messageID={id}
        cgid={gid}
        prefix={<strong>[{lang.string(`chat.bulletin.type.${type}`)}] </strong>}
      />
    </div>
  );
}

export default memo(ChatBulletinBanner);
