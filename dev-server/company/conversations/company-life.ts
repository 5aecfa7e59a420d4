/*
 * Supplies the chats of everyday company life as plain data: notices, leisure groups, customers,
 * branch offices and two groups for trying out files and automatic replies. The helpers from
 * "written" turn a sender, an age in minutes and a content into a message, and each chat collects
 * its messages in "written", the oldest first. A larger number therefore means an earlier message,
 * and a new one belongs where the ages keep falling. The samples and the names of the forwarded
 * contract come from other modules, so those messages change along with them.
 */
import type { ChatLine } from "@dev-server/company/chat-list";
import { SAMPLES } from "@dev-server/company/samples";
import {
  attach,
  emoji,
  file,
  forwardFile,
  link,
  markdown,
  picture,
  say,
} from "@dev-server/company/written";
import { CONTRACTS, FRAMEWORK_CONTRACT } from "./archives";

/**
 * "answers" counts places back in the same list. In "日本支社連絡" the 2 skips the memo file and reaches
 * the sentence that announces it; in "Design" the 1 of lea reaches the picture just above. A
 * message inserted between an answer and its target makes the answer point elsewhere. The samples
 * are sent one minute apart after the introduction at 1590: the first is 1580 minutes old, the
 * third 1578. The forwarded contract repeats the group, file name and sender used in the archives,
 * and all three have to stay in step. Chats without "written" have no messages spelled out here.
 */
