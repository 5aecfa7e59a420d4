/** Methods of the chat server for chats and their messages. */
import type { Chat } from "./chat";
import type { ServerMessage } from "./chat-message/message-schema";
import type { NewChatAvatar } from "./im-server/chat-operations";

type Ids = readonly number[];
type Page = { readonly pageID: number; readonly recPerPage: number };
/** Older servers don't take the gid. */
type MessageKeys = [cgid: string, keys: Ids] | [keys: Ids];

/**
 * These entries merge into the shared ServerMethods interface. Senders such as `write` in the chat
 * operations take their parameter types from it by method name, so changing a signature here
 * changes what callers must pass.
 */
declare module "@/core/server/server-methods" {
  interface ServerMethods {
    chatGetList: () => boolean;
    chatGetPublicList: () => unknown;
    chatGetByGid: (gid: string) => unknown;
    chatGetMembers: (gid: string) => unknown;
    chatSearch: (search: string, page: Page | null, sort: string, onlyOpen: boolean) => unknown;
    chatGetMemberDetails: (gid: string, page: Page, sort: string, search: string) => unknown;

    /** An existing chat is fetched with its gid and empty values. */
    chatCreate: (
      gid: string,
      name: string,
      type: string,
      members: Ids | "",
      zero: 0,
      isPublic: boolean,
    ) => Chat;
    chatInvite: (gid: string, members: Ids) => Chat;
    chatKick: (gid: string, members: Ids) => Chat;
    chatJoin: (gid: string) => Chat;
    chatLeave: (gid: string) => Chat;
    /**
     * `user` is the id of the logged-in user who makes the change, and `members` the people it
     * affects. Pinning and unpinning messages end with the same kind of id.
     */
    chatAddAdmins: (gid: string, members: Ids, user: number) => void;
    chatRemoveAdmins: (gid: string, members: Ids, user: number) => void;
    chatChangeOwnership: (gid: string, owner: number) => Chat;
    chatDismiss: (gid: string) => Chat;
    /**
     * `gid` is the chat to be merged and `target` the other group, which callers open afterwards.
     */
    chatMerge: (gid: string, target: string) => unknown;
    chatRename: (gid: string, name: string) => Chat;
    chatSetAvatar: (gid: string, avatar: NewChatAvatar) => Chat;
    /**
     * `committers` is a keyword or ids joined by commas, so the members 3 and 5 are sent as "3,5".
     */
    chatSetCommitters: (gid: string, committers: string) => Chat;
    chatSetVisibility: (gid: string, isPublic: boolean) => Chat;
    /**
     * Sets in one request what otherwise takes chatSetVisibility and then chatSetCommitters, for
     * servers that support it. setChatGroupSettings sends `adminInvite` as false whenever `public`
     * is true.
     */
    chatSetConfig: (
      gid: string,
      settings: { public: boolean; adminInvite: boolean; committers: string },
    ) => Chat;

    /**
     * From here to chatFreeze the flag comes before the gid, unlike in the methods above.
     */
    chatArchive: (archive: boolean, gid: string) => Chat;
    chatStar: (star: boolean, gid: string) => Chat;
    chatMute: (mute: boolean, gid: string) => Chat;
    chatHide: (hide: boolean, gid: string) => Chat;
    chatFreeze: (freeze: boolean, gid: string) => Chat;
    chatSetCategory: (gids: readonly string[], category: string) => void;
    chatSetLastReadMessageByIndex: (gid: string, index: number) => Chat;

    messageSend: (messages: readonly ServerMessage[]) => true;
    /**
     * Recalling passes the plain message with `deleted` set to true, in a list even for one
     * message.
     */
    messageRetract: (messages: readonly ServerMessage[]) => true;
    messageGetList: (...params: MessageKeys) => unknown;
    messageGetListByIndexes: (...params: MessageKeys) => unknown;
    messageSync: (
      cgid: string,
      from: number,
      reverse: boolean,
      limit: number,
      onlyIds: boolean,
    ) => unknown;
    messageSyncMissed: (syncPoint: number) => unknown;
    messageSyncSinceOffline: (flag: false) => unknown;
    chatGetMessageInfo: (cgid: string) => unknown;
    chatPinMessages: (gid: string, messages: Ids, user: number) => void;
    chatUnpinMessages: (gid: string, messages: Ids, user: number) => void;
    chatTyping: (fields: { cgid: string; users: number; typing: boolean }) => void;
    getNotification: () => void;

    /** Only sent by the server. */
    chatRenameCategory: () => void;
    chatDeleteCategory: () => void;
    messageUpdate: () => true;
    syncNotifications: () => true;
  }
}
