/** Sends what stood in a send box, one message after the other. */
import type { Chat } from "@/core/im/chat";
import { sendImageMessage } from "@/core/im/file-messages";
import type { Target } from "@/core/im/message-builders";
import { sendBotCommandMessage, sendEmojiMessage, sendTextMessage } from "@/core/im/send-message";
import { getAllUserConfig, getCurrentUserID } from "@/core/profile";
import { base64ToFile } from "@/utils/file-helper";
import { restoreMessageContainAt } from "@/utils/string-helper";
import { type Draft, type DraftImage, type DraftPart, findOnlyEmoji } from "./draft";

async function sendImage({ src, name }: DraftImage, chat: Target): Promise<unknown> {
  return sendImageMessage(await base64ToFile(src, name), chat);
}

async function sendText(text: string, chat: Target, isBot: boolean): Promise<unknown> {
  const settings = getAllUserConfig();
  if (isBot && settings?.botMode === "command") {
    return sendBotCommandMessage(String(restoreMessageContainAt(text)), chat);
  }
  const emoji = settings?.sendHDEmoticon ? findOnlyEmoji(text) : undefined;
  return emoji ? sendEmojiMessage(emoji, chat) : sendTextMessage(text, chat);
}

export interface RefusedPart {
  readonly part: DraftPart;
  readonly error: unknown;
}

/** For each chat, what ends as soon as the last part of its newest draft is on the way. */
const turns = new Map<string, Promise<void>>();

/** Answers the first part that the chat did not take; nothing after it was sent. */
async function sendParts(
  { parts }: Draft,
  { gid, isBot }: Pick<Chat, "gid" | "isBot">,
  sender: number | undefined,
  endTurn: () => void,
): Promise<RefusedPart | undefined> {
  // The chat's record may be another one by the time the next message goes out.
  const chat = { gid };
  for (const part of parts) {
    if (getCurrentUserID() !== sender) return undefined;
    try {
      const sent = part.type === "image" ? sendImage(part, chat) : sendText(part.text, chat, isBot);
      if (part === parts.at(-1)) endTurn();
      await sent;
    } catch (error) {
      return { part, error };
    }
  }
  return undefined;
}

/** A draft that still waits for a picture of its own keeps the next one of its chat waiting, too. */
export async function sendDraft(
  draft: Draft,
  chat: Pick<Chat, "gid" | "isBot">,
): Promise<RefusedPart | undefined> {
  const { gid } = chat;
  // Somebody else may log in before the last picture is uploaded.
  const sender = getCurrentUserID();
  const before = turns.get(gid);
  let endTurn = (): void => {};
  const turn = new Promise<void>((resolve) => {
    endTurn = resolve;
  });
  turns.set(gid, turn);
  if (before) await before;
  try {
    return await sendParts(draft, chat, sender, endTurn);
  } finally {
    endTurn();
    if (turns.get(gid) === turn) turns.delete(gid);
  }
}
