import { CHATS } from "./chat-list";
import { Chats } from "./chats";
import { Messages } from "./messages";
import { digest, People } from "./people";
import { PEOPLE } from "./people-list";
import type { CompanyPlan } from "./types";

/** Changes whenever people, chats or the places of messages do: stored ids no longer fit then. */
export const EDITION = digest(
  JSON.stringify([
    PEOPLE.map(({ account }) => account),
    CHATS.map(({ type, with: members, earlier, written = [] }) => [
      ...[type, members, earlier],
      written.map(({ ago }) => ago),
    ]),
  ]),
);

/** The company as it was when the server started for the first time. Nothing in it ever changes. */
export class Company {
  readonly people: People;
  readonly chats: Chats;
  readonly messages: Messages;

  constructor(readonly plan: CompanyPlan) {
    this.people = new People(plan);
    this.chats = new Chats(plan, this.people);
    this.messages = new Messages(plan, this.people, this.chats);
  }
}
