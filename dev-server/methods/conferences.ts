import { randomInt, randomUUID } from "node:crypto";
import type { Context } from "@dev-server/context";
import type { Conference } from "@dev-server/store/changes";
import { z } from "zod";
import { type Asking, allowedChat, id, ids, type Method, member, method, Refusal } from "./method";
import { page } from "./pages";

const number = z.string().regex(/^\d+$/);
/** A time like "2026-05-20 09:30:00" in the company's time zone, or empty. */
const when = z.string().regex(/^(\d{4}-\d\d-\d\d \d\d:\d\d:\d\d)?$/);
const kind = z.enum(["default", "periodic", "scheduled"]);
const about = [kind, z.string(), z.string(), when, when, z.int().min(0), z.string()] as const;

export const conferenceMethods: Record<string, Method> = {
  conferencecreatedetached: method({
    since: "7.2",
    params: z.tuple([z.string(), ids, ...about, z.boolean(), z.boolean()]),
    run(asking, [cgid, invitee, type, topic, password, start, end, ...more]) {
      const { context, person } = asking;
      const [reminderTime, note, isPrivate, isInner] = more;
      if (cgid !== "") allowedChat(asking, cgid, [member]);
      const isNow = type === "default";
      const conference: Conference = {
        number: newNumber(context),
        status: isNow ? "open" : "notStarted",
        cgid,
        topic,
        password,
        invitee,
        moderators: [person.id],
        participants: isNow ? [person.id] : [],
        subscribers: isNow ? [person.id] : [],
        startTime: seconds(context, start),
        endTime: seconds(context, end),
        note,
        openedDate: context.clock.seconds(),
        openedBy: person.id,
        type,
        isPrivate,
        isInner,
        reminderTime,
        hiddenFrom: [],
      };
      keep(context, conference);
      if (isNow) invite(context, conference, invitee);
      if (isNow && cgid !== "") announce(context, conference);
      return { data: record(conference) };
    },
  }),

  conferenceedit: method({
    since: "7.2",
    params: z.tuple([number, z.string(), ids, ...about, z.boolean()]),
    run(asking, [wanted, cgid, invitee, type, topic, password, start, end, ...more]) {
      const { context } = asking;
      const [reminderTime, note, isInner] = more;
      const conference = own(asking, wanted);
      const [startTime, endTime] = [seconds(context, start), seconds(context, end)];
      const times = { startTime, endTime, reminderTime };
      const next = { ...conference, cgid, invitee, type, topic, password, note, isInner, ...times };
      keep(context, next);
      return { data: record(next) };
    },
  }),

  conferencejoin: onConference((asking, conference) => {
    const { id: self } = asking.person;
    if (conference.status === "closed") throw new Refusal("This meeting is over.");
    const joined = {
      ...conference,
      status: "open",
      participants: add(conference.participants, self),
    };
    const next = { ...joined, subscribers: add(conference.subscribers, self) } as Conference;
    keep(asking.context, next);
    return { data: record(next) };
  }),

  conferencegetbynumber: method({
    since: "7.2",
    params: z.tuple([number]),
    run({ context }, [wanted]) {
      const conference = context.store.conference(wanted);
      return { data: conference ? record(conference) : null };
    },
  }),

  conferencegetlastopenbychat: method({
    since: "7.2",
    params: z.tuple([z.string()]),
    run(asking, [cgid]) {
      const chat = allowedChat(asking, cgid, [member]);
      const open = [...asking.context.store.allConferences()].findLast(
        (conference) => conference.cgid === chat.gid && conference.status === "open",
      );
      return { data: open ? record(open) : null };
    },
  }),

  conferencegetbycondition: method({
    since: "7.2",
    params: z.tuple([
      z.enum(["immediate", "scheduled"]),
      z.strictObject({ isCreateByMe: z.boolean() }),
      page,
    ]),
    run({ context, person }, [condition, { isCreateByMe }, { pageID, recPerPage }]) {
      const found = [...context.store.allConferences()].filter((conference) => {
        const isMine = conference.openedBy === person.id;
        const isForMe =
          isMine || [...conference.invitee, ...conference.subscribers].includes(person.id);
        const fits = (conference.type === "default") === (condition === "immediate");
        return (
          fits && (isCreateByMe ? isMine : isForMe) && !conference.hiddenFrom.includes(person.id)
        );
      });
      const rows = found.reverse().slice((pageID - 1) * recPerPage, pageID * recPerPage);
      const pager = { pageID, recPerPage, recTotal: found.length };
      return { data: { conferences: rows.map(record), pager } };
    },
  }),

  conferenceinvite: method({
    since: "7.2",
    params: z.tuple([number, ids]),
    run(asking, [wanted, people]) {
      const conference = known(asking.context, wanted);
      if (!conference.participants.includes(asking.person.id)) {
        throw new Refusal("Only who takes part can invite others.");
      }
      const next = { ...conference, invitee: [...new Set([...conference.invitee, ...people])] };
      keep(asking.context, next);
      invite(asking.context, next, people);
      return undefined;
    },
  }),

  conferencereject: onConference((asking, conference) => {
    const invitee = without(conference.invitee, asking.person.id);
    keep(asking.context, { ...conference, invitee });
    return undefined;
  }),

  /** A meeting that wasn't scheduled ends when the last participant leaves. */
  conferenceleave: onConference((asking, conference) => {
    const participants = without(conference.participants, asking.person.id);
    const next = { ...conference, participants };
    if (participants.length === 0 && conference.type === "default") close(asking.context, next);
    else keep(asking.context, next);
    return undefined;
  }),

  conferenceclose: onConference((asking, conference) => {
    if (!conference.moderators.includes(asking.person.id)) {
      throw new Refusal("Only a moderator can end the meeting.");
    }
    close(asking.context, conference);
    return undefined;
  }),

  conferencehide: onConference((asking, conference) => {
    const hiddenFrom = add(conference.hiddenFrom, asking.person.id);
    keep(asking.context, { ...conference, hiddenFrom });
    return { data: record(conference) };
  }),

  conferencecancelscheduled: onConference((asking, conference) => {
    close(asking.context, own(asking, conference.number));
    return undefined;
  }),

  conferencegrantmoderator: method({
    since: "7.2",
    params: z.tuple([number, id]),
    run(asking, [wanted, person]) {
      const conference = known(asking.context, wanted);
      if (!conference.moderators.includes(asking.person.id)) {
        throw new Refusal("Only a moderator can name another one.");
      }
      const next = { ...conference, moderators: add(conference.moderators, person) };
      keep(asking.context, next);
      push(asking.context, "conferencegrantmoderator", next, next.participants);
      return undefined;
    },
  }),
};

