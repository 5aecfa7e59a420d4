/*
 * Expands a compact table into chat lines once, when the module loads. Each row gives a name, an
 * owner and a number for `others`, while `earlier` and `quiet` are worked out from the row's
 * place, so the chats differ without being written out in full. The optional fourth column is
 * spread last and therefore wins over a computed field of the same name.
 */
import type { ChatLine } from "@dev-server/company/chat-list";

/**
 * `archived` in `more` does double duty: it reaches the chat line as it is and also sets `quiet`.
 */
type Row = readonly [name: string, owner: string, others: number, more?: Partial<ChatLine>];

/**
 * The order counts, since a row inserted in the middle moves all later places and so changes their
 * `earlier` and `quiet`. Place 9 gets `earlier` 20 + 333 % 160 = 33 and, being archived, `quiet`
 * 45 instead of 117 % 60 = 57.
 */
const ROWS: readonly Row[] = [
  ["全体销售", "emma", 300, { letters: ["销售", "#E05151"] }],
  ["Customer support", "sofia", 120, { public: true, letters: ["CS", "#37C3A4"] }],
  ["离职交接", "old.xie", 14],
  ["华东客户", "gao.yuan", 24],
  ["华南客户", "lin.chenghan", 19],
  ["Key accounts Europe", "maximiliane", 11],
  ["招聘", "ma.wenli", 9],
  ["面试安排", "guliya", 7],
  ["Release train", "chen.siyuan", 41, { letters: [":rocket:", "#7C51E0"] }],
  ["数据库升级", "sun.qian", 13, { archived: 45 }],
  ["机房搬迁", "wu.lei", 22, { archived: 400 }],
  ["官网改版", "xu.jing", 12, { archived: 210 }],
  ["Trade fair Osaka", "tanaka", 8, { archived: 90 }],
  ["Năm mới", "le.duc", 17, { archived: 320 }],
  ["羽毛球", "peng.fei", 28, { public: true, letters: [":badminton:", "#E09A51"] }],
  ["Running club", "jonas", 16, { public: true }],
  ["二手交易", "cao.ying", 64, { public: true, letters: ["二手", "#E05177"] }],
  ["Board games", "lucas", 10, { public: true }],
  ["租房互助", "he.xin", 37, { public: true }],
  ["Parents", "anna", 21, { public: true }],
  ["安全响应", "deng.chao", 6, { speakers: "$ADMINS" }],
  ["On call", "ben", 9],
  ["容量规划", "zhou.hao", 5],
  ["搜索改进", "song.yu", 7],
  ["Billing", "dmitri", 8],
  ["Accessibility", "priya", 6],
  ["翻译校对", "yamamoto", 12],
  ["图标与插画", "olena", 5, { picture: "desk" }],
  ["用户访谈", "cao.ying", 9],
  ["Quarterly numbers", "grace", 4, { picture: "chart" }],
  ["法务咨询", "guliya", 6],
  ["采购", "ma.wenli", 11],
  ["会议室改造", "li", 8],
  ["Hà Nội office", "tran.minh", 26],
  ["Dubai launch", "amira", 15],
  ["API 合作伙伴", "shen.mo", 13],
  ["旧版客户", "yusuf", 18],
  ["Beta testers", "irina", 33, { public: true }],
  ["年度审计", "wang.jianguo", 5],
  ["应急演练", "wu.lei", 44],
];

/** Groups that only the administration shows to those who log in. */
export const OTHER_GROUPS: readonly ChatLine[] = ROWS.map(([name, owner, others, more], place) => ({
  name,
  // Somebody who has left the company still owns a group, but isn't in it.
  with: owner === "old.xie" ? ["zhou.hao"] : [owner],
  owner,
  others,
  earlier: 20 + ((place * 37) % 160),
  quiet: more?.archived ?? (place * 13) % 60,
  ...more,
}));
