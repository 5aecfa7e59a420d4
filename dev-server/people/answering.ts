import { randomUUID } from "node:crypto";
import { type Attachment, anyPicture, describe, isPicture } from "@dev-server/company/attachments";
import { SAMPLES } from "@dev-server/company/samples";
import { pick } from "@dev-server/company/seed";
import { SNIPPETS, type TalkLanguage } from "@dev-server/company/talk";
import type { Chat, Message, Person } from "@dev-server/company/types";
import type { Connection } from "@dev-server/connections";
import type { Context } from "@dev-server/context";
import {
  FilePartner,
  type FilePerson,
  type TransferMessage,
} from "@dev-server/direct-files/file-partner";
import { attachmentBytes } from "@dev-server/files/pictures";
import { keepUpload } from "@dev-server/files/upload";
import { issueSession } from "@dev-server/login/inner-login";
import { answer } from "@dev-server/methods";
import { APP_ATTACHMENT, PACKAGE_ATTACHMENT } from "@dev-server/packages/archive";
import type { Answer } from "@dev-server/wire/envelope";
import { ANSWERING, ANSWERS, FILE, FILE_ANSWERS, isAnswering, languageOf, wishIn } from "./replies";

/** Pushes that can add somebody to a group, or remove them. */
const GROUP_CHANGES = ["chatcreate", "chatinvite", "chatkick"];

/** Files that people can ask for by name. */
const FILES = [
  ...SAMPLES,
  { words: /\bextension\b|扩展/i, file: PACKAGE_ATTACHMENT },
  { words: /\bapp\b|应用/i, file: APP_ATTACHMENT },
];

/** Factor for the delay of a reply to "later". */
const LATER = 40;

/** The same for how long they let somebody's client ring. */
const PATIENCE = 20;

/** Logs in the people who reply automatically. Returns a function that stops them. */
export function startAnswering(context: Context): () => Promise<void> {
  const timers = new Set<NodeJS.Timeout>();
  const after = (delay: number, work: () => void) => {
    const timer = setTimeout(() => {
      timers.delete(timer);
      work();
    }, delay);
    timers.add(timer);
  };
  const files = new FilePartner();
  const people = Object.entries(ANSWERING).flatMap(([account, language]) => {
    const person = context.store.personByLogin(account);
    return person ? [new AnsweringPerson(context, person, language, after, files)] : [];
  });
  return () => {
    for (const timer of timers) clearTimeout(timer);
    for (const person of people) person.leave();
    return files.stop();
  };
}

/** A simulated person, who uses the same methods and rights as any client. */
class AnsweringPerson {
  private readonly connection: Connection;
  /** Groups that this person has greeted, or was in from the start. */
  private readonly groups: Set<string>;

  private readonly filePerson: FilePerson;

  constructor(
    private readonly context: Context,
    private readonly person: Person,
    private readonly language: TalkLanguage,
    private readonly after: (delay: number, work: () => void) => void,
    private readonly files: FilePartner,
  ) {
    this.connection = issueSession(context, person, (push) => this.hear(push));
    context.connections.add(this.connection);
    const { received, impossible } = FILE_ANSWERS[language];
    this.filePerson = {
      id: person.id,
      signal: (message) => this.ask("datatransfer", message),
      tellReceived: (cgid, { name, size }, sha256) =>
        this.say(
          cgid,
          "text",
          `${received}: ${name}, ${size.toLocaleString("en")} B\n\nSHA-256 \`${sha256}\``,
        ),
      tellImpossible: (cgid) => this.say(cgid, "plain", impossible),
    };
    this.groups = new Set(Array.from(context.store.chatsOf(person.id), ({ gid }) => gid));
  }

  leave(): void {
    this.context.connections.remove(this.connection);
    this.connection.close();
  }

  private hear({ method, data }: Answer): void {
    if (method === "messagesend") this.hearMessage((data as Message[]).at(-1));
    if (GROUP_CHANGES.includes(method)) this.hearGroup(data as Chat);
    if (method === "datatransfer") {
      this.files.hear(this.filePerson, data as TransferMessage).catch(console.error);
    }
    if (method === "conferenceinvite") {
      const { number } = data as { number: string };
      this.after(this.context.options.answerDelay, () => this.ask("conferencejoin", [number]));
    }
  }

