/** The longer texts among the sample files. */
import iconv from "iconv-lite";

/**
 * Mixes headings, bold text, a numbered list, a table, a quote, a code block and a link, in
 * Chinese and English. The backslashes only keep the backticks from ending the template; they
 * aren't part of the text.
 */
export const MARKDOWN = `# 新人手册 / Welcome

第一周最重要的是**认识大家**，代码不急。

## 第一天

1. 领电脑和门禁卡
2. 加入 \`客户端研发组\`
3. 和导师吃午饭

| 时间 | 地点 | 联系人 |
| --- | --- | --- |
| 9:30 | 前台 | 马文丽 |
| 14:00 | 三楼会议室 | 赵敏 |

> Questions are welcome, also the small ones.

\`\`\`bash
git clone https://example.com/client.git
npm install
npm start
\`\`\`

More in the [handbook](https://example.com/handbook).
`;

/** As older programs save Chinese texts. */
export const createGbkText = (): Uint8Array =>
  iconv.encode(
    "旧系统说明\r\n\r\n这份说明来自十年前的系统，用的是当时的编码。\r\n\r\n一、登录后先选择账套。\r\n二、月底结账之前请备份数据。\r\n三、打印机在二楼走廊尽头，需要刷卡。\r\n四、遇到问题请联系运维与安全部门。\r\n",
    "gbk",
  );

const FUNCTIONS = 400;

/**
 * Repeats one function for shelves 1 to 400 under a shared interface. Each function ends with a
 * line break and the join adds another, which leaves a blank line between them. That makes 6 + 400
 * * 5 + 399 = 2405 lines.
 */
export function createLongCode(): string {
  const functions = Array.from({ length: FUNCTIONS }, (_, at) => {
    const name = `countStock${at + 1}`;
    return `/** Units of the articles on shelf ${at + 1}, without the reserved ones. */
export function ${name}(articles: readonly Article[]): number {
  const own = articles.filter(({ shelf }) => shelf === ${at + 1});
  return own.reduce((sum, { units, reserved }) => sum + units - reserved, 0);
}
`;
  });
  return `export interface Article {
  shelf: number;
  units: number;
  reserved: number;
}

${functions.join("\n")}`;
}

const HOURS = 24;
const LINES_PER_HOUR = 8400;
/**
 * Counts the line break. The log is plain ASCII, so this is also the number of bytes, and LOG_SIZE
 * is 24 * 8400 * 100 = 20,160,000.
 */
const LINE_LENGTH = 100;
/** About 20 MB. */
export const LOG_SIZE = HOURS * LINES_PER_HOUR * LINE_LENGTH;

/** The log of a day. All hours are alike, since creating each line takes too long. */
export function createLog(): string {
  const actions = ["opened a chat", "sent a message", "fetched a file", "searched the history"];
  const lines = Array.from({ length: LINES_PER_HOUR }, (_, at) => {
    // Steps of 428 ms spread the lines over nearly the whole hour: the last one, 8399 * 428 =
    // 3,594,772 ms, gives 59:54. A larger step or more lines could wrap the minutes back to 00.
    // The slice takes only minutes and seconds from the ISO string.
    const time = new Date(at * 428).toISOString().slice(14, 19);
    const level = at % 997 === 0 ? "WARN" : "INFO";
    // 7919 shares no factor with 10,000, so no client number repeats within the hour: 0, 7919,
    // 5838 and so on.
    const client = (at * 7919) % 10_000;
    const text = `HH:${time} ${level} [worker-${at % 8}] client ${client} ${actions[at % 4]}`;
    return `${text.padEnd(LINE_LENGTH - 1)}\n`;
  });
  const hour = lines.join("");
  // "HH:" and its replacement, such as "07:", are equally long, so lines keep their 100 characters
  // and LOG_SIZE stays right.
  return Array.from({ length: HOURS }, (_, at) =>
    hour.replaceAll("HH:", `${String(at).padStart(2, "0")}:`),
  ).join("");
}

/**
 * The button's handler finds the counter through its id, which browsers expose as a global
 * variable. Renaming the id means changing the handler too.
 */
export const HTML = `<!doctype html>
<html lang="zh">
<meta charset="utf-8">
<title>秋季活动</title>
<style>
  body { font: 18px/1.6 system-ui; max-width: 32rem; margin: 3rem auto; padding: 0 1rem; }
  h1 { color: #c2573d; }
  button { font: inherit; padding: 0.4rem 1rem; }
</style>
<h1>秋季活动 🍂</h1>
<p>十月第二个周六，公园北门集合。可以带家人。</p>
<p><button onclick="count.textContent = Number(count.textContent) + 1">我要参加</button>
已有 <span id="count">17</span> 人</p>
<p><a href="https://example.com/autumn" target="_blank">地图 / Map</a></p>
</html>
`;

/**
 * ID_8 has its title as rich text instead of a TEXT attribute, while ID_9 has a TEXT title and a
 * rich text note.
 */
export const MIND_MAP = `<map version="1.0.1">
<attribute_registry SHOW_ATTRIBUTES="hide"/>
<node CREATED="1750000000000" ID="ID_1" MODIFIED="1750000000000" TEXT="产品规划">
<node ID="ID_2" POSITION="right" TEXT="8.2">
<node ID="ID_3" TEXT="消息列表"><node ID="ID_4" TEXT="滚动更流畅"/><node ID="ID_5" TEXT="按日期跳转"/></node>
<node ID="ID_6" TEXT="截图标注"><icon BUILTIN="button_ok"/></node>
</node>
<node ID="ID_7" POSITION="right" TEXT="8.3">
<node ID="ID_8"><richcontent TYPE="NODE"><html><head/><body><p><b>History</b> in a window of its own</p></body></html></richcontent></node>
<node ID="ID_9" TEXT="Mobile"><richcontent TYPE="NOTE"><html><head/><body><p>先做安卓</p></body></html></richcontent></node>
</node>
<node ID="ID_10" POSITION="left" TEXT="客户反馈">
<node ID="ID_11" TEXT="大阪"/><node ID="ID_12" TEXT="Dubai"/><node ID="ID_13" TEXT="Hà Nội"/>
</node>
</node>
</map>
`;
