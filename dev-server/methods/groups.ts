import type { Chat } from "@dev-server/company/types";
import { z } from "zod";
import { changeChat, pushRecord, tellChat, tellFields } from "./chat-changes";
import {
  type Asking,
  admin,
  adminSetter,
  allowedChat,
  both,
  chatMethod,
  checkSelf,
  gid,
  gidFirst,
  gidSecond,
  group,
  id,
  ids,
  inviter,
  joiner,
  type Method,
  member,
  owner,
  Refusal,
  superAdmin,
  whileOpen,
} from "./method";
import { chatAvatar } from "./records";

/** Who may speak: "" or "$ALL" for everybody, "$ADMINS", or a list of ids. */
const committers = z.string().regex(/^(|\$ALL|\$ADMINS|\d+(,\d+)*)$/);

const avatar = z.discriminatedUnion("type", [
  z.strictObject({ type: z.literal("image"), data: z.strictObject({ imgId: id }) }),
  z.strictObject({
    type: z.literal("text"),
    data: z.strictObject({ bgColor: z.string(), customText: z.string() }),
  }),
]);

const asGroup = both(group, superAdmin);

export const groupMethods: Record<string, Method> = {
  chatinvite: chatMethod({
    params: z.tuple([gid, ids.min(1)]),
    chat: gidFirst,
    may: [inviter, whileOpen(asGroup)],
    run(asking, chat, [, invited]) {
      const { context } = asking;
      if (!invited.every((one) => context.store.person(one)?.deleted === false)) {
        throw new Refusal("Somebody of these is not known here.");
      }
      return tellChat(asking, withMembers(asking, chat, [...chat.members, ...invited]));
    },
  }),

  chatkick: chatMethod({
    params: z.tuple([gid, ids.min(1)]),
    chat: gidFirst,
    may: [both(group, owner), asGroup],
    run(asking, chat, [, removed]) {
      if (removed.includes(asking.person.id)) throw new Refusal("You can't remove yourself.");
      const left = chat.members.filter((one) => !removed.includes(one));
      return tellChat(asking, withMembers(asking, chat, left), removed);
    },
  }),

  chatjoin: chatMethod({
    params: z.tuple([gid]),
    chat: gidFirst,
    may: [joiner],
    run: (asking, chat) =>
      tellChat(asking, withMembers(asking, chat, [...chat.members, asking.person.id])),
  }),

  chatleave: chatMethod({
    params: z.tuple([gid]),
    chat: gidFirst,
    may: [both(group, member)],
    run(asking, chat) {
      const { id: self } = asking.person;
      const left = chat.members.filter((one) => one !== self);
      return tellChat(asking, withMembers(asking, chat, left), [self]);
    },
  }),

  chataddadmins: admins((all, chosen) => [...new Set([...all, ...chosen])]),
  chatremoveadmins: admins((all, chosen) => all.filter((one) => !chosen.includes(one))),

  chatchangeownership: chatMethod({
    params: z.tuple([gid, id]),
    chat: gidFirst,
    may: [both(group, owner), asGroup],
    run(asking, chat, [, next]) {
      const person = chat.members.includes(next) ? asking.context.store.person(next) : undefined;
      if (!person) throw new Refusal("Only a member can become the owner.");
      return tellChat(asking, changeChat(asking.context, chat, { ownedBy: person.account }));
    },
  }),

  chatrename: chatMethod({
    params: z.tuple([gid, z.string().min(1).max(200)]),
    chat: gidFirst,
    may: [whileOpen(admin), whileOpen(asGroup)],
    run: (asking, chat, [, name]) => changeFields(asking, chat, { name }),
  }),

  chatsetconfig: chatMethod({
    params: z.tuple([
      gid,
      z.strictObject({ public: z.boolean(), adminInvite: z.boolean(), committers }),
    ]),
    chat: gidFirst,
    may: [whileOpen(admin), whileOpen(asGroup)],
    run: (asking, chat, [, config]) => changeFields(asking, chat, config),
  }),

  chatsetvisibility: chatMethod({
    params: z.tuple([gid, z.boolean()]),
    chat: gidFirst,
    may: [whileOpen(both(group, admin)), whileOpen(asGroup)],
    run: (asking, chat, [, isPublic]) => changeFields(asking, chat, { public: isPublic }),
  }),

  chatsetcommitters: chatMethod({
    params: z.tuple([gid, committers]),
    chat: gidFirst,
    may: [whileOpen(admin), whileOpen(asGroup)],
    run: (asking, chat, [, chosen]) => changeFields(asking, chat, { committers: chosen }),
  }),

  chatdismiss: chatMethod({
    params: z.tuple([gid]),
    chat: gidFirst,
    may: [whileOpen(both(group, owner))],
    run: (asking, chat) =>
      changeFields(asking, chat, { dismissDate: asking.context.clock.seconds() }),
  }),

  chatarchive: chatMethod({
    since: "6.6",
    params: z.tuple([z.boolean(), gid]),
    chat: gidSecond,
    may: [whileOpen(both(group, owner)), whileOpen(asGroup)],
    run: (asking, chat, [archive]) =>
      changeFields(asking, chat, { archiveDate: archive ? asking.context.clock.seconds() : 0 }),
  }),

  /** The reply is empty. All members, the sender included, get the changed groups as pushes. */
  chatmerge: chatMethod({
    params: z.tuple([gid, gid]),
    chat: gidFirst,
    may: [whileOpen(both(group, owner)), whileOpen(asGroup)],
    run(asking, source, [, targetGid]) {
      const { context } = asking;
      const mayTake = [whileOpen(both(group, owner)), whileOpen(asGroup)];
      const target = allowedChat(asking, targetGid, mayTake);
      if (source.gid === target.gid || source.mergedDate > 0) {
        throw new Refusal("These groups can't be merged.");
      }
      const gone = changeChat(context, source, { mergedDate: context.clock.seconds() });
      const grown = changeChat(context, target, {
        members: [...new Set([...target.members, ...source.members])],
        mergedChats: [...target.mergedChats, source.gid],
      });
      pushRecord(context, "chatcreate", gone);
      pushRecord(context, "chatinvite", grown);
      return { data: null };
    },
  }),

  chatsetavatar: chatMethod({
    since: "6.5",
    params: z.tuple([gid, avatar]),
    chat: gidFirst,
    may: [whileOpen(admin), whileOpen(asGroup)],
    run(asking, chat, [, chosen]) {
      const { context } = asking;
      const avatar =
        chosen.type === "text"
          ? chosen
          : { type: "image", data: { path: `backend/image/${chosen.data.imgId}.png` } };
      const changed = changeChat(context, chat, { avatar });
      return tellFields(asking, chat, { avatar: chatAvatar(context, changed) });
    },
  }),
};

function admins(
  change: (all: readonly number[], chosen: readonly number[]) => readonly number[],
): Method {
  return chatMethod({
    params: z.tuple([gid, ids.min(1), id]),
    chat: gidFirst,
    may: [adminSetter, asGroup],
    run(asking, chat, [, chosen, self]) {
      checkSelf(asking, self);
      return changeFields(asking, chat, { admins: change(chat.admins, chosen) });
    },
  });
}

function withMembers({ context }: Asking, chat: Chat, members: readonly number[]): Chat {
  const now = [...new Set(members)];
  const admins = chat.admins.filter((one) => now.includes(one));
  return changeChat(context, chat, { members: now, admins });
}

function changeFields(asking: Asking, chat: Chat, fields: Partial<Chat>) {
  changeChat(asking.context, chat, fields);
  return tellFields(asking, chat, fields);
}
