/**
 * Provides the people for mentions. Components can't access the members, so the members' module
 * registers itself here. Until then, "@" is an ordinary character.
 */
import type { ComponentType } from "react";

/** A person who can be mentioned, such as a member record. */
export interface Mentionable {
  readonly id: number;
  readonly displayName: string;
}

/** Id for mentioning all members of a chat. */
export const EVERYONE_ID = -999;

/** Attributes of a mention. Names aren't unique, so the id identifies the person. */
export const describeMention = ({ id, displayName: label }: Mentionable) => ({
  id: id === EVERYONE_ID ? label : `#${id}`,
  label,
});

/** The chat's members that mentions need. */
export interface MentionChat {
  readonly gid: string;
  readonly isGroupOrSystem: boolean;
}

export interface MentionSource {
  /**
   * Returns the latest senders first, except people whose names aren't loaded yet. The default limit
   * is small.
   */
  getRecent(chat: MentionChat, limit: number | undefined): readonly Mentionable[];
  /** Loads the names that `getRecent` needs. */
  loadRecent(chat: MentionChat, limit: number | undefined): Promise<unknown>;
  search(
    query: string,
    options: { readonly limit?: number; readonly chat: string },
  ): Promise<readonly Mentionable[]>;
  /** Whether a listed person matches the query, without a request to the server. */
  matches(person: Mentionable, query: string): boolean;
  readonly Avatar: ComponentType<{ readonly memberID: number; readonly showStatusDot: boolean }>;
}

let source: MentionSource | undefined;

export function registerMentionSource(registered: MentionSource): void {
  source = registered;
}

export const getMentionSource = (): MentionSource | undefined => source;
