/**
 * Draws long lists of topics as far as they can be seen. The renderer needs seconds for thousands of
 * topics, and all windows wait for it.
 */
import type MindElixir from "mind-elixir";
import type { NodeObj, Topic } from "mind-elixir";

/** More topics than fit into a large window. */
const STEP = 100;

/** Topics that aren't drawn yet are stored as `metadata`, which the renderer ignores. */
type LongNode = NodeObj<NodeObj[]>;

/** Keeps the first topics of each list. The branches of the root form a list on each side. */
export function shortenLists(node: NodeObj): LongNode {
  const lengths = new Map<unknown, number>();
  const children: NodeObj[] = [];
  const metadata: NodeObj[] = [];
  for (const child of node.children ?? []) {
    const length = lengths.get(child.direction) ?? 0;
    lengths.set(child.direction, length + 1);
    (length < STEP ? children : metadata).push(shortenLists(child));
  }
  return { ...node, children, metadata };
}

/** Draws the next topics when the end of a list comes near the visible part of the map. */
export function growLists(mind: MindElixir): void {
  const findNode = (list: Element): LongNode =>
    list.closest(".me-wrapper")?.querySelector<Topic>(".me-tpc")?.nodeObj ?? mind.nodeData;

  const findMissing = (list: Element): readonly NodeObj[] => {
    const first = list.firstElementChild?.querySelector<Topic>(".me-tpc");
    const { metadata = [] } = findNode(list);
    return metadata.filter(({ direction }) => direction === first?.nodeObj.direction);
  };

  const drawMore = (list: Element): void => {
    const node = findNode(list);
    const added = new Set(findMissing(list).slice(0, STEP));
    node.children?.push(...added);
    node.metadata = node.metadata?.filter((one) => !added.has(one)) ?? [];
    list.append(...Array.from(added, (one) => mind.createWrapper(one).grp));
  };

  /** The two sides of the map are centred beside each other, so they grow together. */
  const grow = (end: Element): void => {
    if (end.nextElementSibling) return;
    const inner = end.closest(".me-children");
    const before = end.getBoundingClientRect();
    for (const list of inner ? [inner] : mind.map.querySelectorAll(".me-main")) drawMore(list);
    mind.linkDiv();
    const after = end.getBoundingClientRect();
    mind.move(before.left - after.left, before.top - after.top);
  };

  const observer = new IntersectionObserver(
    (entries) => {
      for (const { isIntersecting, target } of entries) if (isIntersecting) grow(target);
    },
    { root: mind.container, rootMargin: "100%" },
  );
  mind.disposable.push(() => observer.disconnect());
  mind.bus.addListener("linkDiv", () => {
    observer.disconnect();
    for (const list of mind.map.querySelectorAll(".me-main, .me-children")) {
      const { lastElementChild: last } = list;
      if (last && findMissing(list).length > 0) observer.observe(last);
    }
  });
}
