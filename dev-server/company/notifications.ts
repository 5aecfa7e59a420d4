/**
 * Notifications for Mia from other systems of the company. `ago` is in minutes before the start.
 */
export interface NotificationLine {
  ago: number;
  sender: { id: string; name: string };
  title: string;
  subtitle?: string;
  content: string;
  url?: string;
  actions?: readonly { label: string; url: string; icon?: string }[];
}

export const NOTIFICATIONS: readonly NotificationLine[] = [
  {
    ago: 1380,
    sender: { id: "calendar", name: "日程" },
    title: "明天 15:00 产品演示",
    subtitle: "三楼会议室",
    content: "参加者：刘一帆、赵敏、林米娅",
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
