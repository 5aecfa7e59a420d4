/** API of the context menu registry for extensions. */
import {
  type CallingExtension,
  getExtensionRuntime,
  hasExtensionPermission,
  refuseExtension,
  registerExtensionAPI,
} from "@/utils/extension-runtime";
import { fromExtension, toExtension } from "@/utils/extension-view";
import {
  addContextMenuCreator,
  type ContextMenuCreator,
  type ContextMenuItem,
  getContextMenuCreator,
  type MenuContext,
  type MenuEvent,
  removeContextMenuCreator,
  resolveMenuNames,
  showContextMenu,
} from ".";

/** Adds the extension's label, and passes restricted events to the handlers. */
function formatItem(extension: CallingExtension, item: ContextMenuItem): ContextMenuItem {
  const record = getExtensionRuntime()?.exts.getExt(extension.name);
  const formatted: ContextMenuItem = record?.formatContextMenuItem?.({ ...item }) ?? item;
  const { click, onClick, contextMenu } = formatted;
  const view = (value: unknown) => toExtension(extension.name, value);
  /** A menu doesn't close after a click that throws an error. */
  const guard =
    (handler: CallableFunction) =>
    (...args: readonly unknown[]): unknown => {
      try {
        // The event is the last argument in menus, and the only one in the send box's toolbar.
        return Reflect.apply(handler, undefined, args.map(view));
      } catch (error) {
        console.error(`A menu item of the extension "${extension.name}" has failed.`, error);
        return undefined;
      }
    };
  return {
    ...formatted,
    ...(click && { click: guard(click) }),
    ...(onClick && { onClick: guard(onClick) }),
    ...(typeof contextMenu === "function" && { contextMenu: guard(contextMenu) }),
  };
}

type Create = NonNullable<ContextMenuCreator["create"]>;

/** Returns no items if the extension fails, so that the client's own remain. */
const guardCreate =
  (extension: CallingExtension, create: Create): Create =>
  (context) => {
    try {
      const items = Reflect.apply(create, undefined, [toExtension(extension.name, context)]);
      return [items ?? []].flat();
    } catch (error) {
      console.error(`The extension "${extension.name}" can't create its menu items.`, error);
      return [];
    }
  };

function addCreatorForExtension(
  extension: CallingExtension,
  target: unknown,
  source: Create | ContextMenuCreator["items"],
): string {
  const details = { contextNamesOrAliasName: target };
  if (typeof target !== "string") {
    const message = 'Param "contextNamesOrAliasName" must be a string.';
    throw refuseExtension(extension.name, message, details);
  }
  const names = resolveMenuNames(target);
  for (const name of names) {
    const api = `contextmenu.addContextMenuCreator.${name}`;
    if (hasExtensionPermission(extension.name, api)) continue;
    const message = `Call extension api "${api}" failed, because the extension "${extension.name}" has not permission to access the api.`;
    throw refuseExtension(extension.name, message, details);
  }
  const items = typeof source === "function" ? guardCreate(extension, source) : source;
  return addContextMenuCreator(new Set(names), items, {
    extension: extension.name,
    formatter: (item) => formatItem(extension, item),
  });
}

registerExtensionAPI({
  name: "contextmenu.addContextMenuCreator",
  level: 5,
  func(target: unknown, source: Create | ContextMenuCreator["items"]) {
    return addCreatorForExtension({ name: this.name }, target, source);
  },
});

registerExtensionAPI({
  name: "contextmenu.showContextMenu",
  level: 4,
  func: (name: string, context: MenuContext | MenuEvent) =>
    showContextMenu(name, Object(fromExtension(context))),
});

registerExtensionAPI({
  name: "contextmenu.removeContextMenuCreator",
  level: 0,
  func(id: string) {
    return getContextMenuCreator(id)?.extension === this.name && removeContextMenuCreator(id);
  },
});
