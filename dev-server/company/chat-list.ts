import type { TalkLanguage } from "./talk";
import type { ChatType, Marks } from "./types";
import { code, emoji, markdown, say, type WrittenMessage } from "./written";

/** A chat as it is written down; what is left out is the ordinary case. */
export interface ChatLine {
  /** Only groups have one. */
  name?: string;
  type?: ChatType;
  /** Accounts or ids; the first one made the chat. */
  with?: readonly (string | number)[];
  owner?: string;
  admins?: readonly string[];
  speakers?: "$ALL" | "$ADMINS" | readonly string[];
  public?: true;
  adminInvite?: true;
  /** Days ago. */
  archived?: number;
  dismissed?: number;
  merged?: number;
  mergedFrom?: readonly string[];
  avatar?: unknown;
  language?: TalkLanguage;
  /** How many computed messages come before the written ones. */
  earlier?: number;
  written?: readonly WrittenMessage[];
  /** Places of pinned messages among the written ones. */
  pinned?: readonly number[];
  marks?: Readonly<Record<string, Partial<Marks> & { unread?: number }>>;
  hostile?: true;
}

export const CHATS: readonly ChatLine[] = [
  {
    name: "客户端研发组",
    with: ["zhao.min", "mia", "tom", "liu.yifan", "jonas", "he.xin", "luo.cheng", "chen.siyuan"],
    admins: ["chen.siyuan"],
    earlier: 4200,
    marks: { mia: { star: true, unread: 2 } },
    pinned: [0],
    written: [
      markdown(
        "zhao.min",
        190,
        "## 8.2 发布计划\n\n1. 周三冻结代码\n2. 周四回归测试\n3. **周五上午发布**",
      ),
      say("mia", 184, "消息列表的改动今天能合并，还差一条测试。"),
      code("tom", 95, "typescript", "visible.ts", "const visible = rows.slice(first, last + 1);"),
      say("tom", 94, "{mia} 这样滚动时只算看得见的行，帮我看看？"),
      say("zhao.min", 12, "下午的演示用哪个版本？"),
      emoji("liu.yifan", 9, ":rocket:"),
    ],
  },
  {
    type: "system",
    name: "全体成员",
    earlier: 60,
    written: [say("ma.wenli", 2000, "欢迎新同事！")],
  },
  {
    with: ["mia", "tom"],
    language: "en",
    earlier: 380,
    marks: { mia: { unread: 1 } },
    written: [say("tom", 31, "Coffee in ten minutes?")],
  },
  { with: ["mia", "mia"], earlier: 0, written: [say("mia", 4000, "报销单：周五之前交")] },
  {
    with: ["mia", "robin"],
    earlier: 0,
    language: "en",
    written: [
      say(
        "robin",
        45,
        "Hi Mia, I answer by myself. Write me anything, or ask for a picture, a file or code.",
      ),
    ],
  },
  { with: ["mia", "admin"], earlier: 12 },
  { with: ["mia", "lea"], earlier: 90, language: "en" },
  { name: "Weekend hiking", with: ["tom", "jonas"], public: true, language: "en", earlier: 150 },
];
