/** Members of an extension's code that the client calls or reads, by permission level. */
const LEVELS: Readonly<Record<number, readonly string[]>> = {
  0: ["onAttach", "onDetach", "onReady", "onOpenApp", "onActiveApp", "onCloseApp"],
  1: ["onUserLogin", "onUserLogout", "onUserStatusChange"],
  4: ["onSendChatMessages", "onReceiveChatMessages", "onRenderChatMessageContent"],
  5: [
    "urlInspectors",
    "getEntryUrl",
    "onRequestOpenApp",
    "createAppMenuItems",
    "onAppMenuItemClick",
    "onRedirectInApp",
    "onWebviewDomReady",
    "onWebviewTitleUpdated",
    "onWebviewDestroyed",
  ],
  6: ["MainView", "replaceViews"],
};

export const hooks = Object.entries(LEVELS).flatMap(([level, names]) =>
  names.map((name) => ({ name: `ext.${name}`, type: "host" as const, level })),
);
