import { useEffect, useState } from "react";
import Spinner from "@/components/spinner";
import type { JitsimeetAPI } from "@/core/conference/open-jitsi-window";
import { ChildWindow } from "@/views/common/child-page";
import useLang from "@/views/common/use-lang";

declare global {
  interface Window {
    readonly jitsimeetAPI?: JitsimeetAPI;
  }
}

/** Time in milliseconds after which the conference server counts as unreachable. */
const PATIENCE = 20_000;

/** Shown instead of the frame until the conference page has loaded. */
function Waiting() {
  const [lang] = useLang();
  const [isHopeless, setHopeless] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setHopeless(true), PATIENCE);
    return () => clearTimeout(timer);
  }, []);
  return (
    <div className="dock center-content" role="status">
      {isHopeless ? (
        <p>{lang.string("conference.message.server_error")}</p>
      ) : (
        <Spinner label={lang.string("conference.message.server_connecting")} />
      )}
    </div>
  );
}

/** Logs a warning when the language changes, because the open conference page can't switch it. */
function useFrameLanguage(name: string | undefined): void {
  const [first] = useState(name);
  useEffect(() => {
    if (name !== first) console.warn("Can't change language", name);
  }, [first, name]);
}

export interface JitsiAppProps {
  /** Resolves when the conference page has loaded. */
  frame: Promise<void>;
}

/** Title bar of the meeting window, and a message while the meeting is loading. */
export default function JitsiApp({ frame }: JitsiAppProps) {
  const [lang] = useLang();
  const [isAlive, setAlive] = useState(false);
  useEffect(() => {
    frame.then(() => setAlive(true), console.error);
  }, [frame]);
  useFrameLanguage(lang.name);
  const title = window.jitsimeetAPI?.conference.topic || lang.string("conference.window.title");
  return (
    <ChildWindow title={title} heading={title}>
      {!isAlive && <Waiting />}
    </ChildWindow>
  );
}