function onConference(
  run: (asking: Asking, conference: Conference) => ReturnType<Method["run"]>,
): Method {
  return method({
    since: "7.2",
    params: z.tuple([number]),
    run: (asking, [wanted]) => run(asking, known(asking.context, wanted)),
  });
}

function known({ store }: Context, wanted: string): Conference {
  const conference = store.conference(wanted);
  if (!conference) throw new Refusal("There is no such meeting.");
  return conference;
}

function own({ context, person }: Asking, wanted: string): Conference {
  const conference = known(context, wanted);
  if (conference.openedBy !== person.id) throw new Refusal("This is not your meeting.");
  return conference;
}

function keep({ store }: Context, conference: Conference): void {
  store.change({ kind: "conference", conference });
}

function close(context: Context, conference: Conference): void {
  const { invitee, participants, cgid } = conference;
  const next: Conference = { ...conference, status: "closed", participants: [] };
  keep(context, next);
  push(context, "conferenceclose", next, [...invitee, ...participants, conference.openedBy]);
  tellChat(context, cgid, next);
}

function invite(context: Context, conference: Conference, people: readonly number[]): void {
  push(context, "conferenceinvite", conference, people);
}

/** Sends an invitation card to the chat. */
function announce(context: Context, conference: Conference): void {
  const { clock, connections, store } = context;
  const { cgid, topic, openedBy, number: conferenceNumber } = conference;
  const title = store.person(openedBy)?.realname ?? "";
  const message = {
    id: store.newMessageId(),
    index: store.messageCount(cgid) + 1,
    gid: randomUUID(),
    cgid,
    user: openedBy,
    date: clock.seconds(),
    type: "normal",
    contentType: "object",
    content: JSON.stringify({ type: "conferenceInvite", conferenceNumber, topic, title }),
    data: "",
    deleted: false,
  };
  store.change({ kind: "message", message });
  const chat = store.chat(cgid);
  if (chat) connections.pushToChat(chat, { method: "messagesend", data: [message] });
  tellChat(context, cgid, conference);
}

function tellChat({ connections, store }: Context, cgid: string, conference: Conference): void {
  const chat = store.chat(cgid);
  const data = { cgid, number: conference.number, status: conference.status };
  if (chat) connections.pushToChat(chat, { method: "chatconferencestatuschange", data });
}

function push(context: Context, name: string, conference: Conference, to: readonly number[]): void {
  const message = { method: name, data: record(conference) };
  for (const person of new Set(to)) context.connections.pushToPerson(person, message);
}

/** Clients drop a record with other types: lists are texts with commas, flags are "1" or "0". */
function record({ hiddenFrom, ...conference }: Conference) {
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

function newNumber({ store }: Context): string {
  for (;;) {
    const chosen = String(randomInt(100_000_000, 1_000_000_000));
    if (!store.conference(chosen)) return chosen;
  }
}

function seconds({ store }: Context, text: string): number {
  if (text === "") return 0;
  return Date.parse(`${text.replace(" ", "T")}Z`) / 1000 - store.company.plan.zone * 60;
}

const add = (list: readonly number[], one: number) => [...new Set([...list, one])];
const without = (list: readonly number[], one: number) => list.filter((other) => other !== one);
