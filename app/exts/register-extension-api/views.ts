/** The client's own views, which extensions can use in theirs. */
import type chats from "@/views/chats/external";
import type common from "@/views/common/external";
import type contacts from "@/views/contacts/external";
import type exts from "@/views/exts/external";
import type index from "@/views/index/external";
import type login from "@/views/login/external";
import type main from "@/views/main/external";
import { adaptView } from "./adapt-view";
import { createLateEntry, draws, type LateAPI } from "./late-values";

/** "lib" is a module with the functions of a dialog or popover, or another object. */
type Kinds<Table> = Readonly<Record<keyof Table, "component" | "lib">>;

/** Permissions need the names of the views before their tables are loaded. */
const tables = {
  chats: {
    ChatAvatar: "component",
    ChatTipPopover: "lib",
    ChatChangeFontPopover: "lib",
    ChatTitle: "component",
    ChatCommittersSettingDialog: "lib",
    ChatView: "component",
    ChatCommittersSetting: "component",
    ChatsCache: "component",
    ChatCreateDialog: "lib",
    ChatsDndContainer: "component",
    ChatsHistoryDialog: "lib",
    ChatsHistory: "component",
    ChatHeader: "component",
    ChatHistory: "component",
    Index: "component",
    ChatInviteDialog: "lib",
    MenuSearchList: "component",
    MenuList: "component",
    ChatJoinPublic: "component",
    Menu: "component",
    ChatListItem: "component",
    MessageBroadcast: "component",
    ChatMessages: "component",
    MessageContentFile: "component",
    MessageContentMedia: "component",
    ChatSendbox: "component",
    MessageContentText: "component",
    ChatSidebarFiles: "component",
    MessageDivider: "component",
    ChatSidebarPeoples: "component",
    MessageListItem: "component",
    ChatSidebarProfile: "component",
    MessageList: "component",
    ChatSidebar: "component",
    MessagesPreviewDialog: "lib",
    ChatShareDialog: "lib",
  } satisfies Kinds<typeof chats>,
  common: {
    AboutDialog: "lib",
    MemberProfileDialog: "lib",
    About: "component",
    MemberProfile: "component",
    BuildInfo: "component",
    Routes: "lib",
    StatusDot: "component",
    EmojiPopover: "lib",
    UserChangePasswordDialog: "lib",
    UserListItem: "component",
    UserProfileDialog: "lib",
    HotkeySettingDialog: "lib",
    UserSettingDialog: "lib",
    MemberListItem: "component",
    UserSetting: "component",
    MemberList: "component",
    SelectPanel: "component",
    SelectPanelWithActions: "component",
    SelectDialog: "lib",
  } satisfies Kinds<typeof common>,
  index: { AppView: "component", Index: "component" } satisfies Kinds<typeof index>,
  login: {
    Form: "component",
    SwapUserDialog: "lib",
    Index: "component",
    SwapUser: "component",
  } satisfies Kinds<typeof login>,
  main: {
    Navbar: "component",
    CacheContainer: "component",
    Index: "component",
    AutoReconnectBar: "component",
  } satisfies Kinds<typeof main>,
  contacts: {
    ContactsHome: "component",
    ContactsView: "component",
    DeptsTree: "component",
    ContactsIndex: "component",
    GroupsMenu: "component",
    GroupsView: "component",
  } satisfies Kinds<typeof contacts>,
  exts: {
    AppExtensions: "component",
    ExtensionListItem: "component",
    AppFiles: "component",
    AppExtensionApi: "component",
    AppHome: "component",
    Index: "component",
    WebApp: "component",
    ExtensionDetail: "component",
  } satisfies Kinds<typeof exts>,
};

export type ViewTableName = keyof typeof tables;

/** Loads one of the tables. */
type LoadViews = (table: ViewTableName) => Promise<object>;

let loadViews: LoadViews | undefined;
const adaptedTables = new WeakMap<object, object>();

/** Called by the views, because nothing here may import them. */
export function provideViews(load: LoadViews): void {
  loadViews = load;
}

async function loadTable(name: ViewTableName): Promise<object> {
  const table = await loadViews?.(name);
  if (!table) throw new Error("This window has no views for extensions.");
  const adapted = adaptedTables.get(table) ?? Object(adaptView(name, table));
  adaptedTables.set(table, adapted);
  return adapted;
}

const createEntry = (api: Omit<LateAPI, "level" | "moduleName">) =>
  createLateEntry({ ...api, level: 6, moduleName: api.name.replaceAll(".", "/") });

const createTableEntries = (table: ViewTableName, kinds: Kinds<Record<string, unknown>>) => [
  createEntry({ name: `views.${table}`, type: "lib", ...draws, load: () => loadTable(table) }),
  ...Object.entries(kinds).map(([view, type]) =>
    createEntry({
      name: `views.${table}.${view}`,
      type,
      ...(type === "component" && draws),
      load: async () => Reflect.get(await loadTable(table), view),
    }),
  ),
];

export const createViewEntries = () =>
  (Object.keys(tables) as ViewTableName[]).flatMap((table) =>
    createTableEntries(table, tables[table]),
  );
