/*
 * Holds the prepared chats between two people, and one with the bot, as plain data. Members are
 * named by account, and many entries carry written messages made by the imported helpers, listed
 * with falling numbers in the second argument. `Messages` turns such a line into a full message
 * and looks up its sender with `People.idOfWritten`, which throws for an account that the people
 * list doesn't have. An account renamed there must therefore be renamed here too; only `BOT` is
 * exempt, as it becomes user 0.
 */
import type { ChatLine } from "@dev-server/company/chat-list";
import {
  BOT,
  code,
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
 * `answers` is subtracted from the index of its own message, so a line inserted between an answer
 * and its target makes the answer point elsewhere. Entries with `earlier: 0` all have written
 * lines, and those without written lines have a positive `earlier`. A chat with oneself names the
 * account twice, while the bot's entry has a single member and its own type. `old.xie` is marked
 * as deleted and `noname` has an empty name in the people list, so their entries give clients a
 * chat with somebody who left and one with somebody nameless.
 */
export const PAIRS: readonly ChatLine[] = [
  {
    with: ["mia", "tom"],
    language: "en",
    earlier: 380,
    marks: { mia: { unread: 1 } },
    written: [
      say("mia", 1620, "Did the review help?"),
      say("tom", 1611, "A lot. I rewrote the second half and it shrank to a third."),
      emoji("mia", 1610, ":joy:"),
      picture("tom", 240, "desk.png", "desk", 1000, 750),
      say("tom", 239, "New monitor arrived! The old one is yours if you want it."),
      say("mia", 236, "Yes please 😍", { answers: 2 }),
      say("tom", 31, "Coffee in ten minutes?"),
    ],
  },
  {
    with: ["mia", "mia"],
    earlier: 0,
    written: [
      markdown("mia", 7300, "- [x] 报销单\n- [ ] 预约体检\n- [ ] 给小组写周报"),
      link("mia", 2900, "https://example.com/handbook/vacation"),
      code(
        "mia",
        600,
        "sql",
        "",
        "SELECT COUNT(*) FROM messages WHERE sent_at > NOW() - INTERVAL 1 DAY;",
      ),
    ],
  },
  {
    type: "bot",
    with: ["mia"],
    earlier: 0,
    written: [
      say("mia", 1500, "help", { type: "botcommand", contentType: "text" }),
      markdown(
        BOT,
        1499,
        "I know these commands: **help**, **time**, **whoami**, **phone**, **update**, **form**, **day-off**.",
      ),
    ],
  },
  {
    with: ["mia", "robin"],
    language: "en",
    earlier: 0,
    written: [
      say(
        "robin",
        1445,
        "Hi Mia, I answer by myself. Write me anything, or ask for a picture, a file or code.",
      ),
    ],
  },
  {
    with: ["mia", "xiaohe"],
    earlier: 0,
    written: [say("xiaohe", 1444, "你好，我会自动回复。随便说点什么，或者发“图片”“文件”“代码”。")],
  },
  {
    with: ["mia", "yuki"],
    language: "ja",
    earlier: 0,
    written: [
      say("yuki", 1443, "こんにちは。自動でお返事します。「画像」「ファイル」「コード」もどうぞ。"),
    ],
  },
  {
    with: ["mia", "zhao.min"],
    earlier: 720,
    marks: { mia: { star: true } },
    written: [
      forwardFile("mia", 2100, FRAMEWORK_CONTRACT, CONTRACTS, "gao.yuan"),
      say("zhao.min", 430, "下周的分享你来讲？题目随你定。"),
      say("mia", 421, "好呀，讲讲消息列表怎么做到不卡。"),
      say("zhao.min", 420, "太好了，我去订会议室。", { answers: 1 }),
    ],
  },
  {
    with: ["mia", "lea"],
    language: "en",
    earlier: 190,
    written: [
      picture("lea", 1180, "colours.png", "plan", 1200, 800),
      say("lea", 1179, "Which of the two blues do you prefer for links?"),
      say("mia", 1150, "The darker one, it is easier to read.", { answers: 1 }),
    ],
  },
  {
    with: ["mia", "tanaka"],
    language: "ja",
    earlier: 45,
    written: [say("tanaka", 3100, "先日はありがとうございました。とても助かりました。")],
  },
  {
    with: ["mia", "nguyen.lan"],
    language: "vi",
    earlier: 60,
    written: [
      say("nguyen.lan", 2010, "Chị Mia ơi, em gửi tệp cấu hình nhé."),
      file(
        "nguyen.lan",
        2009,
        "config.json",
        "application/json",
        '{\n  "language": "vi",\n  "port": 11443\n}\n',
      ),
    ],
  },
  {
    with: ["mia", "amira"],
    language: "en",
    earlier: 12,
    written: [say("amira", 5200, "شكراً جزيلاً على المساعدة! 🌷")],
  },
  { with: ["mia", "maximiliane"], quiet: 9, language: "en", earlier: 8 },
  { with: ["mia", "irina"], quiet: 3, language: "en", earlier: 33 },
  { with: ["mia", "wang.jianguo"], quiet: 16, earlier: 6, marks: { mia: { mute: true } } },
  { with: ["mia", "guliya"], quiet: 5, earlier: 27 },
  { with: ["mia", "old.xie"], quiet: 210, earlier: 19 },
  { with: ["mia", "noname"], quiet: 44, earlier: 4 },
  { with: ["mia", "admin"], quiet: 8, earlier: 12 },
  { with: ["tom", "jonas"], language: "en", earlier: 140 },
  {
    with: ["tom", "robin"],
    language: "en",
    earlier: 0,
    written: [say("robin", 1442, "Hi Tom, I answer by myself.")],
  },
];
