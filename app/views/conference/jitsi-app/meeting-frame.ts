/**
 * The conference server's page. Its frame begins to load before anything else of the window does, so
 * this module imports next to nothing.
 */
import type { JitsimeetAPI } from "@/core/conference/open-jitsi-window";
import { isRecord } from "@/utils/is-record";
import { connectJitsiClient } from "./jitsi-client";

const ALLOWED = [
  "autoplay",
  "camera",
  "microphone",
  "display-capture",
  "speaker-selection",
  "clipboard-write",
  "fullscreen",
];

const KINDS = ["screen", "window"] as const;
const THUMBNAIL = 150;

/** The screens and windows that can be shared, with their pictures. */
function getSources(options: unknown): ReturnType<typeof tavoAPI.getDesktopSources> {
  const { types, thumbnailSize } = isRecord(options) ? options : {};
  const { width, height } = isRecord(thumbnailSize) ? thumbnailSize : {};
  return tavoAPI.getDesktopSources({
    types: KINDS.filter((kind) => !Array.isArray(types) || types.includes(kind)),
    thumbnailSize: { width: Number(width) || THUMBNAIL, height: Number(height) || THUMBNAIL },
  });
}

/** Resolves once the page is there. Nobody has to type the password: the client knows it. */
export function openMeetingFrame({
  Lang,
  avatarAddress,
  conference,
  frameAddress,
}: JitsimeetAPI): Promise<void> {
  const frame = document.createElement("iframe");
  frame.className = "app-jitsi-frame";
  frame.src = frameAddress;
  frame.allow = ALLOWED.join("; ");
  frame.title = Lang.string("common.conference");
  document.body.append(frame);
  return new Promise((resolve) => {
    const sendPassword = () => client.runCommand("password", conference.password ?? "");
    const client = connectJitsiClient(frame, {
      onAlive() {
        console.log("Jitsi API Ready");
        if (avatarAddress) client.runCommand("avatar-url", avatarAddress);
        resolve();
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
    // For the developer console.
    Object.assign(globalThis, { $jitsi: client });
  });
}
