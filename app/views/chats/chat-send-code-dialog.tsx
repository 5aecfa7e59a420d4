/** Dialog for sending source code to a chat. */
import { createRef } from "react";
import type { LayerCallback } from "@/components/display";
import { showToast } from "@/components/messager";
import { showModal } from "@/components/modal";
import { ChatMenuType } from "@/constants";
import type { Chat } from "@/core/im/chat";
import { setActiveChat } from "@/core/im/chat-active-state";
import type { CodeContent } from "@/core/im/chat-message/contents";
import { lang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import { delay } from "@/utils/delay";
import { sendCodeInOrder } from "@/views/chats/chat-sendbox/send-draft";
import { useOwnDialog } from "@/views/common/use-own-dialog";
import ChatSendCodePanel, {
  type ChatSendCodeHandle,
  type ChatSendCodePanelProps,
} from "./chat-send-code";

export interface CodeDialogOptions {
  /** Initial content as JSON. */
  defaultValue?: string;
  callback?: LayerCallback | null;
}

const DIALOG = "app-chat-code-dialog";

/** Content of dialogs that were closed without sending or cancelling. */
const begun = new Map<string, string>();
const keyOf = ({ gid }: Chat): string => `${getCurrentUser()?.identify} ${gid}`;

function UserPanel(props: ChatSendCodePanelProps) {
  useOwnDialog(DIALOG);
  return <ChatSendCodePanel {...props} />;
}

/**
 * Returns false if the chat rejects the code immediately. Doesn't wait for the server, because the
 * message list shows the state of sending.
 */
async function send(content: CodeContent, { gid }: Chat): Promise<boolean> {
  try {
    await Promise.race([sendCodeInOrder(content, { gid }), delay(0)]);
  } catch (error) {
    const text = error instanceof Error ? error.message : lang.error(error);
    showToast(text, { type: "danger" });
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