  private hearMessage(message: Message | undefined): void {
    // Cards, such as the one of a call, aren't said to anybody.
    if (!message || message.type === "broadcast" || message.contentType === "object") return;
    if (!this.isForMe(message)) return;
    const { answerDelay } = this.context.options;
    const wait = answerDelay * (wishIn(message.content) === "later" ? LATER : 1);
    this.after(wait * 0.2, () => this.showTyping(message));
    this.after(wait, () => {
      this.reply(message).catch((error: unknown) => console.error(error));
    });
  }

  private hearGroup({ gid, members, type }: Chat): void {
    if (!members.includes(this.person.id)) this.groups.delete(gid);
    else if (type === "group" && !this.groups.has(gid)) this.greet(gid);
  }

  private greet(gid: string): void {
    this.groups.add(gid);
    const [text = ""] = ANSWERS[this.language].greeting;
    this.after(this.context.options.answerDelay, () => this.say(gid, "plain", text));
  }

  /** They never reply to each other, and only one of them replies in a group. */
  private isForMe({ user, cgid, content }: Message): boolean {
    const { store } = this.context;
    const writer = store.person(user)?.account ?? "";
    const chat = store.chat(cgid);
    if (!chat || writer === "" || isAnswering(writer)) return false;
    if (chat.type === "one2one") return true;
    if (content.includes(`(@#${this.person.id})`)) return true;
    if (!chat.name.includes("(auto-reply)") || content.includes("(@#")) return false;
    const language = languageOf(content);
    const speaks = Object.values(ANSWERING).find((one) => one === language) ?? "en";
    return speaks === this.language;
  }

  private showTyping({ cgid, user }: Message): void {
    if (!cgid.includes("&")) return;
    this.ask("chattyping", undefined, { cgid, users: user, typing: true });
  }

  private async reply(message: Message): Promise<void> {
    const language = languageOf(message.content) ?? this.language;
    const sample = FILES.find(({ words }) => words.test(message.content))?.file;
    const wish = sample ? "file" : wishIn(message.content);
    this.say(message.cgid, "plain", pick(ANSWERS[language][wish], message.id));
    if (wish === "file") await this.send(message.cgid, sample ?? FILE);
    if (wish === "largeFile") await this.files.offer(this.filePerson, message.cgid, message.user);
    if (wish === "picture") await this.send(message.cgid, anyPicture(message.id));
    if (wish === "code") {
      this.say(message.cgid, "code", JSON.stringify(pick(SNIPPETS, message.id)));
    }
    if (wish === "invite") this.createGroupWith(message.user);
    if (wish === "call") this.call(message.cgid, message.user);
  }

  private createGroupWith(other: number): void {
    const gid = randomUUID();
    const members = [this.person.id, other];
    const names = members.map((id) => this.context.store.person(id)?.realname.split(" (")[0]);
    this.ask("chatcreate", [gid, names.join(" & "), "group", members, 0, false]);
    this.greet(gid);
  }

  private call(cgid: string, person: number): void {
    const about = ["default", this.person.realname, "", "", "", 0, "", false, true];
    const made = this.ask("conferencecreatedetached", [cgid, [person], ...about]);
    if (made?.result !== "success") return;
    const { number } = made.data as { number: string };
    this.after(this.context.options.answerDelay * PATIENCE, () => {
      const { participants = [] } = this.context.store.conference(number) ?? {};
      if (!participants.includes(person)) this.ask("conferenceleave", [number]);
    });
  }

  private async send(cgid: string, attachment: Attachment): Promise<void> {
    const { session } = this.connection;
    const bytes = await attachmentBytes(attachment, this.person.id, false);
    if (!bytes) return;
    const type = isPicture(attachment) ? "image/png" : attachment.type;
    const about = { name: attachment.name, type, cgid };
    const { id, time } = await keepUpload(this.context, session, bytes, about);
    const gid = randomUUID();
    const content = describe(attachment, id, gid, this.person.id, time);
    this.say(cgid, isPicture(attachment) ? "image" : "file", JSON.stringify(content), gid);
  }

  private say(
    cgid: string,
    contentType: string,
    content: string,
    gid: string = randomUUID(),
  ): void {
    const head = { gid, cgid, type: "normal", contentType, content };
    this.ask("messagesend", [[{ ...head, user: this.person.id, data: "", deleted: false }]]);
  }

  private ask(method: string, params: unknown, fields: Record<string, unknown> = {}) {
    const head = { version: "8.0", device: "server", lang: "en" };
    return answer(this.context, this.connection, { ...head, method, params, fields });
  }
}
