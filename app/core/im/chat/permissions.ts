/** Permissions in a chat. A person has a permission if all of its conditions are met. */
import type { Member } from "@/core/profile/member";
import type { Chat } from ".";

/** The data that permissions depend on. An id is sufficient. */
export type Person = Pick<Member, "id"> & Partial<Pick<Member, "account" | "isSuperAdmin">>;

type Condition = (chat: Chat, person: Person, target?: Person) => boolean;

const isForPeople: Condition = ({ isRobot, isBot }) => !isRobot && !isBot;
const isOpen: Condition = ({ isDismissed }) => !isDismissed;
const isGroup: Condition = (chat) => chat.isGroup;
const isOwner: Condition = (chat, person) => chat.isOwner(person);
const isAdmin: Condition = (chat, person) => chat.isAdmin(person);

const RIGHTS = {
  rename: [isForPeople, isOpen, isAdmin, (chat) => !chat.isOne2One || chat.isPrivate],
  invite: [
    isForPeople,
    isOpen,
    (chat) => !chat.isSystem,
    (chat, { id }) => chat.members.has(id),
    (chat, person) =>
      chat.isAdmin(person) || (chat.isCommitter(person) && (!chat.adminInvite || chat.public)),
  ],
  kickOff: [isForPeople, isGroup, isOwner, (_, person, target) => target?.id !== person.id],
  makePublic: [isForPeople, isOpen, isAdmin, isGroup],
  setCommitters: [isForPeople, isOpen, isAdmin, (chat) => !chat.isOne2One],
  setGroupSettings: [(chat) => chat.isGroupOrSystem, isOpen, isAdmin],
  setAdmins: [
    (chat, person) => (chat.isSystem && Boolean(person.isSuperAdmin)) || chat.isOwner(person),
  ],
  dismiss: [isOpen, isGroup, isOwner],
  archive: [isForPeople, isGroup, isOwner, isOpen],
  merge: [(chat) => !chat.isMerged, isForPeople, isGroup, isOwner, isOpen],
} satisfies Readonly<Record<string, readonly Condition[]>>;

export type Right = keyof typeof RIGHTS;

export const isAllowed = (right: Right, chat: Chat, person: Person, target?: Person): boolean =>
  (RIGHTS[right] as readonly Condition[]).every((holds) => holds(chat, person, target));
