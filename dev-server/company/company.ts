import { CHATS } from "./chat-list";
import { Chats } from "./chats";
import { Departments } from "./departments";
import { Messages } from "./messages";
import { digest, People } from "./people";
import { PEOPLE } from "./people-list";
import type { CompanyPlan } from "./types";

/**
 * Changes with the prepared people, chats and message times. The ids in older journals are invalid
 * then.
 */
export const EDITION = digest(
  JSON.stringify([
    PEOPLE.map(({ account }) => account),
    CHATS.map(({ type, with: members, beginning = [], earlier, written = [] }) => [
      ...[type, members, earlier],
      [...beginning, ...written].map(({ ago }) => ago),
    ]),
  ]),
);

/** The prepared company. It is immutable: the store holds all later changes. */
export class Company {
  readonly departments: Departments;
  readonly people: People;
  readonly chats: Chats;
  readonly messages: Messages;

  constructor(readonly plan: CompanyPlan) {
    this.departments = new Departments(plan.people);
    this.people = new People(plan, this.departments);
    this.chats = new Chats(plan, this.people);
    this.messages = new Messages(plan, this.people, this.chats);
  }
}
