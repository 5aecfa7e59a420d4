/** Parses FreeMind files and converts them for the mind map renderer. */
import fuid from "@/utils/fuid";

interface FreeMindNode {
  readonly attr: {
    readonly id: string | undefined;
    readonly created: string | undefined;
    readonly modified: string | undefined;
    readonly folded: boolean;
    readonly text: string | undefined;
    readonly position: string | undefined;
    readonly hGap: string | undefined;
    readonly vShift: string | undefined;
  };
  readonly node: readonly FreeMindNode[];
  /** Formatted text without its formatting. */
  readonly richContent?: string;
}

export interface FreeMindTree {
  readonly map: {
    readonly attr: { readonly version: string | undefined };
    readonly node: FreeMindNode;
  };
}

export interface MapNode {
  readonly topic: string;
  readonly id: string;
  readonly root?: true;
  readonly expanded?: false;
  readonly children: MapNode[];
}

const isNode = ({ tagName }: Element): boolean => tagName === "node";

/** Notes and details are ignored, although they use the same element as the node's text. */
const isOwnText = (element: Element): boolean =>
  element.tagName === "richcontent" && (element.getAttribute("TYPE") ?? "NODE") === "NODE";

/** Only keeps line breaks between paragraphs, because the files are indented. */
const readText = (element: Element | undefined): string | undefined =>
  element?.firstElementChild?.textContent
    .split("\n")
    .map((line) => line.trim())
    .filter(Boolean)
    .join("\n");

function readNode(element: Element): FreeMindNode {
  const read = (name: string) => element.getAttribute(name) ?? undefined;
  const children = [...element.children];
  const richContent = readText(children.findLast(isOwnText));
  return {
    attr: {
      id: read("ID"),
      created: read("CREATED"),
      modified: read("MODIFIED"),
      folded: Boolean(read("FOLDED")),
      text: read("TEXT"),
      position: read("POSITION"),
      hGap: read("HGAP"),
      vShift: read("VSHIFT"),
    },
    node: children.filter(isNode).map(readNode),
    ...(richContent !== undefined && { richContent }),
  };
}

/**
 * Without namespaces, no element has styles, which the browser can need hours to read. A document
 * type could add them, so it makes the file invalid.
 */
const NAMESPACE = /(<!(?=DOCTYPE)|\sxmlns(?::[^\s=]*)?\s*=\s*["'])/g;

/** Throws if the file is invalid or incomplete. */
export function freemindXmlToObj(xml: string): FreeMindTree {
  const page = new DOMParser().parseFromString(xml.replace(NAMESPACE, "$1x"), "text/xml");
  const { documentElement: map } = page;
  const root = [...map.children].find(isNode);
  if (!root || page.querySelector("parsererror")) throw new Error("Invalid FreeMind XML");
  return {
    map: { attr: { version: map.getAttribute("version") ?? undefined }, node: readNode(root) },
  };
}

const prepareNode = ({ attr, richContent, node }: FreeMindNode): MapNode => ({
  topic: attr.text || richContent || "",
  id: attr.id || fuid(),
  children: node.map(prepareNode),
  expanded: false,
});

/** Converts a map for the renderer. Only the root and its children are expanded. */
export function freemindObjToMindMapData({ map }: FreeMindTree): { readonly nodeData: MapNode } {
  const { expanded: _, ...root } = prepareNode(map.node);
  return { nodeData: { ...root, root: true } };
}
