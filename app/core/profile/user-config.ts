import config from "@/config";
import { timeSequence } from "@/utils/fuid";
import { isRecord } from "@/utils/is-record";
import type { TimeUnit } from "@/utils/time-unit";
import { Settings, type SettingValues } from "./settings";
import type { CategorySetting, ChatFontSize, NoticeCondition } from "./user-default-config";

export type { SettingValues } from "./settings";
export type { CategorySetting, ChatFontSize, NoticeCondition } from "./user-default-config";

type Categories = Record<string, CategorySetting>;

/** Options for the next message in a group. */
export interface ChatBulletinSetting {
  readonly type: "bulletin" | "notice";
  readonly duration: number;
  readonly unit: TimeUnit;
}

/** Smaller values are list positions that were saved by older clients. */
const FIRST_SEQUENCE = 1e12;
/** Sorts built-in categories below those of the user. */
const BUILT_IN_OFFSET = 1e11;

const orderOf = ({ order = 0 }: CategorySetting): number => order;

/** Typed access to the settings. */
export class UserConfig extends Settings {
  getForExtension(name: string, key?: string, fallback?: unknown): unknown {
    const held = this.get(`EXTENSION::${name}`);
    const storage = isRecord(held) ? held : {};
    if (key === undefined) return storage;
    return (Object.hasOwn(storage, key) ? storage[key] : undefined) ?? fallback;
  }

  setForExtension(name: string, key: string | SettingValues, value?: unknown): void {
    const entries = typeof key === "string" ? { [key]: value } : key;
    const held = this.get(`EXTENSION::${name}`);
    this.set(`EXTENSION::${name}`, { ...(isRecord(held) ? held : {}), ...entries });
  }

  get autoReconnect(): boolean {
    return this.get("user.autoReconnect");
  }

  set autoReconnect(autoReconnect: boolean) {
    this.set("user.autoReconnect", autoReconnect);
  }

  get avatarPosition(): string {
    return this.get("ui.navbar.avatarPosition");
  }

  set avatarPosition(position: string) {
    this.set("ui.navbar.avatarPosition", position);
  }

  get lastChangeTime(): number {
    return this.get("lastChangeTime");
  }

  get showMessageTip(): boolean {
    return this.get("ui.chat.showMessageTip");
  }

  set showMessageTip(show: boolean) {
    this.set("ui.chat.showMessageTip", show);
  }

  /** Only saved for other clients. This client always sends emoticons in high resolution. */
  get sendHDEmoticon(): boolean {
    return true;
  }

  set sendHDEmoticon(send: boolean) {
    this.set("ui.chat.sendHDEmoticon", send);
  }

  get sendMarkdown(): boolean {
    return config.ui["chat.sendMarkdown"] && this.get("ui.chat.sendMarkdown");
  }

  set sendMarkdown(send: boolean) {
    if (config.ui["chat.sendMarkdown"]) this.set("ui.chat.sendMarkdown", send);
  }

  isChatSidebarShow(gid: string, fallback = false): boolean {
    return this.get(`temp.ui.chat.showSidebar.${gid}`, fallback);
  }

  setChatSidebarShow(gid: string, shown = false): void {
    this.set(`temp.ui.chat.showSidebar.${gid}`, shown, true);
  }

  getChatBulletinSetting(gid: string): ChatBulletinSetting | null {
    return this.get<ChatBulletinSetting | null>(`temp.im.chat.bulletinSetting.${gid}`, null);
  }

  setChatBulletinSetting(gid: string, setting: ChatBulletinSetting | null): void {
    this.set(`temp.im.chat.bulletinSetting.${gid}`, setting, true);
  }

  /** Id of the message that the next message replies to. */
  getChatReplyTo(gid: string): number | null {
    return this.get<number | null>(`temp.im.chat.replyTo.${gid}`, null);
  }

  setChatReplyTo(gid: string, message: number | null): void {
    this.set(`temp.im.chat.replyTo.${gid}`, message, true);
  }

  get showMeOnMenu(): boolean {
    return Boolean(this.get("ui.chat.menu.showMe"));
  }

  set showMeOnMenu(show: boolean) {
    this.set("ui.chat.menu.showMe", show);
  }

  /** Only saved for other clients. This client's emoji picker has no search. */
  get enableSearchInEmojiPicker(): boolean {
    return false;
  }

