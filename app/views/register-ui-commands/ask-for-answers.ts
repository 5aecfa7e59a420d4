import type { LayerCallback } from "@/components/display";
import { showToast } from "@/components/messager";
import type { CommandContext } from "@/core/commander";
import { getActiveChatGid } from "@/core/im/chat-active-state";
import { sendContentToChat } from "@/core/im/send-box-bridge";
import { lang } from "@/core/lang";
import { hasSendBox } from "@/views/chats/chat-sendbox/has-send-box";
import { showDynamicFormDialog, validateFormProps } from "@/views/common/dynamic-form-dialog";

/**
 * Opens a form from a message. The values are sent to the chat as a command. For untrusted forms,
 * they are only inserted into the send box, so that the user decides whether to send them.
 */
export function askForAnswers(
  { targetElement, fromContent }: CommandContext,
  form: string,
  command: string,
  callback: LayerCallback | null,
): void {
  const description = validateFormProps(form);
  if (!description) {
    console.warn("The form is invalid.", form);
    return;
  }
  const cgid = getActiveChatGid();
  if (!cgid || !hasSendBox(cgid)) {
    showToast(lang.string("chat.committers.blocked"), { type: "warning", autoHide: true });
    return;
  }
  const messageID = targetElement?.closest(".app-message-bubble")?.getAttribute("data-id") ?? null;
  const dataHandler = (answers: Readonly<Record<string, string>>): void => {
    const query = Object.entries({ ...answers, messageId: messageID })
      .map(([name, value]) => `${name}=${value}`)
      .join("&");
    const options = fromContent ? { isApart: true } : { send: true, clear: true };
    sendContentToChat(`${command} ${query}`, { cgid, ...options });
  };
  showDynamicFormDialog({ ...description, dataHandler }, callback);
}
