/** Explains why the user can't write in a chat. */
import type { Chat } from "@/core/im/chat";
import type { Lang } from "@/core/lang";
import type { User } from "@/core/profile/user";
import { formatDate } from "@/utils/date-helper";

type Locked = Pick<
  Chat,
  "isDeletedOne2One" | "isNotInGroup" | "isArchived" | "isDismissed" | "getFinalVisibleDate"
>;
type Texts = Pick<Lang, "format" | "string">;
type Reader = Pick<User, "dismissedGroupLife">;

const describeDismissed = (chat: Locked, { dismissedGroupLife }: Reader, lang: Texts): string => {
  const lastDay = chat.getFinalVisibleDate(dismissedGroupLife);
  return lang.format("chat.group.dismissTip", formatDate(lastDay, lang.string("time.format.full")));
};

export const isLockedFor = (chat: Pick<Chat, "isReadonly" | "isArchived">, user: User): boolean =>
  chat.isReadonly(user) || chat.isArchived;

/** The first matching reason is shown. */
const REASONS: readonly {
  readonly holds: (chat: Locked) => boolean;
  readonly tell: (chat: Locked, user: Reader, lang: Texts) => string;
}[] = [
  {
    holds: ({ isDeletedOne2One }) => isDeletedOne2One,
    tell: (_chat, _user, lang) => lang.string("chat.deletedOne2OneTip"),
  },
  {
    holds: ({ isNotInGroup }) => isNotInGroup,
    tell: (_chat, _user, lang) => lang.string("chat.notInGroupTip"),
  },
  {
    holds: ({ isArchived }) => isArchived,
    tell: (_chat, _user, lang) => lang.string("chat.group.archivedTip"),
  },
  { holds: ({ isDismissed }) => isDismissed, tell: describeDismissed },
];

export const describeLock = (chat: Locked, user: Reader, lang: Texts): string =>
  REASONS.find(({ holds }) => holds(chat))?.tell(chat, user, lang) ??
  lang.string("chat.committers.blockedTip");
