/*
 * Supplies the chats of the developers, testers and server people as plain data, with long texts
 * kept in constants above the list. Messages come from the helpers of "written", which take a
 * sender, an age in minutes and a content, and they are listed from old to new. The client team's
 * chat is the only one with two parts: a "beginning" almost three years back, and the recent
 * messages in "written". Several messages refer to others by their place or to chats by name, so
 * the order of messages and the spelling of names carry meaning.
 */
import type { ChatLine } from "@dev-server/company/chat-list";
import { code, emoji, file, link, markdown, picture, say } from "@dev-server/company/written";

/**
 * Sent as the text of a code message; nothing here runs it. The snippet adds up row heights and
 * searches the sums by halving. Heights 40, 60 and 50 give tops 0, 40, 100 and 150; a scroll
 * position of 99 finds place 1, and 100 finds place 2. Its search rounds the middle up because
 * "low = middle" would otherwise loop forever once two places are left. The text sits in a
 * template literal, so a backtick or a dollar sign with a brace added to it must be escaped.
 */
const VIRTUAL_LIST = `import { useMemo, useRef, useState } from "react";

interface Row {
  id: number;
  height: number;
}

/** Which rows of a long list are on the screen, and how far they are pushed down. */
export function useVisibleRows(rows: readonly Row[], viewHeight: number, margin = 6) {
  const [scrollTop, setScrollTop] = useState(0);
  const list = useRef<HTMLDivElement>(null);

  const tops = useMemo(() => {
    const result = [0];
    for (const row of rows) result.push((result.at(-1) ?? 0) + row.height);
    return result;
  }, [rows]);

  const first = Math.max(0, search(tops, scrollTop) - margin);
  const last = Math.min(rows.length, search(tops, scrollTop + viewHeight) + margin);

  return {
    list,
    rows: rows.slice(first, last),
    offset: tops[first] ?? 0,
    total: tops.at(-1) ?? 0,
    onScroll: () => setScrollTop(list.current?.scrollTop ?? 0),
  };
}

/** The last place whose value is not above the wanted one. */
function search(values: readonly number[], wanted: number): number {
  let low = 0;
  let high = values.length - 1;
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if ((values[middle] ?? 0) <= wanted) low = middle;
    else high = middle - 1;
  }
  return low;
}`;

/**
 * Content of the Markdown file that zhao.min sends 96 minutes before the start. The answer by
 * jonas speaks of a typo in "the second list", so the text should keep at least two lists.
 */
const RELEASE_NOTES = `# 8.2 发布说明

## 新功能
- 消息列表可以流畅滚动到一年前的消息
- 截图后可以直接添加箭头和马赛克

## 修复
- 断网重连后不再重复提醒
- 修正日文输入法下回车误发送的问题
`;

/**
 * In minutes, the unit of message ages. FIRST_DAY is thus 1,569,600, and subtracting from it moves
 * forward in time: FIRST_DAY - 42 is 42 minutes after the first message of the chat, not before
 * it.
 */
const DAY = 1440;
/** Almost three years ago. */
const FIRST_DAY = 1090 * DAY;

/**
 * Becomes the text file he.xin sends 88 minutes into the first day. The name of the parrot is
 * spelled the same way here and in four of the messages below; keep it so, since a search for that
 * word is the way to this day.
 */
const FOUND = `寻主启事 / FOUND

绿色鹦鹉一只，会说 “Pistachio”。
One green parrot. Says “Pistachio”, and little else.

4 楼客户端组 / 4th floor, client team
`;

/** Nobody mentions this day again: only a search or a patient reader finds it. */
const BEGINNING = [
  say("chen.siyuan", FIRST_DAY, "客户端组今天正式成立，欢迎大家！"),
  say("zhao.min", FIRST_DAY - 42, "第一天就有状况：窗台上落了一只绿鹦鹉，怎么也不肯走。"),
  picture("zhao.min", FIRST_DAY - 43, "窗台.png", "parrot", 1200, 900),
  say("tom", FIRST_DAY - 47, "It answers to “Pistachio”. I asked twice."),
  say("jonas", FIRST_DAY - 49, "Then Pistachio is our first user. Does it like the login page?", {
    answers: 1,
  }),
  say("liu.yifan", FIRST_DAY - 61, "已经问过动物救助站，他们下午过来看看。"),
  file("he.xin", FIRST_DAY - 88, "寻主启事.txt", "text/plain", FOUND),
  say("he.xin", FIRST_DAY - 89, "启事写好了，楼下也贴了一张。"),
  say("luo.cheng", FIRST_DAY - 130, "Pistachio 刚学会了说“编译失败”……"),
  say("mia", FIRST_DAY - 171, "主人找到了！就住在隔壁楼。"),
  say("zhao.min", FIRST_DAY - 205, "Pistachio is home again, and its owner brought us a cake 🍰"),
  say("chen.siyuan", FIRST_DAY - 212, "好了，现在真的开始写代码吧。"),
];

