import type { Company } from "@dev-server/company/company";
import { createConferences } from "@dev-server/company/conferences";
import { NOTIFICATIONS } from "@dev-server/company/notifications";
import type { Chat, Marks, Message, Person } from "@dev-server/company/types";
import type { AuthToken, Change, Conference, Notification, StoredFile } from "./changes";
import { PeopleIndex } from "./people-index";

const NO_MARKS: Omit<Marks, "lastReadMessageIndex"> = {
  star: false,
  mute: false,
  hide: false,
  freeze: false,
  category: "",
};

/** Members who haven't written for longer count as silent. */
const POSTS_SEARCHED = 5000;

interface Added {
  /** Messages sent since the start, in order. */
  messages: Message[];
  /** Recalled and edited messages of the prepared company, by index. */
  edited: Map<number, Message>;
  /** Indexes of the new messages, by sender and gid. */
  indexByGid: Map<string, number>;
}

/** The current state: the prepared company with all changes since. */
export class Store {
  readonly peopleIndex: PeopleIndex;
  private readonly people = new Map<number, Partial<Person>>();
  private readonly settings = new Map<number, Record<string, unknown>>();
  private readonly tokens = new Map<number, readonly AuthToken[]>();
  private readonly chats = new Map<string, Partial<Chat>>();
  private readonly chatsSince: string[] = [];
  private readonly marks = new Map<string, Partial<Marks>>();
  private readonly added = new Map<string, Added>();
  private readonly files = new Map<number, StoredFile>();
  private readonly notifications = new Map<number, Notification[]>();
  private readonly conferences: Map<string, Conference>;
  private readonly shares = new Map<number, Set<string>>();
  private readonly devices = new Map<string, number>();
  /** New messages, sorted by id. */
  private readonly arrivals: Message[] = [];
  /** New and changed messages in the order of these events. */
  private readonly events: { cgid: string; index: number }[] = [];
  private nextMessageId: number;
  private nextChatId: number;

  constructor(
    readonly company: Company,
    private readonly write: (change: Change) => void = () => {},
  ) {
    this.nextMessageId = company.chats.calendar.nextId;
    this.nextChatId = company.chats.count + 1;
    for (const { id, cgid } of company.messages.forwardedFiles()) this.share(id, cgid);
    this.conferences = new Map(createConferences(company).map((one) => [one.number, one]));
    const { departments, people } = company;
    this.peopleIndex = new PeopleIndex(people.count, departments, (id) => this.person(id));
  }

  /** Writes a change to the journal before applying it. */
  change(change: Change): void {
    this.write(change);
    this.apply(change);
  }

  apply(change: Change): void {
    switch (change.kind) {
      case "person":
        this.people.set(change.id, { ...this.people.get(change.id), ...change.fields });
        this.peopleIndex.update(change.id);
        break;
      case "settings":
        this.settings.set(change.id, change.settings);
        break;
      case "tokens":
        this.tokens.set(change.id, change.tokens);
        break;
      case "chat":
        this.applyChat(change.gid, change.fields);
        break;
      case "marks": {
        const key = `${change.person} ${change.gid}`;
        this.marks.set(key, { ...this.marks.get(key), ...change.fields });
        break;
      }
      case "message":
        this.applyMessage(change.message);
        break;
      case "file":
        this.files.set(change.file.id, change.file);
        this.nextMessageId = Math.max(this.nextMessageId, change.file.id + 1);
        this.share(change.file.id, change.file.cgid);
        break;
      case "notification": {
        const { person, notification } = change;
        const before = this.notifications.get(person) ?? [];
        this.notifications.set(person, [...before, notification]);
        this.nextMessageId = notification.id + 1;
        break;
      }
      case "conference":
        this.conferences.set(change.conference.number, change.conference);
        break;
      case "share":
        this.share(change.file, change.cgid);
        break;
      case "device":
        this.devices.set(`${change.person} ${change.device}`, change.position);
        break;
    }
  }

  person(id: number): Person | undefined {
    const person = this.company.people.byId(id);
    const fields = this.people.get(id);
    return person && fields ? { ...person, ...fields } : person;
  }

  personByLogin(login: string): Person | undefined {
    const id = this.company.people.idOf(login);
    const person = id === undefined ? undefined : this.person(id);
    const names = [person?.account, person?.email].map((name) => name?.toLowerCase());
    return names.includes(login.trim().toLowerCase()) ? person : undefined;
  }

  settingsOf(id: number): Record<string, unknown> | undefined {
    return this.settings.get(id);
  }

