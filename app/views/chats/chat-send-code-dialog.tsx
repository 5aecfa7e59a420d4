/** Sends a piece of code to a chat. */
import { createRef, useEffect } from "react";
import { displayHide, type LayerCallback } from "@/components/display";
import { showMessager } from "@/components/messager";
import { showModal } from "@/components/modal";
import { ChatMenuType } from "@/constants";
import { asStop } from "@/core/events";
import type { Chat } from "@/core/im/chat";
import { setActiveChat } from "@/core/im/chat-active-state";
import type { CodeContent } from "@/core/im/chat-message/contents";
import { sendCodeMessage } from "@/core/im/im-server/send-message";
import { lang } from "@/core/lang";
import { getCurrentUser, onSwapUser } from "@/core/profile";
import { delay } from "@/utils/delay";
import ChatSendCodePanel, {
  type ChatSendCodeHandle,
  type ChatSendCodePanelProps,
} from "./chat-send-code";

export interface CodeDialogOptions {
  /** A code content as JSON. */
  defaultValue?: string;
  callback?: LayerCallback | null;
}

const DIALOG = "app-chat-code-dialog";

/** What was begun and neither sent nor cancelled. */
const begun = new Map<string, string>();
const keyOf = ({ gid }: Chat): string => `${getCurrentUser()?.identify} ${gid}`;

/** The panel, for as long as nobody else logs in. */
function UserPanel(props: ChatSendCodePanelProps) {
  useEffect(() => asStop(onSwapUser((_user, isOther) => isOther && displayHide(DIALOG))), []);
  return <ChatSendCodePanel {...props} />;
}

/**
 * A chat refuses at once. Whether the server has the message may take long, and is shown in the list.
 */
async function send(content: CodeContent, { gid }: Chat): Promise<boolean> {
  try {
    await Promise.race([sendCodeMessage(content, { gid }), delay(0)]);
  } catch (error) {
    const text = error instanceof Error ? error.message : lang.error(error);
    showMessager(text, { type: "danger" });
    return false;
  }
  setActiveChat(gid, { menu: ChatMenuType.recents });
  return true;
}

export function showChatCodeDialog(
  chat: Chat,
  { defaultValue, callback }: CodeDialogOptions = {},
): ReturnType<typeof showModal> {
  const key = keyOf(chat);
  const panel = createRef<ChatSendCodeHandle>();
  let isDone = false;
  return showModal(
    {
      id: DIALOG,
      className: DIALOG,
      rootClassName: "position-bottom",
      animation: "enter-from-bottom",
      closeButton: false,
      modal: true,
      content: <UserPanel ref={panel} defaultValue={defaultValue ?? begun.get(key)} />,
      actions: [
        { type: "submit", label: lang.string("chat.sendCode.sendBtnLabel") },
        { type: "cancel" },
      ],
      async onSubmit() {
        const content = panel.current?.submit();
        isDone = Boolean(content && (await send(content, chat)));
        return isDone;
      },
      onCancel() {
        isDone = true;
      },
      onHide() {
        const content = panel.current?.getContent();
        if (!isDone && content?.code) begun.set(key, JSON.stringify(content));
        else if (defaultValue === undefined) begun.delete(key);
      },
    },
    callback,
  );
}

export default { show: showChatCodeDialog };
