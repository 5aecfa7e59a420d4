import { type Ref, useImperativeHandle, useRef, useState } from "react";
import Checkbox from "@/components/checkbox";
import type { ChatGroupSettings as Settings } from "@/core/im/im-server/chat-operations";
import { getCurrentUser } from "@/core/profile";
import { VersionSupport } from "@/core/server/feature-versions";
import { classes } from "@/utils/html-helper";
import ChatCommittersSetting, {
  type ChatCommittersSettingHandle,
  type ChatCommittersSettingProps,
} from "@/views/chats/chat-committers-setting";
import useLang from "@/views/common/use-lang";
import "./chat-group-settings.css";

export interface ChatGroupSettingsHandle extends ChatCommittersSettingHandle {
  getSettings(): Settings;
}

export interface ChatGroupSettingsProps extends Omit<ChatCommittersSettingProps, "ref"> {
  ref?: Ref<ChatGroupSettingsHandle>;
}

/** Form for a group's visibility, and for who can invite members and write. */
export function ChatGroupSettings({ chat, className, ref, ...rest }: ChatGroupSettingsProps) {
  const [lang] = useLang();
  const [isPublic, setIsPublic] = useState(chat.public);
  const [adminInvite, setAdminInvite] = useState(chat.adminInvite);
  const speakers = useRef<ChatCommittersSettingHandle>(null);
  const getCommitters = () => speakers.current?.getCommitters() ?? "";
  useImperativeHandle(ref, () => ({
    getCommitters,
    getSettings: () => ({ public: isPublic, adminInvite, committers: getCommitters() }),
  }));
  const canCloseInvitations =
    !isPublic && getCurrentUser()?.isVersionSupport(VersionSupport.chatSetConfig);
  return (
    <div className={classes("app-chat-group-settings", className)}>
      {chat.isGroup && (
        <>
          <Checkbox
            checked={isPublic}
            label={
              <>
                {lang.string("chat.group.setting.public")}
                <small className="muted"> {lang.string("chat.group.setting.public.tips")}</small>
              </>
            }
            onChange={setIsPublic}
          />
          {canCloseInvitations && (
            <Checkbox
              checked={adminInvite}
              label={lang.string("chat.group.setting.adminInvite")}
              onChange={setAdminInvite}
            />
          )}
        </>
      )}
      <ChatCommittersSetting {...rest} ref={speakers} chat={chat} />
    </div>
  );
}

export default ChatGroupSettings;
