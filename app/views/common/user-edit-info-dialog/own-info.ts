/** Profile data that users can edit, and its validation. */
import { lang } from "@/core/lang";
import type { Member } from "@/core/profile/member";
import { checkEmailFormat, checkMobileFormat, checkPhoneFormat } from "@/utils/string-helper";

export interface OwnInfo {
  readonly realname: string;
  readonly gender: string;
  readonly email: string;
  readonly mobile: string;
  readonly phone: string;
  readonly weixin: string;
  readonly qq: string;
  readonly address: string;
}

export type OwnInfoField = keyof OwnInfo;

export function readOwnInfo(member: Member): OwnInfo {
  const { gender = "", email = "", mobile = "", phone = "" } = member;
  const { weixin = "", qq = "", address = "" } = member;
  // Use the stored name, not its translation to the current language.
  const realname = member.$get("realname") ?? "";
  return { realname, gender, email, mobile, phone, weixin, qq, address };
}

/**
 * Returns the data for the server, which expects all fields: the stored ones with the user's
 * changes.
 */
export const completeOwnInfo = (stored: OwnInfo, typed: Partial<OwnInfo>): OwnInfo => ({
  ...stored,
  ...Object.fromEntries(Object.entries(typed).map(([field, text]) => [field, text.trim()])),
});

interface Rule {
  accepts(text: string): boolean;
  complain(): string;
}

type FaultKey = `user.editInfo.${"email" | "mobile" | "tel"}Error`;

const optional = (accepts: Rule["accepts"], key: FaultKey): Rule => ({
  accepts: (text) => text === "" || accepts(text),
  complain: () => lang.string(key),
});

const RULES: readonly (readonly [OwnInfoField, Rule])[] = [
  [
    "realname",
    {
      accepts: (text) => text !== "",
      complain: () =>
        lang.format("user.changePassword.inputRequired", lang.string("member.profile.realname")),
    },
  ],
  ["email", optional(checkEmailFormat, "user.editInfo.emailError")],
  ["mobile", optional(checkMobileFormat, "user.editInfo.mobileError")],
  ["phone", optional(checkPhoneFormat, "user.editInfo.telError")],
];

export type OwnInfoFaults = Partial<Record<OwnInfoField, string>>;

/**
 * Returns error messages by field. Only changed fields are validated, because administrators can
 * enter other values.
 */
export const findFaults = (stored: OwnInfo, info: OwnInfo): OwnInfoFaults =>
  Object.fromEntries(
    RULES.filter(
      ([field, { accepts }]) => info[field] !== stored[field] && !accepts(info[field]),
    ).map(([field, { complain }]) => [field, complain()]),
  );
