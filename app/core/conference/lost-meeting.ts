/** Finds a new meeting if the connection was lost before the server's answer arrived. */
import { asStop } from "@/core/events";
import { getCurrentUser, isUserOnline, onUserLogin, onUserStatusChange } from "@/core/profile";
import { type Conference, ConferenceType } from "./conference";
import { getOwnConferences } from "./conference-requests";

/** In seconds. The server's clock is only known approximately. */
const CLOCK_ERROR = 5;

export const getServerTime = (): number => (getCurrentUser()?.serverNowTime ?? Date.now()) / 1000;

/** Resolves with false if the user logs out instead. */
const waitUntilOnline = (): Promise<boolean> =>
  new Promise((resolve) => {
    if (isUserOnline()) return resolve(true);
    const end = (isOnline: boolean): void => {
      stop();
      resolve(isOnline);
    };
    const stop = asStop(
      onUserLogin((_, error) => void (error || end(true))),
      onUserStatusChange((_, __, user) => void (user.isUnverified && end(false))),
    );
  });

/** @param since the server's time in seconds before the meeting was requested */
export async function findLostMeeting(
  type: ConferenceType | undefined,
  since: number,
): Promise<Conference | undefined> {
  const list = type === ConferenceType.scheduled ? "scheduled" : "immediate";
  while (await waitUntilOnline()) {
    try {
      const own = await getOwnConferences(list);
      return own.find(
        ({ openedDate, status }) => openedDate >= since - CLOCK_ERROR && status !== "closed",
      );
    } catch (error) {
      if (isUserOnline()) throw error;
    }
  }
  return undefined;
}
