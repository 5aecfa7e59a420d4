/** Finds a new meeting if the connection was lost before the server's answer arrived. */
import { asStop } from "@/core/events";
import { getCurrentUser, isUserOnline, onUserLogin, onUserStatusChange } from "@/core/profile";
import { type Conference, ConferenceType } from "./conference";
import { getOwnConferences } from "./conference-requests";

/** In seconds. The server's clock is only known approximately. */
const CLOCK_ERROR = 5;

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

interface LostMeeting {
  readonly type: ConferenceType | undefined;
  /** The user who has requested the meeting, and the server's time before that in milliseconds. */
  readonly identify: string | undefined;
  readonly since: number;
}

/** Waits for the next login if necessary. */
export async function findLostMeeting({
  type,
  identify,
  since,
}: LostMeeting): Promise<Conference | undefined> {
  const list = type === ConferenceType.scheduled ? "scheduled" : "immediate";
  const isLost = ({ openedDate, status }: Conference): boolean =>
    openedDate >= since / 1000 - CLOCK_ERROR && status !== "closed";
  while ((await waitUntilOnline()) && getCurrentUser()?.identify === identify) {
    try {
      return (await getOwnConferences(list)).find(isLost);
    } catch (error) {
      if (isUserOnline()) throw error;
    }
  }
  return undefined;
}