  tokensOf(id: number): readonly AuthToken[] {
    return this.tokens.get(id) ?? [];
  }

  chat(gid: string): Chat | undefined {
    const seeded = this.company.chats.byGid(gid);
    const fields = this.chats.get(gid);
    return fields ? ({ ...seeded, ...fields } as Chat) : seeded;
  }

  *allChats(): Iterable<Chat> {
    for (const { gid } of this.company.chats) yield this.chat(gid) as Chat;
    for (const gid of this.chatsSince) yield this.chat(gid) as Chat;
  }

  *chatsOf(person: number): Iterable<Chat> {
    const seen = new Set<string>();
    for (const { gid } of this.company.chats.of(person)) {
      seen.add(gid);
      const chat = this.chat(gid);
      if (chat && isMember(chat, person)) yield chat;
    }
    for (const gid of this.chats.keys()) {
      const chat = seen.has(gid) ? undefined : this.chat(gid);
      if (chat && isMember(chat, person)) yield chat;
    }
  }

  /** Members of a group can also read the groups that were merged into it. */
  mayRead(chat: Chat, person: number): boolean {
    if (isMember(chat, person)) return true;
    if (chat.mergedDate === 0) return false;
    return [...this.chatsOf(person)].some(({ mergedChats }) => mergedChats.includes(chat.gid));
  }

  newChatId(): number {
    return this.nextChatId;
  }

  marksOf(gid: string, person: number): Marks {
    const count = this.messageCount(gid);
    const seeded = this.company.chats.byGid(gid);
    const { unread = 0, ...marks } = seeded?.marks[person] ?? {};
    const lastReadMessageIndex = seeded ? seeded.timeline.count - unread : 0;
    const own = this.marks.get(`${person} ${gid}`);
    const all = { ...NO_MARKS, lastReadMessageIndex, ...marks, ...own };
    return { ...all, lastReadMessageIndex: Math.min(all.lastReadMessageIndex, count) };
  }

  messageCount(gid: string): number {
    return this.seededCount(gid) + (this.added.get(gid)?.messages.length ?? 0);
  }

  message(gid: string, index: number): Message | undefined {
    const seeded = this.company.chats.byGid(gid);
    const before = seeded?.timeline.count ?? 0;
    const added = this.added.get(gid);
    if (index > before) return added?.messages[index - before - 1];
    if (!seeded || !Number.isInteger(index) || index < 1) return undefined;
    return added?.edited.get(index) ?? this.company.messages.at(seeded, index);
  }

  /** When these people last wrote to a chat, in seconds; missing for those who didn't recently. */
  lastPosts(gid: string, people: readonly number[]): ReadonlyMap<number, number> {
    const wanted = new Set(people);
    const found = new Map<number, number>();
    const count = this.messageCount(gid);
    const first = Math.max(1, count - POSTS_SEARCHED);
    for (let index = count; index >= first && wanted.size > 0; index--) {
      const message = this.message(gid, index);
      if (message && wanted.delete(message.user)) found.set(message.user, message.date);
    }
    return found;
  }

  messageById(id: number): Message | undefined {
    if (id < this.company.chats.calendar.nextId) {
      const seeded = this.company.messages.byId(id);
      return seeded && this.message(seeded.cgid, seeded.index);
    }
    const arrival = this.arrivals[this.arrivedBefore(id)];
    return arrival?.id === id ? this.message(arrival.cgid, arrival.index) : undefined;
  }

  messageByGid(cgid: string, user: number, gid: string): Message | undefined {
    const index = this.added.get(cgid)?.indexByGid.get(`${user} ${gid}`);
    if (index !== undefined) return this.message(cgid, index);
    const seeded = this.company.messages.byGid(gid);
    if (seeded?.cgid !== cgid || seeded.user !== user) return undefined;
    return this.message(cgid, seeded.index);
  }

  /**
   * Index of the first message with this id or a higher one. Without any, the message count + 1.
   */
  indexFrom(gid: string, id: number): number {
    const before = this.seededCount(gid);
    const { calendar } = this.company.chats;
    const seeded = this.company.chats.byGid(gid);
    if (seeded && id < calendar.nextId) {
      const { chat, minute } = calendar.placeOf(id);
      return seeded.timeline.countUpTo(chat > seeded.number ? minute : minute - 1) + 1;
    }
    const messages = this.added.get(gid)?.messages ?? [];
    return before + firstPlace(messages, id) + 1;
  }

