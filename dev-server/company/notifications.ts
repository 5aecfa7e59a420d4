/**
 * Notifications for Mia from other systems of the company. `ago` is in minutes before the start.
 * "{server}" stands for the server's address.
 */
export interface NotificationLine {
  /**
   * A larger number is further in the past; the list runs from the oldest to the newest.
   */
  ago: number;
  /**
   * Several notifications can share a sender, and then repeat the same id and name.
   */
  sender: { id: string; name: string };
  title: string;
  subtitle?: string;
  /**
   * Text, partly with Markdown, or the JSON of `describeItems` in the entries that have a
   * `contentType`.
   */
  content: string;
  contentType?: string;
  /**
   * Left out where there is no single page to open, as for the notification about three tasks.
   */
  url?: string;
  /** More about the items of the project management. */
  parentType?: "product" | "execution";
  /**
   * The heading above the items, with `headSubTitle` for a part of it. Both are set only together
   * with `parentType`.
   */
  headTitle?: string;
  headSubTitle?: string;
  extra?: string;
  /**
   * Buttons with a target each; the one in the list opens the same page as `url`.
   */
  actions?: readonly { label: string; url: string; icon?: string }[];
}

/**
 * Keeps the placeholder for the address, so links made from it need the replacement too. Item 128
 * gets the `cardURL` "{server}backend/projects/128.html", and its id is the string "128" because
 * object keys are strings.
 */
const PROJECTS = "{server}backend/projects/";

/** Items of the project management, by their number. */
const describeItems = (names: Readonly<Record<number, string>>): string =>
  JSON.stringify(
    Object.entries(names).map(([id, name]) => ({ id, name, cardURL: `${PROJECTS}${id}.html` })),
  );

export const NOTIFICATIONS: readonly NotificationLine[] = [
  {
    ago: 1380,
    sender: { id: "calendar", name: "日程" },
    title: "明天 15:00 产品演示",
    subtitle: "三楼会议室",
    content: "参加者：刘一帆、赵敏、林米娅",
  },
  {
    ago: 320,
    sender: { id: "kanvo", name: "Kanvo" },
    title: "孙倩 创建了需求",
    content: describeItems({ 128: "按部门筛选联系人" }),
    contentType: "kanvo-story-opened",
    url: `${PROJECTS}128.html`,
    ...{ parentType: "product", headTitle: "Tavrix", headSubTitle: "通讯录" },
  },
  {
    ago: 190,
    sender: { id: "kanvo", name: "Kanvo" },
    title: "赵敏 assigned 3 tasks to you",
    content: describeItems({
      311: "Update the release notes",
      312: "检查安装包签名",
      313: "Thank the testers",
    }),
    contentType: "kanvo-task-assigned",
    ...{ parentType: "execution", headTitle: "Tavrix 8.2" },
  },
  {
    ago: 90,
    sender: { id: "kanvo", name: "Kanvo" },
    title: "Jonas Weber needs to know more",
    content: describeItems({ 97: "Dark colours for printed reports" }),
    contentType: "kanvo-story-reviewed",
    url: `${PROJECTS}97.html`,
    ...{ parentType: "product", headTitle: "Tavrix", headSubTitle: "Reports", extra: "Clarify,2" },
  },
  {
    ago: 75,
    sender: { id: "builds", name: "Builds" },
    title: "8.2.0-rc.3 is ready",
    content: "All **1,204** checks passed in 6 minutes.",
    url: "https://example.com/builds/3121",
    actions: [{ label: "Open", url: "https://example.com/builds/3121", icon: "mdi-open-in-new" }],
  },
  {
    ago: 22,
    sender: { id: "reviews", name: "Reviews" },
    title: "Jonas Weber 请你评审",
    content: "`use-visible-rows.ts`：修正标题里的错别字",
    url: "https://example.com/merge-requests/2857",
  },
];
