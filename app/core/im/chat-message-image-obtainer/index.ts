/** The pictures of a chat, for viewers in which the user steps from one to the next. */
import { downloadFileNoThrows } from "@/core/files/files-network";
import { filesStore } from "@/core/files/files-store";
import type { ChatMessage } from "@/core/im/chat-message";
import { chatMessagesListStore } from "@/core/im/chat-messages-list-store";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { lang } from "@/core/lang";
import { membersStore } from "@/core/members/members-store";

export interface ImageNeighbours {
  readonly prev?: ChatMessage | undefined;
  readonly next?: ChatMessage | undefined;
}

export interface ChatImageItem {
  src?: string | undefined;
  title?: string;
  fileName?: string | undefined;
  /** False if there is none, true if it hasn't been loaded yet. */
  prev?: ChatImageItem | boolean;
  next?: ChatImageItem | boolean;
  /** Reason why the picture can't be displayed. */
  errorMessage?: string;
  data: {
    readonly messageID?: number;
    readonly message?: ChatMessage;
    readonly prevMessage?: ChatMessage | undefined;
    readonly nextMessage?: ChatMessage | undefined;
  };
}

type Side = "prev" | "next";

const OPPOSITE = { prev: "next", next: "prev" } as const;

/** Checks the latest record, because recalling a picture replaces its record. */
const isRecalled = (message: ChatMessage): boolean =>
  (chatMessagesStore.peekCacheItem(message.id) ?? message).retracted;

/** Pictures by chat. Cached while the user steps through them. */
const imagesOfChats = new Map<string, readonly ChatMessage[]>();

function listImages(cgid: string): readonly ChatMessage[] | undefined {
  const { list } = chatMessagesListStore.getList(cgid);
  if (list.length === 0) return undefined;
  const images = chatMessagesStore
    .getMessages(list, cgid, "index")
    .filter((message) => message?.isImageContent) as ChatMessage[];
  if (images.length > 0) imagesOfChats.set(cgid, images);
  return imagesOfChats.get(cgid);
}

/**
 * Returns the previous and the next picture in the chat's message list. Recalled pictures are
 * skipped.
 */
export function getPrevAndNextImageMessage(
  messageID: number,
  refresh = false,
): ImageNeighbours | null {
  const message = chatMessagesStore.getMessage(messageID);
  if (!message?.isImageContent) return null;
  const { cgid } = message;
  const images = (refresh ? undefined : imagesOfChats.get(cgid)) ?? listImages(cgid);
  const place = images?.findIndex(({ id }) => id === messageID) ?? -1;
  if (!images || place < 0) return null;
  return {
    prev: images.slice(0, place).findLast((image) => !isRecalled(image)),
    next: images.slice(place + 1).find((image) => !isRecalled(image)),
  };
}

/**
 * Contains all fields that a previous attempt may have set, because a picture can be requested
 * again.
 */
type Source = Pick<ChatImageItem, "src" | "errorMessage" | "fileName">;
const present = (src: string | null, fileName?: string): Source => ({
  src: src ?? undefined,
  errorMessage: "",
  fileName,
});
const absent = (errorMessage: string): Source => ({ src: undefined, errorMessage });

async function findSource(message: ChatMessage): Promise<Source> {
  if (message.retracted && !message.getDataValue("forwardFrom")) {
    return absent(lang.string("file.retracted"));
  }
  const { type, content } = message.imageContent ?? {};
  const failure = absent(lang.string("file.downloadFailed"));
  if (type === "base64") return content?.startsWith("data:image/") ? present(content) : failure;
  const file = filesStore.getMessageFile(message);
  if (!file) return failure;
  await downloadFileNoThrows(file);
  // The download also fails if only saving to another place has failed. The cached copy is still
  // usable.
  const isMissing = file.networking.isDownloadFail && !file.cachePath;
  return isMissing ? failure : present(file.viewUrl, file.name);
}

export class ChatMessageImageObtainer {
  /** The picture that is shown first. */
  readonly current: ChatImageItem;

  constructor(
    readonly cgid: string,
    messageID: number,
    initial: Partial<ChatImageItem> = {},
  ) {
    this.current = { ...initial, data: { messageID } };
    getPrevAndNextImageMessage(messageID, true);
  }

  /** Loads the data of an item. Returns null if that fails. */
  async obtain(item: ChatImageItem): Promise<ChatImageItem | null> {
    const { messageID } = item.data;
    if (!messageID) return null;
    try {
      const message =
        item.data.message ?? (await chatMessagesStore.asyncGetMessage(this.cgid, messageID));
      const sender = message && (await membersStore.asyncGetMember(Number(message.senderId)));
      if (!sender) throw new Error("The message or its sender is unknown.");
      const time = lang.getShortTextOfDate(message.sendTime);
      const title = lang.format("chat.message.userSendAt", { user: sender.displayName, time });
      const source = await findSource(message);
      const { prev, next } = getPrevAndNextImageMessage(message.id) ?? {};
      item.prev ??= Boolean(prev);
      item.next ??= Boolean(next);
      const data = { ...item.data, prevMessage: prev, nextMessage: next };
      return Object.assign(item, { title, data }, source);
    } catch (error) {
      console.warn("Error when obtain message image", error);
      return null;
    }
  }

  async obtainCurrent(): Promise<ChatImageItem | null> {
    const { src, title, prev, next } = this.current;
    const isFilled = src && title && prev !== undefined && next !== undefined;
    return isFilled ? this.current : this.obtain(this.current);
  }

  obtainPrev(item: ChatImageItem): Promise<ChatImageItem | null> {
    return this.step(item, "prev");
  }

  obtainNext(item: ChatImageItem): Promise<ChatImageItem | null> {
    return this.step(item, "next");
  }

  private async step(item: ChatImageItem, side: Side): Promise<ChatImageItem | null> {
    const known = item[side];
    if (known === false) return null;
    if (typeof known === "object") return known;
    const { messageID = 0, [`${side}Message` as const]: neighbour } = item.data;
    const message =
      neighbour && !isRecalled(neighbour)
        ? neighbour
        : getPrevAndNextImageMessage(messageID)?.[side];
    if (!message) return null;
    const back = OPPOSITE[side];
    const found = await this.obtain({ [back]: item, data: { message, messageID: message.id } });
    if (found) item[side] = found;
    return found;
  }
}