  /** Messages with a higher id from all chats of a person, sorted by id. */
  messagesAfter(person: number, id: number): Message[] {
    const { calendar } = this.company.chats;
    const found: Message[] = [];
    if (id + 1 < calendar.nextId) {
      for (const { gid } of this.chatsOf(person)) {
        const before = this.seededCount(gid);
        for (let index = this.indexFrom(gid, id + 1); index <= before; index++) {
          const message = this.message(gid, index);
          if (message) found.push(message);
        }
      }
      found.sort((a, b) => a.id - b.id);
    }
    return found.concat(this.visible(person, this.arrivals.slice(this.arrivedBefore(id + 1))));
  }

  /** Messages that came or changed while a device was offline; none for a new device. */
  messagesSince(person: number, position: number | undefined): Message[] {
    if (position === undefined) return [];
    const places = new Map(this.events.slice(position).map((e) => [`${e.cgid}@${e.index}`, e]));
    return this.visible(person, [...places.values()]).sort((a, b) => a.id - b.id);
  }

  get position(): number {
    return this.events.length;
  }

  positionOf(person: number, device: string): number | undefined {
    return this.devices.get(`${person} ${device}`);
  }

  /** Messages and files share their ids, so that each one is unique. */
  newMessageId(): number {
    return this.nextMessageId;
  }

  notificationsOf(person: number): readonly Notification[] {
    const isMia = person === this.company.people.idOfWritten("mia");
    return [
      ...(isMia ? this.companyNotifications() : []),
      ...(this.notifications.get(person) ?? []),
    ];
  }

  private companyNotifications(): Notification[] {
    const { calendar } = this.company.chats;
    return NOTIFICATIONS.map(({ ago, ...about }, place) => ({
      id: calendar.notificationId(place),
      cgid: "notification",
      date: (calendar.startMinute - ago) * 60,
      contentType: "text",
      ...about,
    }));
  }

  conference(number: string): Conference | undefined {
    return this.conferences.get(number);
  }

  /** Oldest first. */
  allConferences(): Iterable<Conference> {
    return this.conferences.values();
  }

  takeFileId(): number {
    return this.nextMessageId++;
  }

  file(id: number): StoredFile | undefined {
    return this.files.get(id);
  }

  chatsWithFile(id: number): Iterable<string> {
    return this.shares.get(id) ?? [];
  }

  private share(file: number, cgid: string): void {
    const chats = this.shares.get(file) ?? new Set();
    this.shares.set(file, chats.add(cgid));
  }

  private visible(person: number, places: readonly { cgid: string; index: number }[]): Message[] {
    const mine = new Map<string, boolean>();
    return places.flatMap(({ cgid, index }) => {
      let visible = mine.get(cgid);
      if (visible === undefined) {
        const chat = this.chat(cgid);
        visible = chat !== undefined && isMember(chat, person);
        mine.set(cgid, visible);
      }
      const message = visible ? this.message(cgid, index) : undefined;
      return message ? [message] : [];
    });
  }

  private arrivedBefore(id: number): number {
    return firstPlace(this.arrivals, id);
  }

  private seededCount(gid: string): number {
    return this.company.chats.byGid(gid)?.timeline.count ?? 0;
  }

  private applyChat(gid: string, fields: Partial<Chat>): void {
    if (!this.chats.has(gid) && !this.company.chats.byGid(gid)) this.chatsSince.push(gid);
    this.chats.set(gid, { ...this.chats.get(gid), ...fields });
    this.nextChatId = Math.max(this.nextChatId, (fields.id ?? 0) + 1);
  }

  private applyMessage(message: Message): void {
    const { cgid, index } = message;
    const before = this.seededCount(cgid);
    const added = this.added.get(cgid) ?? {
      messages: [],
      edited: new Map(),
      indexByGid: new Map(),
    };
    this.added.set(cgid, added);
    this.events.push({ cgid, index });
    if (index <= before) {
      added.edited.set(index, message);
      return;
    }
    if (index > before + added.messages.length) {
      added.indexByGid.set(`${message.user} ${message.gid}`, index);
      this.arrivals.push(message);
      this.nextMessageId = message.id + 1;
    }
    added.messages[index - before - 1] = message;
  }
}

export function isMember(chat: Chat, person: number): boolean {
  return chat.type === "system" || chat.members.includes(person);
}

/** Number of entries with a smaller id. The list must be sorted by id. */
function firstPlace(list: readonly { id: number }[], id: number): number {
  let low = 0;
  let high = list.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((list[middle]?.id ?? 0) < id) low = middle + 1;
    else high = middle;
  }
  return low;
}
