/** Starts planned meetings, and removes participants who have lost their connection. */
import type { Context } from "@dev-server/context";
import type { Conference } from "@dev-server/store/changes";
import { callPeople, closeConference, keepConference, leaveConference, sendCard } from "./changes";

const TICK = 1000;
/** In seconds without a connection. */
const GONE_AFTER = 30;
/** In seconds after the start. Later, for example after a restart of the server, nobody is called. */
const RINGS_WITHIN = 60;

/**
 * Looks at the conferences once a second until the returned function is called. Those that are
 * neither waiting nor open are passed over.
 */
export function startCalendar(context: Context): () => void {
  const reminded = new Set<string>();
  const timer = setInterval(() => {
    // Copied first, since the calls below change conferences in the store during the loop.
    for (const conference of [...context.store.allConferences()]) {
      if (conference.status === "notStarted") awaitStart(context, conference, reminded);
      else if (conference.status === "open") watch(context, conference);
    }
  }, TICK);
  return () => clearInterval(timer);
}

function awaitStart(context: Context, conference: Conference, reminded: Set<string>): void {
  const now = context.clock.seconds();
  const { endTime, invitee, number, openedBy, participants, reminderTime, startTime } = conference;
  // With the start time in the key, a conference that gets another start time is reminded of
  // again.
  const key = `${number} ${startTime}`;
  // `reminderTime` is in minutes, the other times are in seconds. A start at 10,000 with a
  // reminder of 5 sends the cards from 9,700 on.
  const remindsFrom = startTime - reminderTime * 60;
  if (now >= endTime) closeConference(context, conference);
  else if (now >= startTime) {
    // The calls below need this copy, since `conference` still has the old status.
    const open: Conference = { ...conference, status: "open" };
    keepConference(context, open);
    const missing = invitee.filter((person) => !participants.includes(person));
    if (now - startTime < RINGS_WITHIN) callPeople(context, open, missing);
  } else if (reminderTime > 0 && now >= remindsFrom && !reminded.has(key)) {
    reminded.add(key);
    const people = new Set([openedBy, ...invitee]);
    for (const person of people) sendCard(context, conference, person);
  }
}

function watch(context: Context, conference: Conference): void {
  const { clock, connections, store } = context;
  const { endTime, participants, type } = conference;
  // Takes one person per tick; the next one follows a second later, from the updated list.
  // Somebody unknown to the store counts as last seen at 0, so as long gone.
  const gone = participants.find((id) => {
    const silence = clock.seconds() - (store.person(id)?.lastSeen ?? 0);
    return !connections.isOnline(id) && silence >= GONE_AFTER;
  });
  if (gone !== undefined) leaveConference(context, conference, gone);
  else if (type === "scheduled" && participants.length === 0 && clock.seconds() >= endTime) {
    closeConference(context, conference);
  }
}