/**
 * Places and names tie these entries together. "pinned" holds places counted from zero: in "发布公告"
 * the 1 means the second announcement, the one about 8.2. "answers" counts back from the message
 * itself: the 2 of luo.cheng skips one reply and reaches the release plan, and the 2 of jonas
 * reaches the release notes file, not the remark after it. Inserting or removing a message shifts
 * such targets. "移动端" names "安卓适配" in "mergedFrom", so renaming the merged chat needs a change in
 * both entries. Names in braces, like {mia}, are accounts and not display names.
 */
export const DEVELOPMENT: readonly ChatLine[] = [
  {
    name: "客户端研发组",
    letters: ["研发", "#7C51E0"],
    with: ["zhao.min", "mia", "tom", "liu.yifan", "jonas", "he.xin", "luo.cheng", "chen.siyuan"],
    admins: ["chen.siyuan"],
    beginning: BEGINNING,
    earlier: 4200,
    marks: { mia: { star: true, unread: 3 } },
    pinned: [0, 7],
    written: [
      markdown(
        "zhao.min",
        1510,
        "## 8.2 发布计划\n\n| 日期 | 内容 | 负责人 |\n| --- | --- | --- |\n| 周三 | 冻结代码 | {liu.yifan} |\n| 周四 | 回归测试 | {huang.ting} |\n| 周五 | **发布** | {wu.lei} |\n\n> 冻结之后只合并修复，新功能请等 8.3。",
      ),
      say("liu.yifan", 1498, "收到 👍 周三晚上八点准时冻结。"),
      say("luo.cheng", 1495, "截图标注那个分支还差一点，能赶上吗？", { answers: 2 }),
      say("zhao.min", 1490, "周二下班前能合并就赶得上，不行就放到 8.3。", { answers: 1 }),
      say("mia", 1487, "我可以帮忙看代码，有需要随时叫我。", { answers: 1 }),
      say(
        "tom",
        320,
        "Morning! I finally found out why scrolling stutters in chats with many pictures.",
      ),
      picture("tom", 318, "profile.png", "chart", 1200, 700),
      code("tom", 315, "typescript", "use-visible-rows.ts", VIRTUAL_LIST),
      say(
        "tom",
        313,
        "{mia} the list now only measures what is on the screen. Could you try it with your largest chat?",
      ),
      say("mia", 281, "一万条消息，滚动很顺。对比之前：", { answers: 1 }),
      picture("mia", 280, "滚动对比.png", "screen", 1440, 900),
      emoji("jonas", 276, ":tada:"),
      say("he.xin", 190, "这条发错群了", { recalled: true }),
      file("zhao.min", 96, "8.2 发布说明.md", "text/markdown", RELEASE_NOTES),
      say("zhao.min", 95, "发布说明初稿，大家看看有没有遗漏。"),
      say("jonas", 41, "One typo in the second list, otherwise ready from my side.", {
        answers: 2,
      }),
      say("liu.yifan", 14, "{mia} 下午三点的演示用哪个版本？"),
      link("zhao.min", 8, "https://example.com/releases/8.2"),
      say("zhao.min", 7, "用这个，昨晚构建的。"),
    ],
  },
  {
    name: "服务端值班",
    letters: ["值班", "#E05151"],
    with: ["sun.qian", "mia", "wu.lei", "zhou.hao", "dmitri", "lucas", "tang.wei", "ben"],
    earlier: 1800,
    marks: { mia: { mute: true, unread: 12 } },
    written: [
      say("ben", 700, "Disk on node 3 is at 81 %, cleaning up old snapshots."),
      code(
        "ben",
        698,
        "bash",
        "",
        "df -h /var/lib/chat | tail -1\nfind /srv/snapshots -mtime +30 -delete",
      ),
      say("dmitri", 640, "Готово, место освободилось: 54 %."),
      say("wu.lei", 500, "今晚 23:00 升级数据库，预计影响两分钟。", { until: 240 }),
      say("sun.qian", 130, "刚才的告警是误报，阈值已经调整。"),
      picture("sun.qian", 129, "延迟.png", "chart", 1100, 620),
      say("lucas", 52, "I’ll take over until six."),
      say("tang.wei", 33, "收到，交接记录在文档里。"),
    ],
  },
  {
    name: "代码评审",
    letters: ["CR", "#37C3A4"],
    with: ["jonas", "mia", "tom", "sun.qian", "song.yu", "nguyen.lan", "tran.minh", "priya"],
    earlier: 2600,
    language: "en",
    written: [
      link("nguyen.lan", 410, "https://example.com/merge-requests/2841"),
      say(
        "nguyen.lan",
        409,
        "Small one: dates in the search results now follow the user’s language.",
      ),
      code(
        "mia",
        380,
        "diff",
        "format-date.ts",
        '-  return date.toLocaleString("en");\n+  return new Intl.DateTimeFormat(lang, { dateStyle: "medium" }).format(date);',
      ),
      say("mia", 379, "Nice. Maybe keep one formatter per language, creating them is slow.", {
        answers: 2,
      }),
      say("nguyen.lan", 350, "Good point, done.", { answers: 1 }),
      emoji("mia", 344, ":thumbsup:"),
      say("priya", 60, "Merged, thank you both!"),
    ],
  },
  {
    name: "发布公告",
    letters: [":rocket:", "#66ADFF"],
    with: [
      "chen.siyuan",
      "mia",
      "tom",
      "zhao.min",
      "sun.qian",
      "huang.ting",
      "xu.jing",
      "lea",
      "robin",
    ],
    speakers: "$ADMINS",
    admins: ["zhao.min"],
    earlier: 24,
    written: [
      markdown("zhao.min", 9000, "**8.1.3 已发布**：修复通知声音重复播放。", { until: -3000 }),
      markdown("zhao.min", 180, "**本周五 18:00 发布 8.2**，发布期间服务不中断。", { until: 4320 }),
    ],
    pinned: [1],
  },
  {
    name: "架构讨论",
    picture: "plan",
    with: ["chen.siyuan", "mia", "shen.mo", "sun.qian", "zhao.min", "dmitri", "grace"],
    speakers: ["chen.siyuan", "shen.mo", "sun.qian"],
    earlier: 310,
    written: [
      picture("shen.mo", 3000, "消息流转.png", "plan", 1400, 900),
      markdown(
        "shen.mo",
        2995,
        "两个方案：\n\n1. 按会话分片，读写都在一处\n2. 按时间分片，归档更简单\n\n我倾向**第一个**，理由在文档里。",
      ),
      say("sun.qian", 2960, "同意第一个，热点会话再单独处理。", { answers: 1 }),
    ],
  },
  {
    name: "测试与质量",
    letters: ["QA", "#E051DE"],
    with: ["huang.ting", "mia", "irina", "priya", "pham.thao", "robin", "feng.xue"],
    adminInvite: true,
    earlier: 900,
    marks: { mia: { category: "工作" } },
    written: [
      say("irina", 820, "Проверила вход по LDAP на трёх системах, всё работает."),
      file(
        "huang.ting",
        610,
        "回归测试.csv",
        "text/csv",
        "用例,结果,备注\n登录,通过,\n断线重连,通过,\n大文件上传,失败,超过 2 GB 时无提示\n搜索,通过,\n",
      ),
      say("huang.ting", 608, "还剩一条失败：大文件上传。{mia} 能看一下吗？"),
      say("mia", 590, "看到了，超过限制时没有提示，今天修。", { answers: 1 }),
      say("pham.thao", 300, "Mình kiểm tra lại bản mới rồi, ổn hết nhé!"),
    ],
  },
  {
    name: "旧版迁移（已完成）",
    with: ["zhao.min", "mia", "tom", "zhou.hao"],
    archived: 120,
    earlier: 860,
  },
  { name: "安卓适配", with: ["mia", "he.xin", "luo.cheng"], merged: 40, earlier: 240 },
  {
    name: "移动端",
    letters: ["移动", "#E09A51"],
    with: ["he.xin", "mia", "luo.cheng", "suzuki"],
    mergedFrom: ["安卓适配"],
    earlier: 520,
    written: [say("he.xin", 2100, "两个群合并了，以后都在这里讨论。")],
  },
];
