import { createContext } from "react";
import type { ChatMessage } from "@/core/im/chat-message";

/** What people can do with a message only where its chat goes on. */
export interface ChatControls {
  /** For a message that didn't reach the server. */
  resend(message: ChatMessage): void;
  deleteUnsent(message: ChatMessage): void;
  /** Whether its writer may begin anew with a recalled message. */
  canReedit(message: ChatMessage): boolean;
  reedit(message: ChatMessage): void;
  /** Whether a mention finds the chat's send box. */
  canMention(cgid: string): boolean;
  /** Writes somebody's name into the send box; false where the user can't write. */
  mention(memberID: number, cgid: string): boolean;
}

/** The chat view provides it. Elsewhere, as in the history, these controls are absent. */
const ChatControlsContext = createContext<ChatControls | null>(null);

export default ChatControlsContext;
