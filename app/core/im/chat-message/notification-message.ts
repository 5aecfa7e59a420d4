/** A message from an application, another product or the user's bot. */
import config from "@/config";
import type { RawValues } from "@/core/db/entity";
import { membersStore } from "@/core/members/members-store";
import { getExtensionRuntime } from "@/utils/extension-runtime";
import { isRecord } from "@/utils/is-record";
import { ChatMessage, type Fields, TYPES } from ".";
import { parseJSON } from "./contents";

const DEFAULT_CHAT = "notification";
const DEFAULT_SENDER = "robot1";

/** The company's own products use the same name. */
const OWN_PRODUCTS: ReadonlySet<unknown> = new Set(["velmor", "quibb"]);

export interface NotificationSender {
  readonly id: string;
  readonly name?: string;
  readonly realname?: string;
  readonly displayName: string;
  readonly avatar?: string;
  readonly url?: string;
  /** True for senders that the client knows, false if the name comes from the notification. */
  readonly system?: boolean;
}

export interface NotificationAction {
  readonly label?: string;
  readonly icon?: string;
  readonly url?: string;
  readonly type?: string;
}

const toFields = (value: unknown): Fields => {
  const parsed = typeof value === "string" ? parseJSON(value) : value;
  return isRecord(parsed) ? parsed : {};
};

/**
 * Only undefined, null and the empty string count as not given; 0 and false do count, so an index
 * of 0 is kept.
 */
const isMeant = (value: unknown): boolean => value !== undefined && value !== null && value !== "";

/** Fields that identify the message. The content can't override them. */
const IDENTITY = ["id", "gid", "cgid", "index", "date"] as const;

/** Merges the fields of the notification, of its content and of its data. */
function flatten(raw: Fields): Fields {
  // The content is spread as fields only for this combination; otherwise just the content field
  // itself is carried over.
  const isObject = raw.type === TYPES.notification && raw.contentType === "object";
  // Read from the outer record before merging. Identity fields that it lacks are left out, so the
  // content or, except for index, the data can still fill them.
  const own = Object.fromEntries(
    IDENTITY.filter((name) => isMeant(raw[name])).map((name) => [name, raw[name]]),
  );
  const { index: _, ...data } = toFields(raw.data);
  // Later spreads win: data over content over the outer fields, and the outer identity over them
  // all. With id 5 and title "A" outside and id 9 and title "B" in the data, the result has id 5
  // and title "B". The nested data is emptied because its fields now lie on the top level.
  return { ...raw, ...(isObject && toFields(raw.content)), ...data, ...own, data: {} };
}

const textOf = (value: unknown): string => (isMeant(value) ? String(value) : "");

/**
 * A bare value serves as both id and name: an unknown "ci" gives id, realname and displayName
 * "ci". The flag system is set in every branch, so a notification can't claim it for its own
 * sender.
 */
function resolveSender(given: unknown): NotificationSender {
  let sender: Fields = isRecord(given) ? given : { id: textOf(given), realname: textOf(given) };
  const known = getExtensionRuntime()?.getNotificationSender?.(sender.id);
  if (known) sender = { ...known, system: true };
  else if (OWN_PRODUCTS.has(sender.id)) {
    const avatar = `${config.media["image.path"]}velmor-icon.png`;
    sender = { id: "velmor", realname: "Velmor", system: true, avatar };
  } else sender = { ...sender, system: false };
  const { name, displayName, avatar } = sender;
  const realname = sender.realname || name;
  return {
    ...sender,
    id: textOf(sender.id),
    ...(isMeant(avatar) && { avatar: textOf(avatar) }),
    ...(isMeant(realname) && { realname: textOf(realname) }),
    displayName: textOf(displayName || realname || sender.id),
  };
}

function describeMember(id: number): NotificationSender {
  const { displayName, avatar } = membersStore.getMemberOrTemp(id);
  return { id: String(id), displayName: displayName || String(id), ...(avatar && { avatar }) };
}

export class NotificationMessage extends ChatMessage {
  /**
   * Filled when getSender first resolves a given sender and then kept, so later changes to the
   * sender data don't show. Members are looked up afresh on each call instead.
   */
  private resolvedSender: NotificationSender | undefined;

  static override create(value: ChatMessage | RawValues): NotificationMessage {
    return createNotificationMessage(value);
  }

  /** All fields of the notification. */
  get notification(): Fields {
    return this.data;
  }

  /** Returns the sender. If none is given, returns the member who sent the message. */
  getSender(): NotificationSender {
    const user = this.$get("user");
    if (!isMeant(this.data.sender) && user) return describeMember(user);
    this.resolvedSender ??= resolveSender(this.data.sender);
    return this.resolvedSender;
  }

  get sender(): NotificationSender {
    return this.getSender();
  }

  get senderName(): string {
    // The display name is empty when neither a sender nor a user is given and no extension
    // supplies one; the result is then "robot1".
    return this.getSender().displayName || String(this.senderId);
  }

  override get senderId(): number | string {
    const { sender } = this.data;
    const id = isRecord(sender) ? sender.id : sender;
    if (isMeant(id)) return typeof id === "number" ? id : String(id);
    return this.$get("user") || DEFAULT_SENDER;
  }

  override get isNotification(): boolean {
    return true;
  }

  override get isInLocal(): boolean {
    return false;
  }

  override get isSendFailed(): boolean {
    return false;
  }

  /** The server only pins messages of people. */
  override canPin(): boolean {
    return false;
  }

  /**
   * A single action is wrapped in an array, and entries that aren't records are dropped, so the
   * result can be empty as well as undefined.
   */
  get actions(): readonly NotificationAction[] | undefined {
    const { actions } = this.data;
    if (!actions) return undefined;
    return (Array.isArray(actions) ? actions : [actions]).filter(isRecord);
  }

  get title(): string {
    return textOf(this.data.title);
  }

  get subtitle(): string {
    return textOf(this.data.subtitle);
  }

  get summaryText(): string {
    return `${this.senderName}: ${this.title || (this.content ?? "")}`;
  }
}

/**
 * Takes a record or its JSON text; an existing notification comes back as the same object, not a
 * copy. Text that can't be read as a record still gives a message, with the default chat and index
 * 0.
 */
export function createNotificationMessage(
  raw: RawValues | string | ChatMessage,
): NotificationMessage {
  if (raw instanceof NotificationMessage) return raw;
  const data = flatten(toFields(raw));
  const { id, gid, index, date, content, contentType, sender, user } = data;
  const senderID = isRecord(sender) ? sender.id : sender;
  // The whole flattened record becomes data, which is where getters such as title and actions
  // read. A given sender id takes precedence over user.
  const message = new NotificationMessage({
    ...{ id, gid, date, content, contentType, data },
    cgid: textOf(data.cgid) || DEFAULT_CHAT,
    user: isMeant(senderID) ? senderID : user,
    type: TYPES.notification,
    deleted: data.deleted,
  });
  // Locally created notifications aren't unsent messages, so they don't keep a local index.
  message.index = Number(index) || 0;
  return message;
}
