/**
 * Where the people come from whom somebody can mention. The kit knows no members: the module that
 * does registers itself here. Until then "@" is a character like any other.
 */
import type { ComponentType } from "react";

/** Somebody to mention; a member's record is one. */
export interface Mentionable {
  readonly id: number;
  readonly displayName: string;
}

/** Stands for all members of a chat. */
export const EVERYONE_ID = -999;

/** What a mention holds: its name may be somebody else's too, and only the id says who is meant. */
export const describeMention = ({ id, displayName: label }: Mentionable) => ({
  id: id === EVERYONE_ID ? label : `#${id}`,
  label,
});

/** What mentions need of the chat that is written to. */
export interface MentionChat {
  readonly gid: string;
  readonly isGroupOrSystem: boolean;
}

export interface MentionSource {
  /** Those who wrote last come first. Without a limit a few. */
  getRecent(chat: MentionChat, limit: number | undefined): readonly Mentionable[];
  search(
    query: string,
    options: { readonly limit?: number; readonly chat: string },
  ): Promise<readonly Mentionable[]>;
  /** Whether somebody already listed still answers the query, told without asking the server. */
  matches(person: Mentionable, query: string): boolean;
  readonly Avatar: ComponentType<{ readonly memberID: number; readonly showStatusDot: boolean }>;
}

let source: MentionSource | undefined;

export function registerMentionSource(registered: MentionSource): void {
  source = registered;
}

export const getMentionSource = (): MentionSource | undefined => source;
