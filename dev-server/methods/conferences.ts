import { randomInt } from "node:crypto";
import type { Context } from "@dev-server/context";
import {
  announce,
  callPeople,
  closeConference,
  keepConference as keep,
  leaveConference,
  pushConference,
  conferenceRecord as record,
  tellChat,
} from "@dev-server/meeting/changes";
import type { Conference } from "@dev-server/store/changes";
import { z } from "zod";
import { chatToWriteTo } from "./chat-changes";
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
      if (cgid !== "") allowedChat(asking, chatToWriteTo(asking, cgid).gid, [member]);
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
      if (isNow) callPeople(context, conference, invitee);
      if (isNow && cgid !== "") {
        if (!isPrivate) announce(context, conference);
        tellChat(context, conference);
      }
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
    // People type it.
    params: z.tuple([z.string()]),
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
      const { id: self } = asking.person;
      const open = [...asking.context.store.allConferences()].findLast(
        ({ cgid: of, invitee, isPrivate, openedBy, status }) =>
          of === chat.gid &&
          status === "open" &&
          (!isPrivate || openedBy === self || invitee.includes(self)),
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
      callPeople(asking.context, next, people);
      return undefined;
    },
  }),

  conferencereject: onConference((asking, conference) => {
    const invitee = without(conference.invitee, asking.person.id);
    keep(asking.context, { ...conference, invitee });
    return undefined;
  }),

  conferenceleave: onConference(({ context, person }, conference) => {
    leaveConference(context, conference, person.id);
    return undefined;
  }),

  conferenceclose: onConference((asking, conference) => {
    if (!conference.moderators.includes(asking.person.id)) {
      throw new Refusal("Only a moderator can end the meeting.");
    }
    closeConference(asking.context, conference);
    return undefined;
  }),

  conferencehide: onConference((asking, conference) => {
    const hiddenFrom = add(conference.hiddenFrom, asking.person.id);
    keep(asking.context, { ...conference, hiddenFrom });
    return { data: record(conference) };
  }),

  conferencecancelscheduled: onConference((asking, conference) => {
    closeConference(asking.context, own(asking, conference.number));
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
      pushConference(asking.context, "conferencegrantmoderator", next, next.participants);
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
