/** Address of the conference page, which contains its settings. */
import config from "@/config";
import type { User } from "@/core/profile/user";
import type { Conference } from "./conference";

export type Participant = Pick<User, "id" | "displayName" | "avatar" | "conference">;
export type Meeting = Pick<Conference, "number" | "topic">;

/** Language names of the conference server, where they differ from ours. */
const LANGUAGES: Readonly<Record<string, string>> = { "zh-cn": "zhCN", "zh-tw": "zhTW" };

const LOOPBACK = /^(localhost|127\.\d+\.\d+\.\d+|\[::1\])(:\d+)?$/;

function getServerAddress({ conference }: Pick<Participant, "conference">): string {
  const domain = String(conference?.domain ?? "");
  // A server on this machine doesn't need a certificate.
  return `${LOOPBACK.test(domain) ? "http" : "https"}://${domain}/`;
}

export function createFrameAddress(
  user: Participant,
  { number, topic = "" }: Meeting,
  langName = "zh-cn",
): string {
  const settings = {
    jitsi_meet_external_api_id: 0,
    "config.subject": topic,
    "config.hideConferenceSubject": topic !== "",
    "config.disableProfile": true,
    "userInfo.displayName": user.displayName,
    "userInfo.email": `${user.id}@${config.system["conference.mailDomain"]}`,
  };
  const about = Object.entries(settings).map(
    ([name, value]) => `${name}=${encodeURIComponent(JSON.stringify(value))}`,
  );
  const lang = LANGUAGES[langName] ?? langName;
  const room = `${encodeURIComponent(number)}?lang=${encodeURIComponent(lang)}`;
  return `${getServerAddress(user)}${room}#${about.join("&")}`;
}

/** Returns the address under which the conference server provides the user's avatar. */
export function getAvatarAddress(user: Participant): string | undefined {
  const { avatar } = user;
  if (!avatar) return undefined;
  if (!URL.canParse(avatar)) {
    console.warn("The meeting can't show this profile picture.", avatar);
    return undefined;
  }
  const address = new URL(getServerAddress(user));
  const { pathname } = new URL(avatar);
  address.pathname = pathname.replace("/data/upload/", "/krm_data_proxy/upload/");
  return address.href;
}
