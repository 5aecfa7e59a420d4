/**
 * Draws context menus in the page. Elements keep the focus, so that commands such as "Paste" apply
 * to the right field.
 */
import { lookRules } from "@host/look";
import type { MenuItemView } from "@host/menu-view";
import { host } from "./ipc-renderer";

interface Place {
  x: number;
  y: number;
}

const style = `
:host { all: initial; color-scheme: inherit; position: fixed; inset: 0; display: block; overflow: hidden; cursor: default; ${lookRules} }
.ground { position: absolute; inset: 0; }
.menu {
  position: absolute; box-sizing: border-box; min-width: 120px; max-width: 320px; padding: 4px;
  max-height: 100%; overflow-y: auto; border-radius: 8px; background: var(--own-surface-raised);
  box-shadow: 0 0 0 1px var(--own-line), 0 2px 4px #00000014, 0 8px 20px #00000026;
}
.item { display: flex; align-items: center; height: 28px; padding: 0 8px; border-radius: 5px; }
.item.active { background: var(--own-hover); }
.item.disabled { color: var(--own-text-muted); opacity: 0.7; }
.mark { flex: none; width: 20px; color: var(--own-accent-text); }
.label { flex: 1 1 auto; overflow: hidden; white-space: nowrap; text-overflow: ellipsis; }
.shortcut { flex: none; margin-left: 24px; color: var(--own-text-muted); font-size: 12px; }
.separator { height: 1px; margin: 4px 8px; background: var(--own-line); }
`;

function create(className: string, ...children: (Node | string)[]): HTMLElement {
  const element = document.createElement("div");
  element.className = className;
  element.append(...children);
  return element;
}

const canBeChosen = ({ kind, isEnabled }: MenuItemView) => kind !== "separator" && isEnabled;

/** One level of the menu. */
class MenuPanel {
  readonly element = create("menu");
  readonly #rows: HTMLElement[];
  #active = -1;

  constructor(readonly items: MenuItemView[]) {
    const hasMarks = items.some(({ kind }) => kind === "checkbox" || kind === "radio");
    this.#rows = items.map((item) => {
      if (item.kind === "separator") return create("separator");
      const row = create(`item${item.isEnabled ? "" : " disabled"}`);
      if (hasMarks) row.append(create("mark", item.isChecked ? "✓" : ""));
      row.append(create("label", item.label));
      const hint = item.kind === "submenu" ? "›" : item.shortcut;
      if (hint) row.append(create("shortcut", hint));
      return row;
    });
    this.element.role = "menu";
    this.element.append(...this.#rows);
  }

  get active(): MenuItemView | undefined {
    return this.items[this.#active];
  }

  get activeRow(): HTMLElement | undefined {
    return this.#rows[this.#active];
  }

  findRow(target: EventTarget | null): number {
    return this.#rows.findIndex((row) => target instanceof Node && row.contains(target));
  }

  activate(index: number): void {
    const item = this.items[index];
    this.activeRow?.classList.remove("active");
    this.#active = item && canBeChosen(item) ? index : -1;
    this.activeRow?.classList.add("active");
    this.activeRow?.scrollIntoView({ block: "nearest" });
  }

  /** Selects the next enabled item and wraps around at the ends. */
  step(by: 1 | -1): void {
    const { length } = this.items;
    const start = this.#active < 0 && by < 0 ? length : this.#active;
    for (let count = 1; count <= length; count++) {
      const index = (start + by * count + length * 2) % length;
      const item = this.items[index];
      if (!item || !canBeChosen(item)) continue;
      this.activate(index);
      return;
    }
  }

  /** Places the panel beside a point, or on its other side if there isn't enough space. */
  place({ x, y }: Place, otherSide = x): void {
    const { offsetWidth: width, offsetHeight: height, style: own } = this.element;
    const left = x + width <= innerWidth ? x : otherSide - width;
    own.left = `${Math.max(0, Math.min(left, innerWidth - width))}px`;
    own.top = `${Math.max(0, y + height <= innerHeight ? y : Math.max(y - height, innerHeight - height))}px`;
  }
}

/** Keys only reach this page while no frame inside it has the focus. */
function takeFocusFromFrame(layer: HTMLElement): { isFrame: boolean; giveBack(): void } {
  const { activeElement } = document;
  const isFrame = activeElement?.matches("iframe, webview-frame") ?? false;
  if (isFrame) {
    layer.tabIndex = -1;
    layer.focus({ preventScroll: true });
  }
  return {
    isFrame,
    giveBack: () => {
      if (isFrame && activeElement instanceof HTMLElement)
        activeElement.focus({ preventScroll: true });
    },
  };
}

