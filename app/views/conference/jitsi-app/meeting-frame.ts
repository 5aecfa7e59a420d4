/**
 * Frame with the conference page. It starts loading before the rest of the window, so this module
 * should have few imports.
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

/** Returns the screens and windows that can be shared, with thumbnails. */
function getSources(options: unknown): ReturnType<typeof tavoAPI.getDesktopSources> {
  const { types, thumbnailSize } = isRecord(options) ? options : {};
  const { width, height } = isRecord(thumbnailSize) ? thumbnailSize : {};
  return tavoAPI.getDesktopSources({
    types: KINDS.filter((kind) => !Array.isArray(types) || types.includes(kind)),
    thumbnailSize: { width: Number(width) || THUMBNAIL, height: Number(height) || THUMBNAIL },
  });
}

/** Resolves when the page has loaded. Enters the password of the meeting automatically. */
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
  // Hide the browser's error pages, which don't help the user.
  frame.style.visibility = "hidden";
  document.body.append(frame);
  return new Promise((resolve) => {
    const sendPassword = () => client.runCommand("password", conference.password ?? "");
    const client = connectJitsiClient(frame, {
      onAlive() {
        console.log("Jitsi API Ready");
        frame.style.visibility = "";
        if (avatarAddress) client.runCommand("avatar-url", avatarAddress);
        resolve();
      },
      onEvent(name, { role }) {
        if (name === "password-required") sendPassword();
        if (name === "participant-role-changed" && role === "moderator") sendPassword();
        // Close without a confirmation, because the user has already left the meeting.
        if (name === "video-ready-to-close") shellAPI.currentWindow.destroy().catch(console.error);
      },
      async onRequest(name, { options }) {
        if (name !== "_request-desktop-sources") throw new Error(`Unknown request "${name}".`);
        return { sources: await getSources(options) };
      },
    });
    // Available in the developer console.
    Object.assign(globalThis, { $jitsi: client });
  });
}
