import { createRef, type Ref, useImperativeHandle, useState } from "react";
import type { ShareProgress } from "@/core/dialogs";
import useLang from "@/views/common/use-lang";

export interface ChatShareMessagerHandle {
  setCurrent(count: number): void;
}

export interface ChatShareMessagerProps {
  /** Language key of the text. */
  langString: string;
  total: number;
  /** Initial count. */
  current?: number;
  ref?: Ref<ChatShareMessagerHandle>;
}

export default function ChatShareMessager({
  langString,
  total,
  current = 1,
  ref,
}: ChatShareMessagerProps) {
  const [lang] = useLang();
  const [count, setCurrent] = useState(current);
  useImperativeHandle(ref, () => ({ setCurrent }), []);
  return `${lang.string(langString)}(${count}/${total})`;
}

export function createShareProgress(langString: string, total: number): ShareProgress {
  const ref = createRef<ChatShareMessagerHandle>();
  return {
    view: <ChatShareMessager ref={ref} langString={langString} total={total} />,
    setCurrent: (count) => ref.current?.setCurrent(count),
  };
}