  set enableSearchInEmojiPicker(enable: boolean) {
    this.set("ui.chat.enableSearchInEmojiPicker", enable);
  }

  get enableWindowNotification(): boolean {
    return this.get("ui.notify.enableWindowNotification");
  }

  set enableWindowNotification(enable: boolean) {
    this.set("ui.notify.enableWindowNotification", enable);
  }

  get safeWindowNotification(): boolean {
    return this.get("ui.notify.safeWindowNotification");
  }

  set safeWindowNotification(safe: boolean) {
    this.set("ui.notify.safeWindowNotification", safe);
  }

  get windowNotificationCondition(): NoticeCondition {
    return this.get("ui.notify.windowNotificationCondition");
  }

  set windowNotificationCondition(condition: NoticeCondition) {
    this.set("ui.notify.windowNotificationCondition", condition);
  }

  get enableSound(): boolean {
    return this.get("ui.notify.enableSound");
  }

  set enableSound(enable: boolean) {
    this.set("ui.notify.enableSound", enable);
  }

  get playSoundCondition(): NoticeCondition {
    return this.get("ui.notify.playSoundCondition");
  }

  set playSoundCondition(condition: NoticeCondition) {
    this.set("ui.notify.playSoundCondition", condition);
  }

  get muteOnUserIsBusy(): boolean {
    return this.get("ui.notify.muteOnUserIsBusy");
  }

  set muteOnUserIsBusy(mute: boolean) {
    this.set("ui.notify.muteOnUserIsBusy", mute);
  }

  get flashTrayIcon(): boolean {
    return this.get("ui.notify.flashTrayIcon");
  }

  set flashTrayIcon(flash: boolean) {
    this.set("ui.notify.flashTrayIcon", flash);
  }

  get flashTrayIconCondition(): NoticeCondition {
    return this.get("ui.notify.flashTrayIconCondition");
  }

  set flashTrayIconCondition(condition: NoticeCondition) {
    this.set("ui.notify.flashTrayIconCondition", condition);
  }

  /** An installation's default settings can contain false for "none". */
  get captureScreenHotkey(): string {
    return this.get("shortcut.captureScreen") || "";
  }

  set captureScreenHotkey(hotkey: string) {
    this.set("shortcut.captureScreen", hotkey);
  }

  get focusWindowHotkey(): string {
    return this.get("shortcut.focusWindow") || "";
  }

  set focusWindowHotkey(hotkey: string) {
    this.set("shortcut.focusWindow", hotkey);
  }

  /** System-wide shortcuts by the command that they run. */
  get globalHotkeys(): Readonly<Record<"captureScreenHotkey" | "focusWindowHotkey", string>> {
    const { captureScreenHotkey, focusWindowHotkey } = this;
    return { captureScreenHotkey, focusWindowHotkey };
  }

  get sendMessageHotkey(): string {
    return this.get("shortcut.sendMessage");
  }

  set sendMessageHotkey(hotkey: string) {
    this.set("shortcut.sendMessage", hotkey);
  }

  get chatFontSize(): ChatFontSize {
    return this.get("ui.chat.fontSize");
  }

  set chatFontSize(fontSize: ChatFontSize) {
    this.set("ui.chat.fontSize", fontSize);
  }

  get appCloseOption(): "ask" | "minimize" | "close" {
    return this.get("ui.app.onClose");
  }

  set appCloseOption(option: "ask" | "minimize" | "close") {
    this.set("ui.app.onClose", option);
  }

  get removeFromTaskbarOnHide(): boolean {
    return this.get("ui.app.removeFromTaskbarOnHide");
  }

  set removeFromTaskbarOnHide(remove: boolean) {
    this.set("ui.app.removeFromTaskbarOnHide", remove);
  }

  get hideWindowOnBlur(): boolean {
    return this.get("ui.app.hideWindowOnBlur");
  }

  set hideWindowOnBlur(hide: boolean) {
    this.set("ui.app.hideWindowOnBlur", hide);
  }

  get hideWindowOnOpenAtLogin(): boolean {
    return this.get("ui.app.hideWindowOnOpenAtLogin");
  }

  set hideWindowOnOpenAtLogin(hide: boolean) {
    this.set("ui.app.hideWindowOnOpenAtLogin", hide);
  }

  get contactsGroupByType(): string {
    return this.get("ui.chat.contacts.groupBy");
  }

  set contactsGroupByType(type: string) {
    this.set("ui.chat.contacts.groupBy", type);
  }