export const COMPANY_LIFE: readonly ChatLine[] = [
  {
    type: "system",
    name: "全体成员",
    picture: "city",
    with: ["admin"],
    speakers: "$ADMINS",
    earlier: 60,
    marks: { mia: { unread: 1 } },
    written: [
      markdown(
        "admin",
        2890,
        "各位同事好，**下周五起放假三天**。\n\n值班表见附件，有调整请联系人事。",
        { until: 10_080 },
      ),
      file(
        "admin",
        2889,
        "值班表.csv",
        "text/csv",
        "日期,值班,电话\n周五,吴磊,8014\n周六,邓超然,8050\n周日,Ben O’Connor,8039\n",
      ),
      markdown("admin", 66, "今天 17:30 消防演练，听到铃声请走最近的楼梯。", {
        until: 300,
        data: { type: "notice" },
      }),
    ],
  },
  {
    name: "周末徒步 🥾",
    with: ["jonas", "tom", "mia", "emma", "ouyang.ruoxi", "peng.fei", "anna"],
    public: true,
    picture: "hills",
    earlier: 430,
    marks: { mia: { star: true } },
    written: [
      picture("jonas", 5760, "ridge.png", "hills", 1600, 1067),
      say("emma", 5750, "What a view! Was that the northern trail?", { answers: 1 }),
      say("jonas", 5741, "Yes, about four hours up. Bring more water than you think.", {
        answers: 1,
      }),
      say("ouyang.ruoxi", 1300, "这周六去吗？天气预报说晴天 ☀️"),
      emoji("tom", 1290, ":heart:"),
      say("tom", 1289, "Count me in. 7:30 at the station?"),
    ],
  },
  {
    name: "Design",
    picture: "desk",
    with: ["lea", "mia", "ouyang.ruoxi", "olena", "lu.xiaoxiao", "mateo", "xu.jing"],
    language: "en",
    earlier: 1250,
    written: [
      say("olena", 460, "New icons for the sidebar. Two sizes, same line weight."),
      picture("olena", 459, "sidebar.png", "screen", 1280, 860),
      say("lea", 431, "Lovely. The third one reads as “archive” to me, is that what you want?", {
        answers: 1,
      }),
      say("olena", 425, "No! Good catch, I’ll turn the arrow around.", { answers: 1 }),
      picture("mateo", 210, "poster.png", "city", 900, 1350),
      say("mateo", 209, "And the poster for the autumn meeting, second try."),
      say("lu.xiaoxiao", 175, "好看！标题可以再大一点。"),
    ],
  },
  {
    name: "市场与客户",
    picture: "chart",
    with: ["emma", "mia", "gao.yuan", "amira", "tanaka", "sofia", "maximiliane", "peng.fei"],
    earlier: 980,
    marks: { mia: { unread: 4 } },
    written: [
      say("amira", 900, "مرحباً، وصل طلب جديد من العميل في دبي: ٤٥ مستخدماً."),
      say("amira", 899, "(New order from Dubai: 45 people, they start next month.)"),
      forwardFile("mia", 880, FRAMEWORK_CONTRACT, CONTRACTS, "gao.yuan"),
      say("tanaka", 610, "お疲れさまです。大阪のお客様から見積依頼をいただきました。", {
        forwarded: "yamamoto",
      }),
      file(
        "maximiliane",
        240,
        "Angebot für die Hohenstein-Wartenbergische Porzellanmanufaktur – überarbeitete Fassung vom Donnerstag.txt",
        "text/plain",
        "Angebot\n\n45 Arbeitsplätze\nEinrichtung vor Ort\nWartung für zwölf Monate\n",
      ),
      say("emma", 120, "Great week, everybody. Numbers are up again:"),
      picture("emma", 119, "week.png", "chart", 1200, 700),
    ],
  },
  {
    name: "午饭吃什么",
    letters: [":ramen:", "#E0B751"],
    with: ["peng.fei", "mia", "he.xin", "cao.ying", "li", "guliya", "tang.wei"],
    earlier: 3100,
    marks: { mia: { hide: true } },
    written: [say("cao.ying", 9800, "楼下那家拉面重新开张了。"), say("li", 9790, "走！")],
  },
  {
    name: "年会筹备",
    with: ["ma.wenli", "mia", "guliya", "cao.ying"],
    dismissed: 30,
    earlier: 340,
  },
  {
    name: "读书会",
    letters: [":books:", "#A2E051"],
    with: ["guliya", "xu.jing", "grace", "shen.mo"],
    public: true,
    earlier: 210,
    written: [say("guliya", 4100, "这个月读散文，欢迎大家加入。")],
  },
  {
    name: "Một nhóm có tên rất dài để thử xem danh sách trò chuyện hiển thị thế nào khi không đủ chỗ",
    letters: ["Hà Nội", "#E05151"],
    with: ["nguyen.lan", "mia", "tran.minh", "le.duc", "noor"],
    language: "vi",
    earlier: 160,
    written: [
      say("le.duc", 2700, "Máy chủ Hà Nội đã nâng cấp xong."),
      link("noor", 2650, "https://example.com/vn/status"),
    ],
  },
  {
    name: "日本支社連絡",
    letters: ["日本", "#E05177"],
    with: ["tanaka", "mia", "sato", "suzuki", "yamamoto", "yuki"],
    language: "ja",
    earlier: 640,
    written: [
      say("yamamoto", 1500, "来週の展示会の資料を共有します。"),
      file(
        "yamamoto",
        1499,
        "展示会メモ.txt",
        "text/plain",
        "日時：水曜日 10:00\n場所：東京\n持ち物：名刺、デモ機\n",
      ),
      say("suzuki", 1480, "ありがとうございます！当日はデモを担当します。", { answers: 2 }),
    ],
  },
  {
    name: "文件样本",
    with: ["robin", "mia", "tom", "admin"],
    letters: [":card_box:", "#37C3A4"],
    earlier: 0,
    written: [
      say("robin", 1590, "One file of each kind. Ask me for any of them by its name, like “pdf”."),
      ...SAMPLES.map((sample, at) => attach("robin", 1580 - at, sample.file)),
    ],
  },
  {
    name: "Ask us (auto-reply)",
    letters: [":robot:", "#7C51E0"],
    with: ["robin", "mia", "tom", "admin", "lea", "xiaohe", "yuki"],
    public: true,
    earlier: 0,
    written: [
      say(
        "robin",
        1400,
        "We three answer by ourselves. Write anything, or ask for a picture, a file or code. “later” gets an answer in a minute.",
      ),
      say("xiaohe", 1399, "发“图片”“文件”或“代码”试试；说“稍后”，一分钟后回复。"),
    ],
  },
];
