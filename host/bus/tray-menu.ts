/** The menu of a tray icon, offered to the desktop's panel (com.canonical.dbusmenu). */
import type { MenuItemView } from "@host/menu-view";
import type { SessionBus } from "./session-bus";

const interfaceName = "com.canonical.dbusmenu";
export const trayMenuPath = "/Menu";

/**
 * An entry of a{sv}: the value is a variant, written as its signature and its content.
 */
type Property = [name: string, value: [signature: string, value: unknown]];
/**
 * Each child is wrapped in a variant with its own signature, because a D-Bus signature can't refer
 * to itself and so can't describe a tree of any depth.
 */
type Node = [id: number, properties: Property[], children: [signature: string, node: Node][]];

/** Only lists properties that differ from their defaults. */
export function describeItem(item: MenuItemView): Property[] {
  if (item.kind === "separator") return [["type", ["s", "separator"]]];
  const toggles = { checkbox: "checkmark", radio: "radio" } as const;
  const toggle = item.kind === "checkbox" || item.kind === "radio" ? toggles[item.kind] : null;
  const properties: (Property | false)[] = [
    // A single underscore would mark the access key.
    ["label", ["s", item.label.replaceAll("_", "__")]],
    !item.isEnabled && ["enabled", ["b", false]],
    toggle !== null && ["toggle-type", ["s", toggle]],
    toggle !== null && ["toggle-state", ["i", item.isChecked ? 1 : 0]],
    item.items.length > 0 && ["children-display", ["s", "submenu"]],
  ];
  // Drops the entries whose condition failed. An enabled, checked checkbox "a_b" without children
  // keeps three: label "a__b", toggle-type "checkmark" and toggle-state 1.
  return properties.filter((property) => property !== false);
}

const top = 0;

export class TrayMenu {
  /**
   * Rises with each new list of items, so that a panel can tell whether the layout it holds is
   * outdated.
   */
  #revision = 1;
  #items: MenuItemView[] = [];

  /** Items are identified by their command; 0 is the menu itself. */
  constructor(
    private readonly bus: SessionBus,
    choose: (command: number) => void,
  ) {
    const handleEvent = (id: number, kind: string) => {
      // Panels also report events such as hovering or opening, which need no reaction.
      if (kind === "clicked") choose(id);
    };
    // Searches submenus too. An empty list of ids stands for every item, as the protocol defines
    // it for GetGroupProperties.
    const findAll = (ids: number[]) =>
      [...this.#walk(this.#items)].filter(
        ({ command }) => ids.length === 0 || ids.includes(command),
      );
    bus.offer(
      trayMenuPath,
      {
        Version: 3,
        TextDirection: "ltr",
        Status: "normal",
        IconThemePath: [],
        // The panel also sends a depth and a list of property names. Both are ignored, and it gets
        // the full subtree with each property that describeItem lists.
        GetLayout: (parent: number) => [this.#revision, this.#describe(parent)],
        GetGroupProperties: (ids: number[]) =>
          findAll(ids).map((item) => [item.command, describeItem(item)]),
        // An unknown id and a property at its default both end in the error: an enabled item, for
        // example, has no "enabled" entry.
        GetProperty: (id: number, name: string) => {
          const [item] = findAll([id]);
          const property = item && describeItem(item).find(([known]) => known === name);
          return property?.[1] ?? new Error(`There is no property ${name}.`);
        },
        Event: handleEvent,
        EventGroup: (events: [number, string][]) => {
          for (const [id, kind] of events) handleEvent(id, kind);
          return [];
        },
        // False means that the panel needn't fetch the layout again before it opens the menu;
        // setItems has already announced each change.
        AboutToShow: () => false,
        AboutToShowGroup: () => [[], []],
      },
      {
        name: interfaceName,
        methods: {
          GetLayout: ["iias", "u(ia{sv}av)"],
          GetGroupProperties: ["aias", "a(ia{sv})"],
          GetProperty: ["is", "v"],
          Event: ["isvu", ""],
          EventGroup: ["a(isvu)", "ai"],
          AboutToShow: ["i", "b"],
          AboutToShowGroup: ["ai", "aiai"],
        },
        signals: { LayoutUpdated: ["ui"], ItemsPropertiesUpdated: ["a(ia{sv})a(ias)"] },
        properties: { Version: "u", TextDirection: "s", Status: "s", IconThemePath: "as" },
      },
    );
  }

  /**
   * The items are replaced before the signal, because the panel answers it with GetLayout. The
   * first call announces revision 2, and the parent 0 marks the whole menu as changed.
   */
  setItems(items: MenuItemView[]): void {
    this.#items = items;
    this.bus.tell(trayMenuPath, interfaceName, "LayoutUpdated", "ui", ++this.#revision, top);
  }

  /**
   * Yields a parent before its children: item 1 with a child 2, followed by item 3, gives 1, 2, 3.
   */
  *#walk(items: MenuItemView[]): Generator<MenuItemView> {
    for (const item of items) {
      yield item;
      yield* this.#walk(item.items);
    }
  }

  #describe(parent: number): Node {
    // Calls itself for the children, so the result holds all levels below the given item.
    const describe = (id: number, properties: Property[], items: MenuItemView[]): Node => [
      id,
      properties,
      items.map((item) => ["(ia{sv}av)", describe(item.command, describeItem(item), item.items)]),
    ];
    // No item found, as for parent 0, leads to the root node with the whole menu below it.
    const item = [...this.#walk(this.#items)].find(({ command }) => command === parent);
    return item
      ? describe(parent, describeItem(item), item.items)
      : describe(top, [["children-display", ["s", "submenu"]]], this.#items);
  }
}