  get contactsOrderRole(): Record<string, number> {
    return this.get("ui.chat.contacts.order.role");
  }

  set contactsOrderRole(order: Record<string, number>) {
    this.set("ui.chat.contacts.order.role", order);
  }

  get contactsCategories(): Categories {
    return this.get("ui.chat.contacts.categories");
  }

  set contactsCategories(categories: Categories) {
    this.set("ui.chat.contacts.categories", categories);
  }

  get contactsOrderDept(): Record<string, number> {
    return this.get("ui.chat.contacts.order.dept");
  }

  set contactsOrderDept(order: Record<string, number>) {
    this.set("ui.chat.contacts.order.dept", order);
  }

  get contactsDefaultCategoryName(): string {
    return this.get("ui.chat.contacts.category.default");
  }

  set contactsDefaultCategoryName(name: string) {
    this.set("ui.chat.contacts.category.default", name);
  }

  get groupsDefaultCategoryName(): string {
    return this.get("ui.chat.groups.category.default");
  }

  set groupsDefaultCategoryName(name: string) {
    this.set("ui.chat.groups.category.default", name);
  }

  /** Assigns a time-based order to categories that don't have one yet. */
  get groupsCategories(): Categories {
    const categories = this.get("ui.chat.groups.categories");
    if (Object.hasOwn(categories, "_hidden")) {
      Reflect.deleteProperty(categories, "_hidden");
      this.set("ui.chat.groups.categories", categories);
    }
    // Objects list names like "2024" first, regardless of the order in which they were added.
    const entries = Object.entries(categories).sort(([, a], [, b]) => orderOf(a) - orderOf(b));
    for (const [name, category] of entries) {
      // The default category comes first until the user moves it.
      const isFirst = name === "" && category.order === 1;
      if (isFirst || orderOf(category) >= FIRST_SEQUENCE) continue;
      category.order = timeSequence() + (name.startsWith("_") ? BUILT_IN_OFFSET : 0);
    }
    return categories;
  }

  set groupsCategories(categories: Categories) {
    this.set("ui.chat.groups.categories", categories);
  }

  get chatGroupStates(): Record<string, unknown> {
    return this.get<Record<string, unknown>>("ui.chat.list.group.states", {});
  }

  set chatGroupStates(states: Record<string, unknown>) {
    this.set("ui.chat.list.group.states", states);
  }

  /** Returns whether a group of a chat list is collapsed or has another saved state. */
  getChatMenuGroupState(list: string, groupType: string, group: string): boolean {
    return Boolean(this.chatGroupStates[`${list}.${groupType}.${group}`]);
  }

  setChatMenuGroupState(list: string, groupType: string, group: string, state: unknown): void {
    const { [`${list}.${groupType}.${group}`]: _, ...others } = this.chatGroupStates;
    this.chatGroupStates = state ? { ...others, [`${list}.${groupType}.${group}`]: state } : others;
  }

  /** Only saved for other clients. This client doesn't watch the clipboard. */
  get listenClipboardImage(): boolean {
    return false;
  }

  set listenClipboardImage(listen: boolean) {
    this.set("ui.chat.listenClipboardImage", listen);
  }

  get sendTypingStatus(): boolean {
    return this.get("ui.chat.sendTypingStatus");
  }

  set sendTypingStatus(send: boolean) {
    this.set("ui.chat.sendTypingStatus", send);
  }

  /** The update that the user has skipped. */
  get skippedVersion(): string | undefined {
    return this.get<string | undefined>("local.skippedVersion", undefined);
  }

  set skippedVersion(version: string | undefined) {
    this.set("local.skippedVersion", version);
  }

  /** Names of extensions, with true for disabled ones. */
  get extsState(): Record<string, boolean> {
    return this.get<Record<string, boolean>>("extsState", {});
  }

  addExtStateToConfig({ name, disabled }: { name: string; disabled: boolean }): void {
    this.set("extsState", { ...this.extsState, [name]: disabled });
  }

  get botMode(): string {
    return this.get("temp.bot.mode", "command");
  }

  set botMode(mode: string) {
    this.set("temp.bot.mode", mode, true);
  }

  get firstTimeConferenceTip(): boolean {
    return this.get("ui.chat.firstTimeConferenceTip", true);
  }

  set firstTimeConferenceTip(show: boolean) {
    this.set("ui.chat.firstTimeConferenceTip", show);
  }
}
