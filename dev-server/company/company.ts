import { Chats } from "./chats";
import { Messages } from "./messages";
import { People } from "./people";
import type { CompanyPlan } from "./types";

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
