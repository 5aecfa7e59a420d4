/** API entries that belong to no other module. */
import { type NewExtensionAPI, registerExtensionAPI } from "./extension-api";
import { getExtsRuntime } from "./exts-runtime";

/** Methods and members of an extension's code that the client uses, by permission level. */
const HOOKS: readonly (readonly [level: number, names: readonly string[]])[] = [
  [0, ["onAttach", "onDetach", "onReady", "onOpenApp", "onActiveApp", "onCloseApp"]],
  [1, ["onUserLogin", "onUserLogout", "onUserStatusChange"]],
  [4, ["onSendChatMessages", "onReceiveChatMessages", "onRenderChatMessageContent"]],
  [
    5,
    [
      ...["urlInspectors", "getEntryUrl", "onRequestOpenApp", "createAppMenuItems"],
      ...["onAppMenuItemClick", "onRedirectInApp"],
      ...["onWebviewDomReady", "onWebviewTitleUpdated", "onWebviewDestroyed"],
    ],
  ],
  [6, ["MainView", "replaceViews"]],
];

const hookEntries: readonly NewExtensionAPI[] = HOOKS.flatMap(([level, names]) =>
  names.map((name) => ({ name: `ext.${name}`, type: "host" as const, level })),
);

/** Must be called once, before any code of an extension runs. */
export function registerExtensionAPIs(): void {
  registerExtensionAPI([
    ...hookEntries,
    {
      name: "ext.getExtension",
      level: 0,
      func() {
        return getExtsRuntime()?.exts.getExt(this.name)?.proxy;
      },
    },
  ]);
}
