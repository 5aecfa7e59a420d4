/** Sentences for generated messages. */
export const SENTENCES = {
  zh: [
    "早上好，今天的站会改到十点。",
    "收到，我来跟进。",
    "这个问题昨天也出现过，日志我发到工单里了。",
    "麻烦帮忙看一下合并请求，改动不大。",
    "测试环境已经更新，可以验证了。",
    "客户反馈导出的表格少了一列，我先确认一下。",
    "下午三点评审，会议室已经订好。",
    "文档写完了，大家有空看看，欢迎提意见。",
    "好的，辛苦了！",
    "这个接口的超时时间能不能再放宽一点？",
    "我本地复现不了，谁能把配置发我一份？",
    "已经修复，明天随新版本一起发布。",
    "中午一起吃饭吗？楼下新开了一家面馆。",
    "数据库备份今晚十一点开始，期间查询会慢一些。",
    "新同事下周一入职，工位在靠窗那一排。",
    "需求有一点调整，细节见附件第三页。",
    "刚刚重启了一次，现在恢复正常。",
    "这个提示语可以再短一些吗？",
    "我下午请半天假，有急事打电话。",
    "同意，就按这个方案来。",
    "谁动了测试账号的密码？",
    "不好意思，刚才在开会，现在看。",
    "周报模板更新了，请用新的那一份。",
    "快递到前台了，谁的三个大箱子？",
    "这张图里的数字是上个月的，我重新导一份。",
    "能不能先别合并，我还有一个疑问。",
    "验证通过，可以关闭了。",
    "打印机又卡纸了……",
    "明天降温，大家多穿一点。",
    "权限已经开好，重新登录一下就能看到。",
    "这段代码是两年前写的，我也不敢动。",
    "哈哈哈哈，太真实了。",
    "客户那边说可以，下周二上线。",
    "我把结论整理一下，晚点发出来。",
    "空调能不能调高两度？",
    "先这样，有问题再说。",
    "搜索结果的排序好像不太对。",
    "谢谢！帮大忙了。",
    "周五前给我就行，不急。",
  ],
  en: [
    "Good morning! Anything blocking you today?",
    "The build is green again, thanks for the quick fix.",
    "Could someone look at my merge request? It is a small one.",
    "I can reproduce it on the second attempt, never on the first.",
    "Let’s keep the old behaviour until the customer has tested.",
    "On it.",
    "The meeting moved to 3 pm, same room.",
    "Numbers for last week are in the shared folder.",
    "That explains it. The clock on that machine is four minutes off.",
    "Lunch?",
    "I wrote down what we decided, please correct me where I got it wrong.",
    "Works for me. Shipping it tomorrow morning.",
    "Sorry, I was in a call. Reading back now.",
    "We should write a test for this one.",
    "Has anybody seen the blue adapter?",
    "Half of the tickets are the same question, maybe the text is unclear.",
    "Give me ten minutes, I’m nearly done.",
    "The customer loved it.",
    "It works on my machine, which is not the answer you wanted.",
    "I’d rather ask first than guess.",
    "Agreed.",
    "The train is late, please start without me.",
    "Can we make that button a little larger?",
    "Done, and I cleaned up the old branch as well.",
    "Who is on call this weekend?",
    "The second option is simpler, let’s take that.",
    "I’ll be out on Thursday.",
    "Nice work, everybody!",
    "There is cake in the kitchen.",
    "Please don’t deploy yet, I found one more thing.",
    "Could you send me the exact message you get?",
    "Thanks, that was quick.",
    "I read the whole thread and still don’t know who decides.",
    "Fixed. It was a missing comma, of course.",
    "The new screen feels much calmer.",
    "See you tomorrow!",
  ],
  ja: [
    "お疲れさまです。資料を更新しました。",
    "承知しました。午後に確認します。",
    "お客様から追加のご要望をいただきました。",
    "明日の打ち合わせは14時からに変更です。",
    "再現手順をまとめましたので、ご確認ください。",
    "ありがとうございます。助かりました！",
  ],
  vi: [
    "Chào cả nhà, hôm nay mình làm ở nhà nhé.",
    "Mình đã sửa xong, mọi người kiểm tra giúp.",
    "Bản thử nghiệm mới đã lên máy chủ.",
    "Chiều nay họp lúc 3 giờ, đừng quên nha!",
    "Cảm ơn bạn nhiều!",
  ],
} as const;

/**
 * Taken from the keys of SENTENCES, so a new language there extends this type by itself, and code
 * that handles each language separately may then need another case. The lists differ in length,
 * with six sentences for ja and five for vi, so an index that is valid for one language may not be
 * for another. Where pick chooses from a list, a changed length can change the choice for the same
 * seed: a hash of 100 takes index 4 of six sentences, but index 2 of seven.
 */
export type TalkLanguage = keyof typeof SENTENCES;

/**
 * The code is only text here and isn't run. The name is a file name, or empty for a snippet
 * without one, as with the Python and bash entries. The multi-line texts are template literals, so
 * a "${" in a new snippet would be evaluated unless it is escaped; the braces in the Python
 * f-string are fine because no dollar sign precedes them. Line breaks and indentation are part of
 * each text, which is why the later lines of a snippet start at the left edge instead of following
 * the indentation of the list.
 */
export const SNIPPETS: readonly { lang: string; name: string; code: string }[] = [
  {
    lang: "typescript",
    name: "retry.ts",
    code: `export async function retry<T>(attempts: number, work: () => Promise<T>): Promise<T> {
  for (let left = attempts; ; left--) {
    try {
      return await work();
    } catch (error) {
      if (left <= 1) throw error;
      await delay(2 ** (attempts - left) * 250);
    }
  }
}`,
  },
  {
    lang: "sql",
    name: "slow-orders.sql",
    code: `SELECT o.id, c.name, o.total
FROM orders AS o
JOIN customers AS c ON c.id = o.customer_id
WHERE o.created_at >= NOW() - INTERVAL 7 DAY
ORDER BY o.total DESC
LIMIT 20;`,
  },
  {
    lang: "python",
    name: "",
    code: `from collections import Counter

words = Counter(open("feedback.txt", encoding="utf-8").read().split())
for word, count in words.most_common(10):
    print(f"{count:5} {word}")`,
  },
  { lang: "bash", name: "", code: "journalctl -u chat --since '10 min ago' | grep -c timeout" },
  {
    lang: "json",
    name: "config.json",
    code: `{
  "pool": { "min": 2, "max": 16 },
  "timeout": 3000,
  "features": ["search", "preview"]
}`,
  },
];

/**
 * Shortnames including both colons. The emoji function in written.ts puts the shortname it is
 * given into the message's content unchanged, so the colons have to be part of the entry.
 */
export const EMOJI = [
  ":smile:",
  ":thumbsup:",
  ":tada:",
  ":coffee:",
  ":joy:",
  ":heart:",
  ":rocket:",
];
