import { pick } from "@dev-server/company/seed";
import { SENTENCES } from "@dev-server/company/talk";
import type { Context } from "@dev-server/context";
import { canWrite } from "@dev-server/methods/method";
import type { Actions } from "./actions";

export interface Noise {
  /** The person who sees the changes and messages. */
  account: string;
  /** Status changes of colleagues per second. */
  statuses?: number;
  /** New messages in this person's chats per second. */
  messages?: number;
  /** The chat that gets all messages. */
  cgid?: string;
}

const BEAT = 50;
const STATUSES = ["online", "busy", "away", "meeting", "offline"];

/** Simulates busy colleagues. Returns a function that stops it. */
export function startNoise(context: Context, actions: Actions, noise: Noise): () => void {
  const { account, statuses = 0, messages = 0, cgid } = noise;
  const { store } = context;
  const self = store.personByLogin(account)?.id ?? 0;
  const chats = [...store.chatsOf(self)].filter(({ gid }) => !cgid || gid === cgid);
  const writers = chats.flatMap((chat) =>
    chat.members.flatMap((id) => {
      const writer = id === self ? undefined : store.person(id);
      const writes = writer && !writer.deleted && canWrite(chat, writer);
      return writes ? [{ writer: writer.account, gid: chat.gid }] : [];
    }),
  );
  const begun = performance.now();
  let changed = 0;
  let written = 0;
  const timer = setInterval(() => {
    const seconds = (performance.now() - begun) / 1000;
    for (; changed < statuses * seconds; changed++) {
      const id = 1 + (changed % store.company.people.count);
      const colleague = id === self ? undefined : store.person(id);
      if (colleague) actions.setStatus(colleague.account, pick(STATUSES, changed));
    }
    for (; written < messages * seconds && writers.length > 0; written++) {
      const { writer, gid } = pick(writers, written);
      actions.write(writer, gid, pick(SENTENCES.zh, written));
    }
  }, BEAT);
  return () => clearInterval(timer);
}
