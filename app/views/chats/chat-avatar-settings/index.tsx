/*
 * Lets the user switch between a text and a picture as a group's avatar, and renders the pane for
 * the chosen type. The panes share the accessors in the props and report their own type on
 * mounting, so the switch needs no report here.
 */
import { memo, useState } from "react";
import RadioGroup from "@/components/radio-group";
import ChatImageAvatarSettings from "@/views/chats/chat-avatar-settings-image";
import useLang from "@/views/common/use-lang";
import { type AvatarPaneProps, currentAvatarOf } from "./avatar-state";
import ChatTextAvatarSettings from "./text-pane";
import "./chat-avatar-settings.css";

export type { AvatarPaneProps, AvatarState } from "./avatar-state";
export { ChatTextAvatarSettings };

function ChatAvatarSettings(props: AvatarPaneProps) {
  const [lang] = useLang();
  // Only the first render looks at the chat. A group without a custom avatar starts with the text
  // pane.
  const [type, setType] = useState(
    currentAvatarOf(props.chat)?.type === "image" ? "image" : "text",
  );
  // The inactive pane is unmounted and loses its local state; it starts again from what
  // `getAvatarState` returns.
  return (
    <div className="app-chat-avatar-settings">
      <RadioGroup
        aria-label={lang.string("chat.group.avatar")}
        checked={type}
        items={[
          { value: "text", label: lang.string("chat.group.settings.groupAvatar.textAvatar") },
          { value: "image", label: lang.string("chat.group.settings.groupAvatar.uploadAvatar") },
        ]}
        onChange={setType}
      />
      {type === "image" ? (
        <ChatImageAvatarSettings {...props} />
      ) : (
        <ChatTextAvatarSettings {...props} />
      )}
    </div>
  );
}

export default memo(ChatAvatarSettings);
