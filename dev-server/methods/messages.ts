import type { Chat, Message } from "@dev-server/company/types";
import { shareFile } from "@dev-server/files/access";
import { answerAsBot } from "@dev-server/people/bot";
import { z } from "zod";
import { chatToWriteTo } from "./chat-changes";
import {
  type Asking,
  admin,
  allowedChat,
  canWrite,
  chatMethod,
  checkSelf,
  gid,
  gidFirst,
  id,
  ids,
  type Method,
  member,
  method,
  Refusal,
  reader,
} from "./method";
import { notificationsOf } from "./notify";

/** Seconds in which a message can be recalled: two minutes, and five for slow connections. */
const RECALLED_WITHIN = 125;

/** Number of recent notifications sent after a login. Clients skip the ones they have. */
const NOTIFICATIONS_SENT = 50;

const messageData = z.union([z.string(), z.record(z.string(), z.unknown())]);

const sent = z.strictObject({
  gid,
  cgid: gid,
  type: z.enum(["normal", "broadcast", "bulletin", "botcommand"]),
  contentType: z.enum(["file", "image", "text", "plain", "emotion", "code", "object"]),
  content: z.string(),
  user: id,
  data: messageData,
  deleted: z.literal(false),
});

const recalled = sent.extend({ deleted: z.literal(true), content: z.string().nullish() });

export const messageMethods: Record<string, Method> = {
  messagesend: method({
    params: z.tuple([z.array(sent).min(1)]),
    run(asking, [messages]) {
      const chats = new Map<string, Chat>();
      for (const message of messages) {
        checkSelf(asking, message.user);
        const known = chats.get(message.cgid) ?? chatToWriteTo(asking, message.cgid);
        chats.set(message.cgid, known);
        const rule = message.type === "broadcast" ? member : canWrite;
        allowedChat(asking, known.gid, [rule]);
      }
      const stored = messages.map((message) => storeMessage(asking, message));
      for (const [cgid, chat] of chats) {
        const data = stored.filter(({ isNew, message }) => isNew && message.cgid === cgid);
        if (data.length === 0) continue;
        const push = { method: "messagesend", data: data.map(({ message }) => message) };
        asking.context.connections.pushToChat(chat, push, asking.connection);
      }
      for (const { isNew, message } of stored) {
        const chat = chats.get(message.cgid);
        // The bot's reply comes after the response to this request.
        if (isNew && chat?.type === "bot") setImmediate(answerAsBot, asking.context, chat, message);
      }
      return { data: stored.map(({ message }) => message) };
    },
  }),

  messageretract: method({
    params: z.tuple([z.array(recalled).length(1)]),
    run(asking, [[given]]) {
      const { clock, connections, store } = asking.context;
      const found = given && store.messageByGid(given.cgid, given.user, given.gid);
      if (!found) throw new Refusal("There is no such message.");
      const chat = allowedChat(asking, found.cgid, [member]);
      const isSender = found.user === asking.person.id;
      const inTime = clock.seconds() - found.date <= RECALLED_WITHIN;
      if (!(isSender && inTime) && !admin(chat, asking.person)) {
        throw new Refusal("This message can no longer be recalled.");
      }
      const data = isSender ? found.data : { ...asObject(found.data), deletedBy: asking.person.id };
      const message: Message = { ...found, content: "", deleted: true, data };
      store.change({ kind: "message", message });
      connections.pushToChat(
        chat,
        { method: "messageretract", data: [message] },
        asking.connection,
      );
      return { data: [message] };
    },
  }),

  messagegetlist: chatMethod({
    params: z.tuple([gid, ids]),
    chat: gidFirst,
    may: [reader],
    run({ context }, chat, [, wanted]) {
      const found = wanted.flatMap((one) => context.store.messageById(one) ?? []);
      return { data: found.filter(({ cgid }) => cgid === chat.gid) };
    },
  }),

  messagegetlistbyindexes: chatMethod({
    params: z.tuple([gid, ids]),
    chat: gidFirst,
    may: [reader],
    run: ({ context }, chat, [, indexes]) => ({
      data: indexes.flatMap((index) => context.store.message(chat.gid, index) ?? []),
    }),
  }),

  chatgetmessageinfo: chatMethod({
    params: z.tuple([gid]),
    chat: gidFirst,
    may: [reader],
    run({ context: { store } }, { gid: chat }) {
      const messageCount = store.messageCount(chat);
      return { data: { lastMessage: store.message(chat, messageCount)?.id ?? 0, messageCount } };
    },
  }),

  /**
   * Messages from an id on, inclusive. With `reverse`, that one and those before it, newest first.
   */
  messagesync: chatMethod({
    params: z.tuple([gid, z.int().min(0), z.boolean(), z.int().min(1).max(1000), z.boolean()]),
    chat: gidFirst,
    may: [reader],
    run({ context: { store } }, chat, [, from, reverse, limit, idsOnly]) {
      const count = store.messageCount(chat.gid);
      const first = store.indexFrom(chat.gid, from);
      const start = reverse && store.message(chat.gid, first)?.id !== from ? first - 1 : first;
      const found: Message[] = [];
      for (let step = 0; step < limit; step++) {
        const index = reverse ? start - step : start + step;
        const message = index < 1 || index > count ? undefined : store.message(chat.gid, index);
        if (!message) break;
        found.push(message);
      }
      return { data: idsOnly ? found.map((message) => message.id) : found };
    },
  }),

  messagesyncmissed: method({
    params: z.tuple([z.int().min(0)]),
    run: ({ context, person }, [highest]) => ({
      data: context.store.messagesAfter(person.id, highest),
    }),
  }),

  messagesyncsinceoffline: method({
    params: z.tuple([z.boolean()]),
    run({ context, connection, person }) {
      connection.caughtUp = true;
      const notifications = notificationsOf(context, person.id).slice(-NOTIFICATIONS_SENT);
      const push = { method: "syncnotifications", data: notifications };
      // Clients only accept this push after the reply.
      if (notifications.length > 0) setImmediate(() => connection.send(push));
      return { data: context.store.messagesSince(person.id, connection.heard) };
    },
  }),
};

/**
 * Clients repeat a message with the same gid after a lost reply. It is stored and pushed only once.
 */
function storeMessage({ context, person }: Asking, given: z.output<typeof sent>) {
  const { clock, store } = context;
  const before = store.messageByGid(given.cgid, person.id, given.gid);
  if (before) return { message: before, isNew: false };
  const index = store.messageCount(given.cgid) + 1;
  const message: Message = { id: store.newMessageId(), index, ...given, date: clock.seconds() };
  store.change({ kind: "message", message });
  shareFile(context, message);
  return { message, isNew: true };
}

function asObject(data: Message["data"]): Record<string, unknown> {
  if (typeof data !== "string") return data;
  try {
    const value: unknown = JSON.parse(data || "{}");
    return typeof value === "object" && value !== null ? { ...value } : {};
  } catch {
    return {};
  }
}
