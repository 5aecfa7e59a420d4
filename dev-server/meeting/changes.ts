/** Changes meetings, and pushes the changes to clients. */
import { randomUUID } from "node:crypto";
import type { Context } from "@dev-server/context";
import { notify } from "@dev-server/methods/notify";
import { isAnswering } from "@dev-server/people/replies";
import type { Conference } from "@dev-server/store/changes";

/**
 * The store must change first, because rooms.update() reads the participants back from it by the
 * number.
 */
export function keepConference({ rooms, store }: Context, conference: Conference): void {
  store.change({ kind: "conference", conference });
  rooms.update(conference.number);
}

export function closeConference(context: Context, conference: Conference): void {
  const { invitee, participants, openedBy } = conference;
  const next: Conference = { ...conference, status: "closed", participants: [] };
  keepConference(context, next);
  // The receivers come from the old `participants`, since `next` has none any more. Whoever is
  // both invited and taking part is listed twice here, but pushConference() sends to them once.
  pushConference(context, "conferenceclose", next, [...invitee, ...participants, openedBy]);
  tellChat(context, next);
}

/** Ends the meeting after its last participant, unless it is planned for longer. */
export function leaveConference(context: Context, conference: Conference, person: number): void {
  const { clock, store } = context;
  const rest = conference.participants.filter((one) => one !== person);
  // Simulated people don't keep a meeting going. If 4 leaves and only the simulated 7 remains,
  // `rest` is [7] and the meeting counts as empty. The same holds for an empty `rest`, because
  // every() is true for an empty list.
  const isEmpty = rest.every((id) => isAnswering(store.person(id)?.account ?? ""));
  // A scheduled meeting with an end at 5,000 that empties at 4,000 is kept with no participants,
  // so people can still come back.
  const isOver = conference.type === "default" || conference.endTime <= clock.seconds();
  const next = { ...conference, participants: isEmpty ? [] : rest };
  if (isEmpty && isOver) closeConference(context, next);
  else keepConference(context, next);
}

/** Makes clients ring. If the meeting has no chat, the invitation card is sent as a notification. */
export function callPeople(
  context: Context,
  conference: Conference,
  people: readonly number[],
): void {
  pushConference(context, "conferenceinvite", conference, people);
  if (conference.cgid === "") for (const person of people) sendCard(context, conference, person);
}

/**
 * Sends to one person, and works without a chat. The calendar uses it for reminders too.
 */
export function sendCard(context: Context, conference: Conference, person: number): void {
  const content = describeCard(conference);
  notify(context, person, { title: conference.topic, content, contentType: "object" });
}

/** Sends an invitation card to the chat. */
export function announce(context: Context, conference: Conference): void {
  const { clock, connections, store } = context;
  const { cgid, openedBy } = conference;
  // The index continues the count of the chat: after 12 messages, the new one gets 13. It has to
  // be read before the change below adds the message.
  const message = {
    id: store.newMessageId(),
    index: store.messageCount(cgid) + 1,
    gid: randomUUID(),
    cgid,
    user: openedBy,
    date: clock.seconds(),
    type: "normal",
    contentType: "object",
    content: describeCard(conference),
    data: "",
    deleted: false,
  };
  // Stored before the push, so that a client that reacts by asking for the chat finds the message
  // there.
  store.change({ kind: "message", message });
  const chat = store.chat(cgid);
  if (chat) connections.pushToChat(chat, { method: "messagesend", data: [message] });
}

/** Notifies the members of the chat, or only the invited ones if the meeting is private. */
export function tellChat({ connections, store }: Context, conference: Conference): void {
  const { cgid, invitee, isPrivate, number, openedBy, status } = conference;
  const chat = store.chat(cgid);
  const push = { method: "chatconferencestatuschange", data: { cgid, number, status } };
  // A meeting that is not private and has no known chat causes no push here.
  if (isPrivate)
    for (const person of [openedBy, ...invitee]) connections.pushToPerson(person, push);
  else if (chat) connections.pushToChat(chat, push);
}

export function pushConference(
  { connections }: Context,
  method: string,
  conference: Conference,
  to: readonly number[],
): void {
  const message = { method, data: conferenceRecord(conference) };
  // The set removes repeated people: [3, 5, 3] leads to two pushes, one to 3 and one to 5.
  for (const person of new Set(to)) connections.pushToPerson(person, message);
}

/**
 * The card is a text with JSON inside. It carries the number and the topic but no status, so it
 * doesn't become outdated when the meeting starts or ends.
 */
const describeCard = ({ number, topic }: Conference): string =>
  JSON.stringify({ type: "conferenceInvite", conferenceNumber: number, topic });

/** Clients drop a record with other types: lists are texts with commas, flags are "1" or "0". */
export function conferenceRecord({ hiddenFrom, ...conference }: Conference) {
  // `hiddenFrom` is taken out in the parameter list, so it doesn't reach clients with this record.
  // The converted fields must follow the spread to replace the originals: participants [4, 7]
  // become "4,7", an empty list becomes "", and false becomes "0".
  const flag = (value: boolean) => (value ? "1" : "0");
  return {
    ...conference,
    invitee: conference.invitee.join(","),
    moderators: conference.moderators.join(","),
    participants: conference.participants.join(","),
    subscribers: conference.subscribers.join(","),
    openedBy: String(conference.openedBy),
    reminderTime: String(conference.reminderTime),
    isPrivate: flag(conference.isPrivate),
    isInner: flag(conference.isInner),
  };
}
