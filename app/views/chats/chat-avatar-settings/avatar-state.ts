/** What has been chosen in the settings of a group's avatar, for as long as their dialog is open. */
import type { Chat, ChatAvatar } from "@/core/im/chat";

export interface TextAvatarData {
  /** With emoji as shortnames. */
  readonly customText: string;
  readonly bgColor: string;
}

export interface ImageAvatarData {
  /** A data address; empty until a picture is chosen. */
  readonly imgUrl: string;
}

/** Both kinds keep their data; the type says which one is to be set. */
export interface AvatarState {
  readonly type: "text" | "image" | null;
  readonly textAvatarData: TextAvatarData;
  readonly imageAvatarData: ImageAvatarData;
}

export interface AvatarPaneProps {
  chat: Chat;
  getAvatarState: () => AvatarState;
  setAvatarState: (changes: Partial<AvatarState>) => void;
}

export const AVATAR_SIZE = 80;

export const currentAvatarOf = ({ avatar }: Chat): ChatAvatar | null =>
  typeof avatar === "object" && avatar ? avatar : null;
