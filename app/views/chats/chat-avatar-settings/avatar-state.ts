/** Form data of the dialog for a group's avatar. */
import type { Chat, ChatAvatar } from "@/core/im/chat";

export interface TextAvatarData {
  /** Contains emoji as shortnames. */
  readonly customText: string;
  readonly bgColor: string;
}

export interface ImageAvatarData {
  /** The picture as a data URL. Empty until one is chosen. */
  readonly imgUrl: string;
}

/** The data of both types is kept while the user switches. `type` says which one is saved. */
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
