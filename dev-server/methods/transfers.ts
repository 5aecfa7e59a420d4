import { z } from "zod";
import {
  allowedChat,
  checkSelf,
  gid,
  id,
  type Method,
  member,
  method,
  nothing,
  Refusal,
} from "./method";

/** Signals that the server forwards to another client, without a reply. */
export const transferMethods: Record<string, Method> = {
  chattyping: method({
    params: nothing,
    fields: z.strictObject({ cgid: gid, users: id, typing: z.boolean() }),
    run(asking, _, { cgid, users, typing }) {
      const chat = allowedChat(asking, cgid, [member]);
      if (!chat.members.includes(users)) throw new Refusal("This person is not in the chat.");
      const data = { cgid, typing, user: asking.person.id };
      asking.context.connections.pushToPerson(users, { method: "chattyping", data });
      return undefined;
    },
  }),

  datatransfer: method({
    params: z.strictObject({ cgid: gid, user: id, data: z.string(), userID: id }),
    run(asking, data) {
      const chat = allowedChat(asking, data.cgid, [member]);
      checkSelf(asking, data.userID);
      if (!chat.members.includes(data.user)) throw new Refusal("This person is not in the chat.");
      asking.context.connections.pushToPerson(data.user, { method: "datatransfer", data });
      return undefined;
    },
  }),
};
