import { randomUUID } from "node:crypto";
import type { Chat, Message } from "@dev-server/company/types";
import type { Context } from "@dev-server/context";

/** Runs a command of the chat's owner and returns the reply. */
type Command = (context: Context, owner: string, argument: string) => string;

const PHONE_DELAY = 5000;

const RELEASE_NOTES = `## New

- Chats open twice as fast
- Screenshots can be annotated

## Fixed

- Names with an apostrophe are found again
`;

const DAY_OFF_FORM = {
  title: "Ask for a day off",
  inputs: [
    { name: "day", type: "date", label: "Day", required: true },
    { name: "reason", type: "text", label: "Reason" },
  ],
};

const COMMANDS: Readonly<Record<string, Command>> = {
  help: () => `I know these commands: **${Object.keys(COMMANDS).join("**, **")}**.`,
  time: ({ clock }) => `By the server's clock it is ${new Date(clock.now()).toISOString()}.`,
  whoami: (_, owner) => `You are logged in as **${owner}**.`,
  phone: logInByPhone,
  update: offerUpdate,
  packages: changePackages,
  form: () => {
    const args = [JSON.stringify(DAY_OFF_FORM), "day-off"].map(encodeURIComponent);
    return `[Ask for a day off](krt://openFormAndSendToServerBySendbox/${args.join("/")})`;
  },
  "day-off": (_, _owner, answers) => {
    const day = new URLSearchParams(answers).get("day");
    return day ? `Enjoy your day off on ${day}.` : "Which day? **form** has a form for it.";
  },
};

/** Pushes what the server sends when somebody has scanned the code for the mobile app. */
function logInByPhone({ connections, store }: Context, owner: string): string {
  const id = store.personByLogin(owner)?.id ?? 0;
  const push = { method: "userlogin", data: { id, status: "online" }, device: "mobile" };
  setTimeout(() => connections.pushToPerson(id, push), PHONE_DELAY).unref();
  return "In five seconds you will be logged in on a phone, too.";
}

function offerUpdate({ control }: Context, owner: string, how: string): string {
  const isForced = how === "force";
  const clientUpdate = {
    version: "99.0.0",
    strategy: isForced ? "force" : "optional",
    downloads: {},
    readme: RELEASE_NOTES,
    changeLog: "Faster, and fewer faults.",
  };
  control.setNextServerInfo(owner, { clientUpdate });
  return isForced
    ? "Your next login will require a new version. The one after that works again."
    : "Your next login will offer a new version. **update force** requires it.";
}

function changePackages({ packages }: Context, owner: string, list: string): string {
  if (list !== "new" && list !== "none") {
    return "**packages new** or **packages none**: what should your client find?";
  }
  packages.setNextList(owner, list);
  return list === "new"
    ? "The next time your client asks for its packages, one has a new version. Later it gets the usual ones."
    : "The next time your client asks for its packages, there are none. Later it gets the usual ones.";
}

/** The bot has no account. Its messages have the sender 0. */
export function answerAsBot(context: Context, chat: Chat, message: Message): void {
  const { clock, connections, store } = context;
  const [word = "", ...rest] = message.content.trim().replace(/^\//, "").split(/\s+/);
  const name = word.toLowerCase();
  const command = Object.hasOwn(COMMANDS, name) ? COMMANDS[name] : undefined;
  const content =
    command?.(context, chat.createdBy, rest.join(" ")) ??
    "I don't know this command. Try **help**.";
  const reply: Message = {
    id: store.newMessageId(),
    index: store.messageCount(chat.gid) + 1,
    gid: randomUUID(),
    cgid: chat.gid,
    user: 0,
    date: clock.seconds(),
    type: "normal",
    contentType: "text",
    content,
    data: "",
    deleted: false,
  };
  store.change({ kind: "message", message: reply });
  connections.pushToChat(chat, { method: "messagesend", data: [reply] });
}
