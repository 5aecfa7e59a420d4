import { useEffect, useLayoutEffect, useRef, useState } from "react";
import Spinner from "@/components/spinner";
import type { JitsimeetAPI } from "@/core/conference/open-jitsi-window";
import { isRecord } from "@/utils/is-record";
import { ChildWindow } from "@/views/common/child-page";
import useLang from "@/views/common/use-lang";
import { createFrameAddress, getAvatarAddress } from "./frame-address";
import { connectJitsiClient, type JitsiClient } from "./jitsi-client";
import "./jitsi-app.css";

declare global {
  interface Window {
    readonly jitsimeetAPI?: JitsimeetAPI;
  }
}

const KINDS = ["screen", "window"] as const;

/** Without a message for so long, the conference server can't be reached. */
const PATIENCE = 20_000;

const ALLOWED = [
  "autoplay",
  "camera",
  "microphone",
  "display-capture",
  "speaker-selection",
  "clipboard-write",
  "fullscreen",
].join("; ");

/** The screens and windows that can be shared, with their pictures. */
function getSources(options: unknown): ReturnType<typeof tavoAPI.getDesktopSources> {
  const { types, thumbnailSize } = isRecord(options) ? options : {};
  const { width, height } = isRecord(thumbnailSize) ? thumbnailSize : {};
  return tavoAPI.getDesktopSources({
    types: KINDS.filter((kind) => !Array.isArray(types) || types.includes(kind)),
    thumbnailSize: { width: Number(width) || 150, height: Number(height) || 150 },
  });
}

/** Nobody has to type the password: the client knows it. */
function joinMeeting(
  frame: HTMLIFrameElement,
  { currentUser, conference }: JitsimeetAPI,
  onAlive: () => void,
): JitsiClient {
  const sendPassword = () => client.runCommand("password", conference.password ?? "");
  const client = connectJitsiClient(frame, {
    onAlive() {
      console.log("Jitsi API Ready");
      const picture = getAvatarAddress(currentUser);
      if (picture) client.runCommand("avatar-url", picture);
      onAlive();
    },
    onEvent(name, { role }) {
      if (name === "password-required") sendPassword();
      if (name === "participant-role-changed" && role === "moderator") sendPassword();
      // Whoever has left isn't asked whether to close the window.
      if (name === "video-ready-to-close") shellAPI.currentWindow.destroy().catch(console.error);
    },
    async onRequest(name, { options }) {
      if (name !== "_request-desktop-sources") throw new Error(`Unknown request "${name}".`);
      return { sources: await getSources(options) };
    },
  });
  return client;
}

/** Covers the frame until its page is there: the engine's own error pages help nobody. */
function Waiting() {
  const [lang] = useLang();
  const [isHopeless, setHopeless] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setHopeless(true), PATIENCE);
    return () => clearTimeout(timer);
  }, []);
  return (
    <div className="dock app-jitsi-waiting" role="status">
      {isHopeless ? (
        <p>{lang.string("conference.message.server_error")}</p>
      ) : (
        <Spinner label={lang.string("conference.message.server_connecting")} />
      )}
    </div>
  );
}

function Meeting({ api }: { api: JitsimeetAPI }) {
  const [lang] = useLang();
  const frame = useRef<HTMLIFrameElement>(null);
  const [isAlive, setAlive] = useState(false);
  // Another address would begin the meeting anew.
  const [{ address, langName }] = useState(() => ({
    address: createFrameAddress(api.currentUser, api.conference, lang.name),
    langName: lang.name,
  }));
  useLayoutEffect(() => {
    if (!frame.current) return;
    const client = joinMeeting(frame.current, api, () => setAlive(true));
    Object.assign(globalThis, { $jitsi: client });
    return () => client.dispose();
  }, [api]);
  useEffect(() => {
    // The frame belongs to another origin, and has no message for it.
    if (lang.name !== langName) console.warn("Can't change language", lang.name);
  }, [lang.name, langName]);
  return (
    <>
      <iframe
        ref={frame}
        className="dock app-jitsi-frame"
        src={address}
        allow={ALLOWED}
        title={lang.string("common.conference")}
      />
      {!isAlive && <Waiting />}
    </>
  );
}

/** The whole of the meeting's window. */
export default function JitsiApp() {
  const [lang] = useLang();
  const [api] = useState(() => window.jitsimeetAPI);
  const title = api?.conference.topic || lang.string("conference.window.title");
  return (
    <ChildWindow title={title} heading={title}>
      {api && <Meeting api={api} />}
    </ChildWindow>
  );
}
