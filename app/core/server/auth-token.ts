/**
 * Login tokens: creates them for other devices and renews the one of this client before it expires.
 */
import config from "@/config";
import { getCurrentUser } from "@/core/profile";
import { briefForLog } from "@/utils/log-brief";
import { socket } from "./app-socket";
import { getDeviceID } from "./device-id";

const RENEWAL_CHECK = 12 * 60 * 60 * 1000;

/**
 * Returns a token that logs in this account on another device, or an empty text if the request
 * fails.
 */
export async function getAuthToken(a = "", b = ""): Promise<unknown> {
  try {
    const reply = await socket.sendAndListen({ method: "userGetAuthToken", params: [a, b] }, true);
    return reply.data;
  } catch (error) {
    console.warn("The server has not returned a login token.", briefForLog(error));
    return "";
  }
}

/**
 * Renews this client's token. Returns undefined if the request fails; the old token remains valid.
 */
export async function renewAuthToken(
  device: string = config.system.device,
  deviceID: string = getDeviceID(),
): Promise<unknown> {
  try {
    const reply = await socket.sendAndListen(
      { method: "userRenewAuthToken", params: [device, deviceID] },
      true,
    );
    return reply.data;
  } catch (error) {
    console.warn("The login token could not be renewed.", briefForLog(error));
    return undefined;
  }
}

let timer: ReturnType<typeof setTimeout> | undefined;

export const stopAuthTokenRenew = (): void => clearTimeout(timer);

/** Renews the user's token if necessary and checks again every 12 hours. */
export async function scheduleAuthTokenRenew(user = getCurrentUser()): Promise<void> {
  stopAuthTokenRenew();
  if (!user?.hasAuthToken) return;
  if (user.isAuthTokenNeedRenew) {
    const token = await renewAuthToken();
    // The user has logged out, or another account has logged in.
    if (getCurrentUser() !== user || user.isUnverified) return;
    if (typeof token === "string") user.setAuthToken(token, true);
    user.tokenNeedRenew = false;
    user.save();
  }
  stopAuthTokenRenew();
  timer = setTimeout(() => scheduleAuthTokenRenew(), RENEWAL_CHECK);
}
