/** The client's controls and helper modules. */
import type uiComponents from "@/components";
import type utils from "@/utils";
import { createLateEntry, draws } from "./late-values";
import { store } from "./store";

type Names<Table> = Readonly<Record<keyof Table, true>>;

const components: Names<typeof uiComponents> = {
  AppAvatar: true,
  Display: true,
  Modal: true,
  Pager: true,
  Avatar: true,
  HotkeyInputControl: true,
  Popover: true,
  Button: true,
  Icon: true,
  SearchControl: true,
  Checkbox: true,
  SelectBox: true,
  ClickOutsideWrapper: true,
  ImageViewer: true,
  Spinner: true,
  ContextMenu: true,
  TabPane: true,
  DisplayContainer: true,
  InputControl: true,
  Tabs: true,
  DisplayLayer: true,
  Messager: true,
};

const helpers: Names<typeof utils> = {
  color: true,
  markdown: true,
  dateHelper: true,
  store: true,
  pinyin: true,
  stringHelper: true,
  Plain: true,
  htmlHelper: true,
  skin: true,
  promise: true,
  Image: true,
  version: true,
};

export const createComponentEntries = () =>
  Object.keys(components).map((name) =>
    createLateEntry({
      name: `components.${name}`,
      type: "component",
      level: 6,
      moduleName: `components/${name}`,
      ...draws,
      load: async () => Reflect.get((await import("@/components")).default, name),
    }),
  );

export const createHelperEntries = () =>
  Object.keys(helpers).map((name) =>
    createLateEntry({
      name: `utils.${name}`,
      type: "lib",
      level: 5,
      moduleName: `utils/${name}`,
      load: async () =>
        name === "store" ? store : Reflect.get((await import("@/utils")).default, name),
    }),
  );
