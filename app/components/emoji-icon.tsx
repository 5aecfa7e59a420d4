import type { HTMLAttributes } from "react";
import { renderEmoji } from "./emoji/emoji-text";

export interface EmojiIconProps extends HTMLAttributes<HTMLDivElement> {
  /** Usually one shortname, such as ":cry:". */
  name: string;
}

export default function EmojiIcon({ name, ...rest }: EmojiIconProps) {
  return <div {...rest}>{renderEmoji(name)}</div>;
}
