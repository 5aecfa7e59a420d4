/** Avatars of members, and sorting of member lists. */
import { lang } from "@/core/lang";
import { getCurrentUser, getCurrentUserID } from "@/core/profile";
import { Member, memberStatus } from "@/core/profile/member";
import { leadsToOtherMachine } from "@/utils/foreign-address";

/** Complete addresses, data URLs and icon names. Everything else is a path on the chat server. */
const COMPLETE = /^(?:https?:|file:|data:|mdi-|icon-)/;

function completeAddress(text: string): string {
  if (text.startsWith("$")) return text.slice(1);
  if (COMPLETE.test(text)) return text;
  return getCurrentUser()?.makeServerUrl(text) ?? text;
}

/**
 * Returns the address of an avatar. A "$" at the beginning marks an address that is used unchanged.
 */
export function getMemberAvatar(memberOrText: Member | string | null | undefined): string | null {
  const text = memberOrText instanceof Member ? memberOrText.avatar : memberOrText;
  const address = text ? completeAddress(text) : "";
  return address && !leadsToOtherMachine(address) ? address : null;
}

type MemberComparer = (first: Member, second: Member) => number;
/** "me", "status", "realname" or a property of the member. A leading "-" reverses the order. */
type OrderKey = string | MemberComparer;

/**
 * A comparer, or a list of sort keys in descending priority. "-" or -1 as the first key reverses
 * the whole order.
 */
export type MemberOrder = MemberComparer | string | true | readonly (OrderKey | -1)[];

const DEFAULT_ORDER: readonly OrderKey[] = ["me", "status", "realname", "-id"];

/** `read` is called once per member, and `compare` gets the values that it returned. */
interface Criterion {
  read(member: Member): unknown;
  compare(first: never, second: never): number;
  /** The criterion has few different values. Members are then grouped by value, which is faster. */
  readonly isCoarse?: boolean;
}

const greaterFirst = (first: number | string, second: number | string): number => {
  if (first === second) return 0;
  return first > second ? -1 : 1;
};

const rankOf = ({ status }: Member): number =>
  status === memberStatus.$.online ? Number.POSITIVE_INFINITY : status;

function createCriterion(key: OrderKey): Criterion {
  if (typeof key === "function") return { read: (member) => member, compare: key };
  if (key === "me") {
    const me = getCurrentUserID();
    return { read: ({ id }) => id === me, compare: greaterFirst, isCoarse: true };
  }
  if (key === "status") return { read: rankOf, compare: greaterFirst, isCoarse: true };
  if (key === "realname") {
    const collator = new Intl.Collator(lang.name);
    const compare = (first: string, second: string): number =>
      first && second ? collator.compare(second, first) : 0;
    return { read: ({ realname }) => realname, compare };
  }
  return { read: (member) => Reflect.get(member, key) ?? 0, compare: greaterFirst };
}

const turnRound = ({ compare, ...criterion }: Criterion): Criterion => ({
  ...criterion,
  compare: (first, second) => -compare(first, second),
});

/** Sorts by the first criterion, then by the next ones. */
function sortBy(members: readonly Member[], criteria: readonly Criterion[]): readonly Member[] {
  const [first, ...others] = criteria;
  if (!first || members.length < 2) return members;
  if (first.isCoarse) {
    const groups = new Map<unknown, Member[]>();
    for (const member of members) {
      const value = first.read(member);
      const group = groups.get(value);
      if (group) group.push(member);
      else groups.set(value, [member]);
    }
    return [...groups]
      .sort(([a], [b]) => first.compare(a as never, b as never))
      .flatMap(([, group]) => sortBy(group, others));
  }
  const rows = members.map((member) => ({
    member,
    values: criteria.map(({ read }) => read(member) as never),
  }));
  rows.sort((a, b) => {
    let index = 0;
    for (const { compare } of criteria) {
      const result = compare(a.values[index] as never, b.values[index] as never);
      if (result) return result;
      index += 1;
    }
    return 0;
  });
  return rows.map(({ member }) => member);
}

function readOrder(order: MemberOrder | null | undefined): readonly (OrderKey | -1)[] {
  if (typeof order === "function") return [order];
  if (!order || order === true || order === "default") return DEFAULT_ORDER;
  return typeof order === "string" ? order.split(" ").filter(Boolean) : order;
}

/** Sorts the list in place. Names are sorted in descending order unless the key is "-realname". */
export function sortMembers(members: Member[], order?: MemberOrder | null): Member[] {
  if (members.length < 2) return members;
  const [first, ...others] = readOrder(order);
  const isReversed = first === "-" || first === -1;
  const keys = isReversed || first === undefined ? others : [first, ...others];
  const criteria = keys.flatMap((key) => {
    if (key === -1) return [];
    const isTurned = typeof key === "string" && key.startsWith("-");
    const criterion = createCriterion(isTurned ? key.slice(1) : key);
    return isTurned === isReversed ? criterion : turnRound(criterion);
  });
  for (const [index, member] of sortBy(members, criteria).entries()) members[index] = member;
  return members;
}
