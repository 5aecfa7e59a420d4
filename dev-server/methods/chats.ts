import type { Chat, Marks } from "@dev-server/company/types";
import { z } from "zod";
import { changeChat, newChat, pairOf, tellChat } from "./chat-changes";
import {
  type Asking,
  allowedChat,
  chatMethod,
  checkSelf,
  gid,
  gidFirst,
  gidSecond,
  id,
  ids,
  type Method,
  member,
  method,
  nothing,
  publicGroup,
  Refusal,
  reader,
  superAdmin,
} from "./method";
import { chatList, chatRecord, listedChat } from "./records";

const readers = [reader, superAdmin, publicGroup];

export const chatMethods: Record<string, Method> = {
  chatgetlist: method({
    params: nothing,
    run: ({ context, person }) => ({ data: chatList(context, person.id) }),
  }),

  chatgetbygid: chatMethod({
    params: z.tuple([gid]),
    chat: gidFirst,
    may: readers,
    run: ({ context, person }, chat) => ({ data: chatRecord(context, chat, person.id) }),
  }),

  chatgetmembers: chatMethod({
    params: z.tuple([gid]),
    chat: gidFirst,
    may: readers,
    run: ({ context }, chat) => ({ data: { gid: chat.gid, members: allMembers(context, chat) } }),
  }),

  chatgetpubliclist: method({
    params: nothing,
    run({ context, person }) {
      const chats = [...context.store.allChats()].filter(
        (chat) => chat.public && chat.type === "group" && chat.dismissDate === 0,
      );
      return { data: chats.map((chat) => listedChat(context, chat, person.id)) };
    },
  }),

  /** Clients also fetch existing chats with this. */
  chatcreate: method({
    params: z.tuple([
      gid,
      z.string(),
      z.enum(["group", "one2one", ""]),
      z.union([ids, z.literal("")]),
      z.literal(0),
      z.boolean(),
    ]),
    run(asking, [chatGid, name, type, members, , isPublic]) {
      const { context, person } = asking;
      if (context.store.chat(chatGid)) {
        const chat = allowedChat(asking, chatGid, readers);
        return { data: chatRecord(context, chat, person.id) };
      }
      const invited = members === "" ? [] : [...new Set(members)];
      const pair = pairOf(context, chatGid);
      const known = invited.every((one) => context.store.person(one)?.deleted === false);
      const fits = type === "one2one" ? pair?.length === invited.length : !chatGid.includes("&");
      if (type === "" || !invited.includes(person.id) || !known || !fits) {
        throw new Refusal("This chat can't be created.");
      }
      const about = { gid: chatGid, type, members: pair ?? invited, name, public: isPublic };
      return tellChat(asking, newChat(context, person.account, about));
    },
  }),

  chatstar: mark("star"),
  chatmute: mark("mute"),
  chathide: mark("hide"),
  chatfreeze: mark("freeze"),

  chatsetcategory: method({
    params: z.tuple([z.array(gid), z.string()]),
    run(asking, [gids, category]) {
      for (const one of gids) allowedChat(asking, one, [member]);
      for (const one of gids) setMarks(asking, one, { category });
      return tellOwn(asking, { gids, category });
    },
  }),

  chatsetlastreadmessagebyindex: chatMethod({
    params: z.tuple([gid, z.int().min(0)]),
    chat: gidFirst,
    may: [member],
    run(asking, chat, [, index]) {
      const { store } = asking.context;
      const read = store.marksOf(chat.gid, asking.person.id).lastReadMessageIndex;
      const lastReadMessageIndex = Math.min(Math.max(read, index), store.messageCount(chat.gid));
      setMarks(asking, chat.gid, { lastReadMessageIndex });
      return tellOwn(asking, { gid: chat.gid, id: lastReadMessageIndex });
    },
  }),

  chatpinmessages: pins("pinned", (all, chosen) => [...new Set([...all, ...chosen])]),
  chatunpinmessages: pins("unpinned", (all, chosen) => all.filter((one) => !chosen.includes(one))),
};

type Flag = { [K in keyof Marks]: Marks[K] extends boolean ? K : never }[keyof Marks];

function mark(flag: Flag): Method {
  return chatMethod({
    params: z.tuple([z.boolean(), gid]),
    chat: gidSecond,
    may: [member],
    run(asking, chat, [value]) {
      setMarks(asking, chat.gid, { [flag]: value });
      return tellOwn(asking, { gid: chat.gid, [flag]: value });
    },
  });
}

function pins(
  named: "pinned" | "unpinned",
  change: (all: readonly number[], chosen: readonly number[]) => number[],
): Method {
  return chatMethod({
    params: z.tuple([gid, ids, id]),
    chat: gidFirst,
    may: [
      (chat, { id, account }) =>
        chat.type === "one2one"
          ? chat.members.includes(id)
          : chat.admins.includes(id) || (chat.ownedBy || chat.createdBy) === account,
    ],
    run(asking, chat, [, chosen, self]) {
      const { context, connection, request } = asking;
      checkSelf(asking, self);
      for (const one of chosen) {
        const message = context.store.messageById(one);
        if (message?.cgid !== chat.gid || message.type === "broadcast") {
          throw new Refusal("This message can't be pinned.");
        }
      }
      const pinnedMessages = change(chat.pinnedMessages, chosen);
      changeChat(context, chat, { pinnedMessages });
      const data = { cgid: chat.gid, allPinned: pinnedMessages, [named]: chosen };
      context.connections.pushToChat(chat, { method: request.method, data }, connection);
      return { data };
    },
  });
}

function setMarks({ context, person }: Asking, chat: string, fields: Partial<Marks>): void {
  context.store.change({ kind: "marks", gid: chat, person: person.id, fields });
}

function tellOwn({ context, connection, person, request }: Asking, data: unknown) {
  context.connections.pushToPerson(person.id, { method: request.method, data }, connection);
  return { data };
}

function allMembers({ store }: Asking["context"], chat: Chat): readonly number[] {
  if (chat.type !== "system") return chat.members;
  const everybody = Array.from({ length: store.company.people.count }, (_, at) => at + 1);
  return everybody.filter((one) => store.person(one)?.deleted === false);
}
