/** Groups with the files of three years. */
import type { Attachment, Motif } from "@dev-server/company/attachments";
import type { ChatLine } from "@dev-server/company/chat-list";
import { createPdf } from "@dev-server/company/samples/pdf";
import { createWord } from "@dev-server/company/samples/word";
import { attach, say, type WrittenMessage } from "@dev-server/company/written";
import { makeZip } from "@dev-server/files/zip";

type CreateFile = (name: string, title: string) => Attachment;

/**
 * Takes the type and the content builder first and returns the function that makes single files.
 * The content stays a function, so no PDF, Word file or zip is built while the chat lists are put
 * together, but only when somebody calls it.
 */
const document =
  (type: string, content: (title: string) => string | Buffer): CreateFile =>
  (name, title) => ({ name, type, content: () => content(title) });

/**
 * Has the same shape as the document builders, so both fit into a Series. The title is ignored,
 * since a picture is described by its motif and size alone.
 */
const photo =
  (motif: Motif): CreateFile =>
  (name) => ({ name, motif, width: 1200, height: 800 });

const pdf = document("application/pdf", (title) => createPdf(title, [{ text: "Signed." }]));
const word = document("application/msword", (title) => createWord([title, "第一稿"]));
const table = document("text/csv", (title) => `title,total\n${title},1280.50\n`);
const text = document("text/plain", (title) => `${title}\n\n见附件。\n`);
const notes = document("text/markdown", (title) => `# ${title}\n\n- 已确认\n`);
const page = document(
  "text/html",
  (title) => `<!doctype html><title>${title}</title><h1>${title}</h1>`,
);
/**
 * JSON.stringify adds the quotes and escapes the title, so the script stays valid whatever the
 * title contains.
 */
const script = document("text/javascript", (title) => `console.log(${JSON.stringify(title)});\n`);
const archive = document("application/zip", (title) =>
  makeZip([{ name: `${title}.txt`, content: title }]),
);

interface Series {
  /** "#" becomes a number. */
  name: string;
  who: string;
  create: CreateFile;
}

/** Days of the first and the last file. */
const [OLDEST, NEWEST] = [1085, 2];
/**
 * In minutes, because the age of a message is given in minutes.
 */
const DAY = 1440;

/** Sends the files of all series in turns, at even distances. */
function spread(count: number, series: readonly Series[]): WrittenMessage[] {
  return Array.from({ length: count }, (_, place) => {
    // The series take turns by remainder. The list must not be empty: the remainder would be NaN
    // and the destructuring would fail.
    const { name, who, create } = series[place % series.length] as Series;
    // Grows by one after each full turn, so every series counts from 001 without gaps. With four
    // series, place 5 gives series 1 and number 002: "发票 002.pdf".
    const number = String(Math.floor(place / series.length) + 1).padStart(3, "0");
    const fullName = name.replace("#", number);
    // Ages fall with the place, so the result runs from old to new. For 99 files the step is about
    // 10.9 days: place 0 is 1,562,400 minutes old, place 1 is 1,546,647, and place 98 is about
    // 12.9 days old.
    const ago = Math.round((OLDEST - (place * (OLDEST - NEWEST)) / count) * DAY);
    return attach(who, ago, create(fullName, fullName.replace(/\.\w+$/, "")));
  });
}

/**
 * Names the group below and is also passed to forwardFile, together with the file name, by other
 * conversations. Both sides must use these constants so that a forwarded file and its source keep
 * matching.
 */
export const CONTRACTS = "合同与发票";
/** Also sent to three other chats. */
export const FRAMEWORK_CONTRACT = "FRAMEWORK-CONTRACT.PDF";

/**
 * Messages are listed from old to new. That is why the framework contract, one day older than
 * OLDEST, stands before the spread files, and the recalled salaries at two days stand after them.
 * The 99 files of the first group do not divide evenly by four series: the first three get 25
 * files, the last one 24.
 */
export const ARCHIVES: readonly ChatLine[] = [
  {
    name: CONTRACTS,
    with: ["gao.yuan", "mia", "emma", "tanaka", "xu.jing"],
    letters: ["合同", "#E05151"],
    earlier: 0,
    written: [
      attach("gao.yuan", (OLDEST + 1) * DAY, pdf(FRAMEWORK_CONTRACT, "Framework contract")),
      ...spread(99, [
        { name: "CONTRACT-#.PDF", who: "gao.yuan", create: pdf },
        { name: "发票 #.pdf", who: "xu.jing", create: pdf },
        { name: "Angebot #.docx", who: "emma", create: word },
        { name: "REPORT-#.CSV", who: "tanaka", create: table },
      ]),
      { ...attach("emma", 2 * DAY, word("salaries.docx", "Salaries")), recalled: true },
      say("emma", 2 * DAY - 1, "Wrong group, sorry."),
    ],
  },
  {
    name: "培训资料",
    with: ["ma.wenli", "mia", "feng.xue", "noor", "ann.lee", "jonas"],
    letters: ["培训", "#37C3A4"],
    earlier: 0,
    written: spread(80, [
      { name: "第 # 课.md", who: "ma.wenli", create: notes },
      { name: "exercise-#.js", who: "jonas", create: script },
      { name: "HANDOUT-#.DOCX", who: "ma.wenli", create: word },
      { name: "练习 #.txt", who: "feng.xue", create: text },
      { name: "summary-#.html", who: "ann.lee", create: page },
    ]),
  },
  {
    name: "Photos & scans",
    with: ["olena", "mia", "mateo", "lu.xiaoxiao", "anna"],
    picture: "city",
    language: "en",
    earlier: 0,
    written: spread(70, [
      { name: "IMG_#.PNG", who: "mateo", create: photo("hills") },
      { name: "SCAN#.PDF", who: "olena", create: pdf },
      { name: "展厅 #.png", who: "lu.xiaoxiao", create: photo("desk") },
      { name: "originals-#.zip", who: "anna", create: archive },
    ]),
  },
];
