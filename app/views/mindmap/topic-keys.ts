/**
 * Keyboard navigation in a mind map: arrow keys move between topics, Enter and Space expand or
 * collapse one.
 */
import type MindElixir from "mind-elixir";
import type { Topic } from "mind-elixir";

const OWN_TOPIC = ":scope > .me-parent > .me-tpc";
const CHILD_TOPIC = ":scope > .me-children > .me-wrapper > .me-parent > .me-tpc";

const find = (from: Element | null | undefined, selector: string): Topic | null =>
  from?.querySelector<Topic>(selector) ?? null;

const branchOf = (topic: Element): Element | null => topic.closest(".me-wrapper");

/** Returns whether a topic belongs to a branch on the left side. */
const growsLeft = (topic: Element): boolean => topic.closest(".me-main")?.matches(".lhs") ?? false;

const findParent = (map: Element, topic: Element): Topic | null =>
  find(branchOf(topic)?.parentElement?.closest(".me-wrapper"), OWN_TOPIC) ??
  find(map, ".me-root > .me-tpc");

function findNeighbour(map: Element, topic: Topic, key: string): Topic | null {
  const branch = branchOf(topic);
  if (key === "ArrowUp") return find(branch?.previousElementSibling, OWN_TOPIC);
  if (key === "ArrowDown") return find(branch?.nextElementSibling, OWN_TOPIC);
  const isLeft = key === "ArrowLeft";
  if (!branch)
    return find(map.querySelector(`.${isLeft ? "lhs" : "rhs"} > .me-wrapper`), OWN_TOPIC);
  return growsLeft(topic) === isLeft ? find(branch, CHILD_TOPIC) : findParent(map, topic);
}

const CURRENT = "current-topic";

/** Marks the current topic for screen readers. */
export function announceTopic({ container, currentNode: topic }: MindElixir): void {
  if (!topic) return;
  document.getElementById(CURRENT)?.removeAttribute("id");
  topic.id = CURRENT;
  topic.role = "treeitem";
  const { children = [], expanded } = topic.nodeObj;
  topic.ariaExpanded = children.length > 0 ? String(expanded !== false) : null;
  container.setAttribute("aria-activedescendant", CURRENT);
}

export function handleTopicKey(mind: MindElixir, event: KeyboardEvent): void {
  const { key } = event;
  const { map, currentNode: topic } = mind;
  const isToggle = key === "Enter" || key === " ";
  if (!isToggle && !/^Arrow(?:Up|Down|Left|Right)$/.test(key)) return;
  event.preventDefault();
  if (!topic) mind.selectNode(find(map, ".me-root > .me-tpc") as Topic);
  else if (isToggle) {
    mind.expandNode(topic);
    announceTopic(mind);
  } else {
    const next = findNeighbour(map, topic, key);
    if (next) mind.selectNode(next);
  }
}
