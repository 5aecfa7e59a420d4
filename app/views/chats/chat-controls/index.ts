import { createContext } from "react";
import type { ChatMessage } from "@/core/im/chat-message";

/** Actions for messages that are only available in the main window, not in the history. */
export interface ChatControls {
  /** Sends a message again after it failed. */
  resend(message: ChatMessage): void;
  deleteUnsent(message: ChatMessage): void;
  /** Returns whether the user can edit their recalled message and send it again. */
  canReedit(message: ChatMessage): boolean;
  reedit(message: ChatMessage): void;
  /** Returns whether the chat has a send box for mentions. */
  canMention(cgid: string): boolean;
  /** Inserts a mention into the send box. Returns false if the user can't write in the chat. */
  mention(memberID: number, cgid: string): boolean;
}

/** Provided by the chat view. Null elsewhere, for example in the history. */
const ChatControlsContext = createContext<ChatControls | null>(null);

export default ChatControlsContext;
