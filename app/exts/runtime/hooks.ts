/** Passes the events of the client on to the code of extensions. */
import { asStop, type Stop } from "@/core/events";
import { onRenderChatMessageContent } from "@/core/im/chat-message-helper";
import { subscribeReceiveNewMessages } from "@/core/im/chat-message-notice";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { onSendChatMessages } from "@/core/im/im-server/events";
import { getCurrentUser, onUserStatusChange } from "@/core/profile";
import { codeChanges } from "@/exts/code-changes";
import { getExts } from "@/exts/exts";
import { QuietTimer } from "@/utils/quiet-timer";

const RENDER_HOOK = "onRenderChatMessageContent";
/** Packages usually start one after the other. Texts are only rendered again after the last one. */
const RENDER_PAUSE = 50;

/**
 * Calls a method of all extensions that have it, in the order of the registry.
 *
 * @param createArguments only called if an extension has the method
 */
export function callHook(name: string, createArguments: () => readonly unknown[]): void {
  const listeners = getExts().filter((extension) => extension.hasModuleMethod(name));
  if (listeners.length === 0) return;
  const args = createArguments();
  for (const extension of listeners) extension.callModuleMethod(name, ...args);
}

/** Each extension receives the text that the previous one has returned. */
function changeRenderedText(html: string): string {
  return getExts().reduce((text, extension) => {
    const changed = extension.tryCallModuleMethod(RENDER_HOOK, text);
    return typeof changed === "string" ? changed : text;
  }, html);
}

/** Keeps messages up to date with the extensions that change their texts. */
function startRenderHook(): Stop {
  const update = new QuietTimer(
    () => {
      const isUsed = getExts().some((extension) => extension.hasModuleMethod(RENDER_HOOK));
      onRenderChatMessageContent(isUsed ? changeRenderedText : undefined);
    },
    { pause: RENDER_PAUSE },
  );
  const changes = codeChanges.add((extension) => {
    if (extension.hasModuleMethod(RENDER_HOOK)) update.restart();
  });
  return asStop(changes, () => update.cancel());
}

export const startHooks = (): Stop =>
  asStop(
    startRenderHook(),
    onUserStatusChange((status, oldStatus, user) =>
      callHook("onUserStatusChange", () => [status, oldStatus, user.proxy]),
    ),
    onSendChatMessages((messages, chat) =>
      callHook("onSendChatMessages", () => [
        messages.map(({ proxy }) => proxy),
        chat.proxy,
        getCurrentUser()?.proxy,
      ]),
    ),
    subscribeReceiveNewMessages((ids) =>
      callHook("onReceiveChatMessages", () => [
        ids.flatMap((id) => chatMessagesStore.peekCacheItem(id)?.proxy ?? []),
        getCurrentUser()?.proxy,
      ]),
    ),
  );
