/** A logged-in user with chats, for page tests. Import "@/platform/testing/bridge" before it. */
import { Dexie } from "dexie";
import "@/core/chathistory-api/fill";
import { db, initUserDatabase } from "@/core/db";
import type { RawValues } from "@/core/db/entity";
import type { Chat } from "@/core/im/chat";
import { startActiveChat } from "@/core/im/chat-active-state";
import { chatsStore } from "@/core/im/chats-store";
import { imServerHandlers } from "@/core/im/im-server-handlers";
import { messageTexts } from "@/core/im/message-texts";
import { membersStore } from "@/core/members/members-store";
import { createUser, setCurrentUser } from "@/core/profile";
import type { User } from "@/core/profile/user";
import { startStores } from "@/core/runtime/services";
import { socket } from "@/core/server/app-socket";
import type { Feature } from "@/core/server/feature-versions";
import type { ServerMethod } from "@/core/server/server-methods";
import { SocketMessage } from "@/core/server/socket-message";

export const ME = 1;
/** Other test files on this machine may have saved settings of their accounts in the browser. */
let account = Date.now();

startStores();
startActiveChat();

/** Logs in a new user at each call, on a server that supports the given features. */
export async function enter(features: readonly Feature[] = []): Promise<User> {
  const user = createUser({ server: "https://a.b", account: `me${account++}` });
  setCurrentUser(user);
  user.id = ME;
  user.setVersionSupport(Object.fromEntries(features.map((feature) => [feature, true])));
  user.beginLogin();
  user.endLogin(true);
  await initUserDatabase(user.keepIdentify());
  membersStore.store([
    { id: ME, account: user.account, realname: "Mia" },
    { id: 2, account: "tom", realname: "Tom", status: 2 },
  ]);
  return user;
}

export async function leave(): Promise<void> {
  const { identify } = db.database ?? {};
  db.database?.destroy();
  messageTexts.close();
  if (identify)
    await Promise.all([identify, `${identify}::texts`].map((name) => Dexie.delete(name)));
}

/** Handles a message as if the server had sent it. */
export function push(method: ServerMethod, data: unknown): unknown {
  const message = SocketMessage.receive({ method, data });
  const handler = imServerHandlers[method];
  if (!message || typeof handler !== "function") throw new Error(method);
  return handler(message, socket);
}

/** Handles a chat list from the server. The chats are groups by default. */
export function list(...chats: readonly RawValues[]): void {
  const about = { type: "group", name: "Group", members: [ME, 2], editedDate: 1_700_000_000 };
  push(
    "chatGetList",
    chats.map((fields, place) => ({ ...about, id: place + 1, ...fields })),
  );
}

export function getChat(gid: string): Chat {
  const chat = chatsStore.peekCacheItem(gid);
  if (!chat) throw new Error(`There is no chat "${gid}".`);
  return chat;
}
