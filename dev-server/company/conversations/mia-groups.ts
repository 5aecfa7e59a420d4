/*
 * Supplies further groups with Mia as plain data, the messages listed from old to new with ages in
 * minutes. Two groups share the name "项目周会" and differ in members and messages, so a name alone
 * does not identify a chat. One group takes its members from the list of people, another its
 * messages from the generated files.
 */
import type { ChatLine } from "@dev-server/company/chat-list";
import { PEOPLE } from "@dev-server/company/people-list";
import { file, forwardFile, markdown, say } from "@dev-server/company/written";
import { CONTRACTS, FRAMEWORK_CONTRACT } from "./archives";

/**
 * Follows the list of people: a new person joins the large group by itself, and one marked as
 * deleted drops out.
 */
const PREPARED = PEOPLE.filter((person) => !person.deleted).map(({ account }) => account);

const TOPICS = ["合同", "报价单", "Minutes", "客户名单", "Inventory"];

/** One file a day: enough to fill several pages of a list of files. */
const FILES = Array.from({ length: 25 }, (_, place) => {
  // Five topics over 25 files: each topic comes up five times.
  const topic = TOPICS[place % TOPICS.length];
  const number = String(place + 1).padStart(2, "0");
  const text = `id,name\n${number},${topic}\n`;
  // The first file is 36,060 minutes old, the last 1,500, so the list runs from old to new. The 25
  // must match the length above.
  return file("xu.jing", 60 + (25 - place) * 1440, `${topic} ${number}.csv`, "text/csv", text);
});

/** Groups in which Mia has something to say: she owns most of them. */
export const MIA_GROUPS: readonly ChatLine[] = [
  {
    name: "项目周会",
    with: ["mia", "tom", "zhao.min", "xu.jing", "olena"],
    letters: ["周会", "#7C51E0"],
    earlier: 140,
    written: [
      markdown("mia", 4310, "本周议题：\n\n1. 8.2 的剩余问题\n2. 新版引导页\n3. 下周的客户演示"),
      say("xu.jing", 4302, "引导页的文案我明天给。", { answers: 1 }),
      forwardFile("mia", 4290, FRAMEWORK_CONTRACT, CONTRACTS, "gao.yuan"),
    ],
  },
  {
    name: "项目周会",
    with: ["mia", "he.xin", "luo.cheng", "huang.ting", "suzuki"],
    earlier: 60,
    written: [say("he.xin", 7200, "移动端的周会以后单独开，大家没意见吧？")],
  },
  {
    name: "新人问答",
    with: ["mia", "feng.xue", "noor", "ann.lee", "sam", "song.yu"],
    public: true,
    letters: [":seedling:", "#37C3A4"],
    earlier: 90,
    written: [
      say("ann.lee", 3300, "Where do I find the holiday calendar?"),
      say("mia", 3290, "In the handbook, under “Working here”. Welcome, Ann!", { answers: 1 }),
    ],
  },
  {
    name: "工具与脚本",
    with: ["liu.yifan", "mia", "dmitri", "lucas", "tang.wei", "tran.minh"],
    admins: ["mia"],
    letters: [":wrench:", "#E09A51"],
    earlier: 220,
    written: [say("liu.yifan", 2800, "构建脚本换成了新的，旧的月底删除。")],
  },
  {
    name: "茶水间",
    with: ["ma.wenli", ...PREPARED],
    others: 500,
    letters: [":tea:", "#E05177"],
    earlier: 700,
    written: [say("ma.wenli", 1600, "冰箱周五下班前清空，写上名字的除外。")],
  },
  {
    name: "资料共享",
    with: ["xu.jing", "mia", "gao.yuan", "emma", "peng.fei"],
    letters: [":open_file_folder:", "#66ADFF"],
    earlier: 30,
    written: FILES,
  },
];
