import { useEffect, useState } from "react";
import { loadEmoji } from "./emoji";
import EmojiIcon, { type EmojiIconProps } from "./emoji-icon";

/** For pages that show emoji only now and then: loads the data for it. */
export default function LateEmojiIcon(props: EmojiIconProps) {
  const [isLoaded, setLoaded] = useState(false);
  useEffect(() => {
    loadEmoji().then(() => setLoaded(true), console.error);
  }, []);
  return isLoaded && <EmojiIcon {...props} />;
}
