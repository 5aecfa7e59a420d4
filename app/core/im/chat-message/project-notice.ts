/** Reads notifications of the project management product. */
import { isRecord } from "@/utils/is-record";
import { parseValue } from "@/utils/parse-value";
import type { NotificationMessage } from "./notification-message";

/** What the reader has to do with the items. */
export type Task = "review" | "process" | "view";

export interface ProjectItem {
  readonly id: string;
  readonly name: string;
  /** Address of the item's page. */
  readonly url: string;
}

export interface ProjectNotice {
  readonly task: Task;
  readonly title: string;
  /** Address of the only item, outside of the card. */
  readonly url: string;
  /** The product or project with its part, such as "Shop/Payment". */
  readonly place: string;
  readonly icon: string;
  readonly items: readonly ProjectItem[];
}

const REVIEWED_OBJECTS = ["story", "feedback"];
const REVIEWED_ACTIONS = ["opened", "changed", "frombug", "fromfeedback"];

/** @param kind such as "kanvo-story-opened" */
export function findTask(kind: string, extra: string): Task {
  const [, object = "", action = ""] = kind.toLowerCase().split("-");
  const [result = ""] = extra.toLowerCase().split(",");
  if (REVIEWED_OBJECTS.includes(object) && REVIEWED_ACTIONS.includes(action)) return "review";
  const isReturned = action === "reviewed" && result.trim() === "clarify";
  return action === "assigned" || isReturned ? "process" : "view";
}

const textOf = (value: unknown): string =>
  typeof value === "string" || typeof value === "number" ? String(value) : "";

const parse = (value: unknown): unknown => (typeof value === "string" ? parseValue(value) : value);

const readItem = ({ id, name, cardURL }: Record<string, unknown>): ProjectItem => ({
  id: textOf(id),
  name: textOf(name),
  url: textOf(cardURL),
});

export const isProjectNotice = ({ contentType, objectContent }: NotificationMessage): boolean =>
  [contentType, objectContent?.contentType].some((kind) => String(kind).startsWith("kanvo-"));

/** The content has the items, alone or together with the facts about them. */
export function readProjectNotice(message: NotificationMessage): ProjectNotice {
  const content = parse(message.content);
  const isWrapped = isRecord(content) && "content" in content;
  const facts = { ...message.notification, ...(isWrapped && content) };
  const kinds = [message.contentType, facts.contentType].map(textOf);
  const items = [isWrapped ? parse(content.content) : content].flat().filter(isRecord);
  return {
    task: findTask(kinds.find((kind) => kind.startsWith("kanvo-")) ?? "", textOf(facts.extra)),
    title: message.title,
    url: textOf(facts.url),
    place: [facts.headTitle, facts.headSubTitle].map(textOf).filter(Boolean).join("/"),
    icon: facts.parentType === "product" ? "icon-kv-product" : "icon-kv-run",
    items: items.map(readItem),
  };
}

/** Returns the address of an item's page in the form of a card. */
export const toCardAddress = (url: string): string =>
  `${url}${url.includes("?") ? "&" : "?"}display=card&isNotice=1`;
