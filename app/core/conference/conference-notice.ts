/** Plays the ringtone while there are unanswered calls. */
import { asStop, type Stop } from "@/core/events";
import { getCurrentUser, isUserOnline, onUserLogin, onUserStatusChange } from "@/core/profile";
import platform from "@/platform";
import { conferenceGetByNumber } from "./conference-requests";
import { conferenceStore, onConferenceUpdate } from "./conference-store";

const TICK = 1000;

let timer: ReturnType<typeof setInterval> | undefined;
/**
 * Isn't reset by stopPlayRing, so the pattern goes on where it stopped. Ticks 0 to 5 give silence,
 * ring, ring, silence, ring, ring; with fast, the even ticks are silent.
 */
let ticks = 0;

/** @param fast rings every second tick instead of two out of three */
export function startPlayRing(fast = false): void {
  // A running timer is kept, so repeated updates don't start a second one, and a different fast
  // value takes effect only after stopPlayRing.
  timer ??= setInterval(() => {
    if (ticks % (fast ? 2 : 3) !== 0) platform.call("sound.play", "ring");
    ticks += 1;
  }, TICK);
}

export function stopPlayRing(): void {
  clearInterval(timer);
  timer = undefined;
}

function updateRing(): void {
  if (conferenceStore.hasInvitedConference && isUserOnline()) startPlayRing();
  else stopPlayRing();
}

async function isStillCalling(number: string): Promise<boolean> {
  const conference = await conferenceGetByNumber(number);
  const user = getCurrentUser();
  if (!user || conference?.status !== "open" || !conference.invitee.includes(user.id)) return false;
  // Both conditions are needed: the user may be in another meeting, or may still be listed as a
  // participant after a lost connection.
  const isAnswered = user.isInMeeting && conference.participants.includes(user.id);
  return !isAnswered;
}

/**
 * Removes calls that ended while the connection was lost, or that the user has answered on another
 * device.
 */
async function reviewCalls(): Promise<void> {
  const numbers = [...conferenceStore.invitedConferenceMap.keys()];
  const reviews = numbers.map(async (number) => {
    if (!(await isStillCalling(number))) conferenceStore.removeInvitedConference(number);
  });
  for (const review of await Promise.allSettled(reviews)) {
    if (review.status === "rejected")
      console.warn("The meeting of a call can't be loaded.", review.reason);
  }
  // Needed when no call was removed: the store then announces nothing, and ringing that stopped
  // offline would not resume.
  updateRing();
}

export const startConferenceNotice = (): Stop =>
  asStop(
    onConferenceUpdate(updateRing),
    onUserLogin((_, error) => void (error || reviewCalls())),
    onUserStatusChange((_, __, user) => {
      // A logout drops the calls, while going offline only silences them until reviewCalls checks
      // them at the next login.
      if (user.isUnverified) conferenceStore.clear();
      else if (user.isOffline) stopPlayRing();
      else if (user.isInMeeting) void reviewCalls();
    }),
    stopPlayRing,
  );
