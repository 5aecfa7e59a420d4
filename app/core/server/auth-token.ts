/** Login tokens: new ones for other devices, and the exchange of one's own before it expires. */
import config from "@/config";
import { getCurrentUser } from "@/core/profile";
import { briefForLog } from "@/utils/log-brief";
import { socket } from "./app-socket";
import { getDeviceID } from "./device-id";

const RENEWAL_CHECK = 12 * 60 * 60 * 1000;

/** A token that logs this account in elsewhere; empty when there is none to be had. */
export async function getAuthToken(a = "", b = ""): Promise<unknown> {
  try {
    const reply = await socket.sendAndListen({ method: "usergetauthtoken", params: [a, b] }, true);
    return reply.data;
  } catch (error) {
    console.warn("The server gave no login token.", briefForLog(error));
    return "";
  }
}

/** Exchanges this client's token. Nothing when that fails: the old one holds on. */
export async function renewAuthToken(
  device: string = config.system.device,
  deviceID: string = getDeviceID(),
): Promise<unknown> {
  try {
    const params = [device, deviceID];
    const reply = await socket.sendAndListen({ method: "userrenewauthtoken", params }, true);
    return reply.data;
  } catch (error) {
    console.warn("The login token could not be renewed.", briefForLog(error));
    return undefined;
  }
}

let timer: ReturnType<typeof setTimeout> | undefined;

export const stopAuthTokenRenew = (): void => clearTimeout(timer);

/** Renews the user's token when its time has come, and looks again twice a day. */
export async function scheduleAuthTokenRenew(user = getCurrentUser()): Promise<void> {
  stopAuthTokenRenew();
  if (!user?.hasAuthToken) return;
  if (user.isAuthTokenNeedRenew) {
    const token = await renewAuthToken();
    // Somebody else's by now, or nobody's.
    if (getCurrentUser() !== user || user.isUnverified) return;
    if (typeof token === "string") user.setAuthToken(token, true);
    user.tokenNeedRenew = false;
    user.save();
  }
  stopAuthTokenRenew();
  timer = setTimeout(() => scheduleAuthTokenRenew(), RENEWAL_CHECK);
}