function showMenu(
  items: MenuItemView[],
  place: Place,
  close: (command: number | null, isFromFrame: boolean) => void,
) {
  const layer = document.createElement("div");
  const root = layer.attachShadow({ mode: "closed" });
  // Takes the clicks beside the menu: the root doesn't receive events of the layer itself.
  root.append(
    Object.assign(document.createElement("style"), { textContent: style }),
    create("ground"),
  );
  // On a zoomed page, the menu keeps its size and the coordinates of the window.
  layer.style.zoom = String(1 / document.documentElement.currentCSSZoom);
  layer.style.setProperty("app-region", "no-drag");
  const panels: MenuPanel[] = [];
  const listening = new AbortController();

  const open = (content: MenuItemView[], at: Place, otherSide?: number) => {
    const panel = new MenuPanel(content);
    panels.push(panel);
    root.append(panel.element);
    panel.place(at, otherSide);
    return panel;
  };
  const closeAbove = (panel: MenuPanel) => {
    while (panels.length > 0 && panels.at(-1) !== panel) panels.pop()?.element.remove();
  };
  const finish = (command: number | null) => {
    listening.abort();
    focus.giveBack();
    layer.remove();
    close(command, focus.isFrame);
  };
  const openSubmenu = (panel: MenuPanel) => {
    closeAbove(panel);
    const { active, activeRow } = panel;
    if (active?.kind !== "submenu" || !activeRow) return null;
    const { left, right, top } = activeRow.getBoundingClientRect();
    return open(active.items, { x: right, y: top - 4 }, left);
  };
  const choose = (panel: MenuPanel) => {
    const { active } = panel;
    if (active?.kind === "submenu") openSubmenu(panel)?.step(1);
    else if (active) finish(active.command);
  };

  const handleKey = (event: KeyboardEvent) => {
    const panel = panels.at(-1);
    if (!panel) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    const below = panels.at(-2);
    if (event.key === "ArrowDown") panel.step(1);
    else if (event.key === "ArrowUp") panel.step(-1);
    else if (event.key === "Enter" || event.key === " ") choose(panel);
    else if (event.key === "ArrowRight") openSubmenu(panel)?.step(1);
    else if (event.key === "ArrowLeft" && below) closeAbove(below);
    else if (event.key === "Escape") below ? closeAbove(below) : finish(null);
  };
  const findPanel = (event: Event) =>
    panels.find(({ element }) => element.contains(event.target as Node));

  const { signal } = listening;
  window.addEventListener("keydown", handleKey, { capture: true, signal });
  window.addEventListener("blur", () => finish(null), { signal });
  window.addEventListener("resize", () => finish(null), { signal });
  // The page must not react to the pointer while the menu is open.
  for (const name of ["pointerdown", "mousedown", "mouseup", "click", "contextmenu", "wheel"])
    root.addEventListener(name, (event) => {
      event.stopPropagation();
      // Cancelling "pointerdown" would also suppress "mousedown".
      if (name !== "wheel" && name !== "pointerdown") event.preventDefault();
    });
  root.addEventListener("mousedown", (event) => {
    if (!findPanel(event)) finish(null);
  });
  root.addEventListener("mousemove", (event) => {
    const panel = findPanel(event);
    const index = panel?.findRow(event.target) ?? -1;
    if (!panel || panel.items[index] === panel.active) return;
    panel.activate(index);
    openSubmenu(panel);
  });
  root.addEventListener("click", (event) => {
    const panel = findPanel(event);
    if (panel) choose(panel);
  });

  document.body.append(layer);
  // A popover is in the top layer, above the page's own dialogs.
  layer.popover = "manual";
  layer.showPopover();
  const focus = takeFocusFromFrame(layer);
  open(items, place);
  return () => finish(null);
}

export function drawMenus(): void {
  let pointer: Place = { x: 0, y: 0 };
  let closeLast: () => void = () => {};
  window.addEventListener(
    "contextmenu",
    ({ clientX, clientY }) => {
      pointer = { x: clientX, y: clientY };
    },
    { capture: true },
  );
  host.on("menu-place", (_, screenX: number, screenY: number, zoom: number) => {
    pointer = { x: (screenX - window.screenX) / zoom, y: (screenY - window.screenY) / zoom };
  });
  host.on("show-menu", (_, id: number, items: MenuItemView[], place: Place | null) => {
    closeLast();
    closeLast = showMenu(items, place ?? pointer, (command, isFromFrame) => {
      closeLast = () => {};
      host.send("menu-closed", id, command, isFromFrame);
    });
  });
}
