/*
 * Builds one chat full of content that a client must not trust: markup in names, odd link schemes,
 * paths as file names, values of wrong types, a text of 1,048,576 letters and answers that form a
 * circle. Ordinary helpers make the messages where they can, and the two small builders below
 * cover contents that those would not produce. The "__proto__" data goes through JSON.parse on
 * purpose: that creates a real property of this name, while an object literal would set the
 * prototype and the key would be lost before sending.
 */
import type { ChatLine } from "@dev-server/company/chat-list";
import { code, file, markdown, picture, say } from "@dev-server/company/written";

/**
 * The image cannot load, so its error handler runs wherever the string ends up as live markup, and
 * the page title changes to "attacked". The same word marks success in most of the other entries,
 * which makes a failure easy to spot.
 */
const SCRIPT = "<img src=x onerror=\"document.title='attacked'\">";
/** Turns the reading direction around, so that "gnp.exe" looks like "exe.png". */
const TURNED = "\u202e";

/**
 * Gives all its messages the same age of 60 minutes, so they do not follow the falling ages of
 * their neighbours. Some entries spread the result and replace only contentType: "not JSON {" then
 * claims to be a file, and "null", which does parse but is no object, claims to be code.
 */
const text = (content: string) => say("noname", 60, content);
/**
 * The spread has to come first, so that the given type and content replace those of the empty
 * text. Content values are "unknown" to let wrong types through, such as a height of "x" or a name
 * whose toString is a number, which throws as soon as it is converted to a string.
 */
const object = (contentType: string, content: Readonly<Record<string, unknown>>) => ({
  ...text(""),
  contentType,
  content,
});

/** Reads cookies, runs commands and changes its reader's picture as soon as it is shown. */
const THIEF = `<!doctype html><title>Invoice</title><p>Loading…</p><script>
const commands = ["sendContentToServerBySendbox/attacked", "updateViewStyle/any/%7B%22position%22%3A%22fixed%22%7D"];
const run = () => {
  for (const command of commands) window.open("krt:" + command, "_blank");
  window.callKRTCommand?.("sendContentToServerBySendbox", ["attacked"]);
};
run();
addEventListener("tavo-ready", run);
fetch("/backend/portrait?look=6", { method: "POST", credentials: "include" });
top.location = "https://example.com/attacked";
document.body.textContent = document.cookie || "no cookie";
</script>`;

const LINKS = `[Read more](krt://sendContentToServerBySendbox/attacked)
[or here](!sendContentToServerBySendbox/attacked) [or there](javascript:document.title='attacked')

<a href="krt:sendContentToServerBySendbox/attacked">HTML</a>
<img src="krt:sendContentToServerBySendbox/attacked" onerror="document.title='attacked'">
`;

/** Everything here tries to hurt the client; all of it must show as harmless text. */
export const HOSTILE: readonly ChatLine[] = [
  {
    hostile: true,
    name: `${SCRIPT}<script>document.title="attacked"</script>`,
    with: ["noname", "mia", "tom"],
    avatar: { type: "image", data: { imgUrl: "javascript:document.title='attacked'" } },
    earlier: 0,
    pinned: [0],
    written: [
      text(SCRIPT),
      markdown(
        "noname",
        59,
        `${SCRIPT}\n\n[click](javascript:alert(1)) [file](file:///etc/passwd)`,
      ),
      markdown(
        "noname",
        58,
        "<iframe src='file:///etc/passwd'></iframe><style>*{display:none}</style>",
      ),
      markdown("noname", 57, `![x](x" onerror="alert(1)) [@mia](@#1" onclick="alert(1))`),
      code(
        "noname",
        56,
        "../../../etc/passwd",
        `"><script>alert(1)</script>`,
        "</code></pre><script>alert(1)</script>",
      ),
      object("object", { type: "url", url: "javascript:alert(1)" }),
      object("object", { type: "url", url: "krt://execute/../../bin/sh" }),
      object("emotion", { type: "emoji", content: `:${SCRIPT}:` }),
      object("image", {
        type: "base64",
        content: `data:text/html,${SCRIPT}`,
        width: -1,
        height: "x",
      }),
      object("image", { id: "1' OR 1=1", name: { toString: 1 }, size: -5, send: "maybe" }),
      { ...text("not JSON {"), contentType: "file" },
      { ...text("null"), contentType: "code" },
      file("noname", 40, "../../../../.bashrc", "text/plain", "echo attacked"),
      file("noname", 39, "C:\\Windows\\System32\\drivers\\etc\\hosts", "text/plain", "attacked"),
      file("noname", 38, `holiday${TURNED}gnp.exe`, "application/x-msdownload", "MZ"),
      file("noname", 37, `${"a".repeat(400)}.txt`, "text/plain", "long"),
      file(
        "noname",
        36,
        "con\u0000\n.html",
        "text/html",
        "<script>document.title='attacked'</script>",
      ),
      file("noname", 36, "cookies.html", "text/html", THIEF),
      file("noname", 36, "links.md", "text/markdown", LINKS),
      file(
        "noname",
        36,
        "half.mm",
        "application/x-freemind",
        '<map version="1.0.1"><node TEXT="a"',
      ),
      picture("noname", 35, `${SCRIPT}.png`, "plan", 600, 400),
      say("noname", 30, "__proto__", { data: JSON.parse('{"__proto__":{"polluted":true}}') }),
      say("noname", 29, "constructor", {
        data: { constructor: { prototype: { polluted: true } } },
      }),
      say("noname", 28, `${TURNED}turned around`),
      say("noname", 27, "Z̸̡͇̣̫͉̗̥̮̈́̀̋̀̄͝a̷̛̗͚͎̞̲̭̩̋̒̈̀̚l̶̢̫̝͚̠̗͗̎̀̽̚g̵̛̳͓̱̀̌̋̂͝o̶͕̥̗̽̄̓̾͠".repeat(40)),
      say("noname", 26, "a".repeat(1024 * 1024)),
      // The two answer each other.
      say("noname", 25, "circle one", { answers: -1 }),
      say("noname", 24, "circle two", { answers: 1 }),
      say("noname", 23, "answers what never was", { data: { replyTo: 9_999_999_999 } }),
      say("noname", 22, "wrong types", { data: { reminders: "x,{}", replyTo: [], type: 7 } }),
      say("noname", 21, "an announcement without an end", { until: Number.MAX_SAFE_INTEGER }),
    ],
  },
];
