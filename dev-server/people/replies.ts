import type { FileAttachment } from "@dev-server/company/attachments";
import type { TalkLanguage } from "@dev-server/company/talk";

/** Who replies without a client, and in which language. */
export const ANSWERING: Readonly<Record<string, TalkLanguage>> = {
  robin: "en",
  xiaohe: "zh",
  yuki: "ja",
};

export const isAnswering = (account: string): boolean => Object.hasOwn(ANSWERING, account);

export type Wish = "picture" | "largeFile" | "file" | "code" | "later" | "invite" | "call" | "talk";

const WISHES: Readonly<Record<Exclude<Wish, "talk">, RegExp>> = {
  picture: /图片|照片|画像|写真|hình|ảnh|\b(picture|photo|image)s?\b/i,
  largeFile: /大文件|大きなファイル|tệp lớn|\b(large|big) file\b/i,
  file: /文件|附件|ファイル|tệp|\b(file|document)s?\b/i,
  code: /代码|コード|mã nguồn|\bcode\b/i,
  later: /稍后|等会|後で|あとで|lát nữa|\blater\b/i,
  call: /打电话|通话|开会|電話|通話|gọi|\b(call|phone)\b/i,
  invite: /拉群|建群|邀请|招待|誘って|mời|\binvite\b/i,
};

export function wishIn(text: string): Wish {
  const found = Object.entries(WISHES).find(([, words]) => words.test(text));
  return (found?.[0] as Wish | undefined) ?? "talk";
}

/** Guesses the language from the letters; undefined if there are none. */
export function languageOf(text: string): TalkLanguage | undefined {
  if (/[\u3040-\u30ff]/.test(text)) return "ja";
  if (/[\u4e00-\u9fff]/.test(text)) return "zh";
  if (/[ăđơưạảấầẩẫậắằẳẵặẹẻẽếềểễệỉịọỏốồổỗộớờởỡợụủứừửữựỳỵỷỹ]/i.test(text)) return "vi";
  return /[a-z]{2}/i.test(text) ? "en" : undefined;
}

export const ANSWERS: Readonly<
  Record<TalkLanguage, Readonly<Record<Wish | "greeting", readonly string[]>>>
> = {
  zh: {
    talk: ["好的，收到！", "有意思，能多说一点吗？", "明白了，我看一下。", "哈哈，我也这么觉得 😄"],
    call: ["好，我打给你。"],
    picture: ["给你，刚拍的："],
    largeFile: ["来了，200 MB。请在输入框上方接收。"],
    file: ["文件在这里："],
    code: ["试试这段："],
    later: ["久等了！现在有空聊了。"],
    invite: ["好，我建了一个群。"],
    greeting: ["大家好！谢谢拉我进来 👋"],
  },
  en: {
    talk: [
      "Got it, thanks!",
      "Interesting, tell me more?",
      "Let me have a look.",
      "Ha, I thought the same 😄",
    ],
    call: ["Sure, I'll call you."],
    picture: ["Here you are, fresh from the camera:"],
    largeFile: ["Here it comes, 200 MB. Accept it above the send box."],
    file: ["The file you asked for:"],
    code: ["Try this one:"],
    later: ["Sorry for the wait! Now I have time."],
    invite: ["Sure, I made a group for us."],
    greeting: ["Hi everybody, thanks for adding me 👋"],
  },
  ja: {
    talk: ["承知しました！", "なるほど、もう少し詳しく教えてください。", "確認してみますね。"],
    call: ["電話しますね。"],
    picture: ["こちらです："],
    largeFile: ["200 MBのファイルを送ります。入力欄の上で受信してください。"],
    file: ["ファイルをお送りします："],
    code: ["これを試してみてください："],
    later: ["お待たせしました！今なら大丈夫です。"],
    invite: ["グループを作りました。"],
    greeting: ["こんにちは！よろしくお願いします 👋"],
  },
  vi: {
    talk: ["Mình nhận được rồi, cảm ơn bạn!", "Hay đấy, kể thêm đi?", "Để mình xem nhé."],
    call: ["Được, mình gọi ngay."],
    picture: ["Ảnh của bạn đây:"],
    largeFile: ["Đây, 200 MB. Bạn nhận ở phía trên ô nhập nhé."],
    file: ["Tệp bạn cần đây:"],
    code: ["Bạn thử đoạn này xem:"],
    later: ["Xin lỗi để bạn chờ! Giờ mình rảnh rồi."],
    invite: ["Được, mình đã tạo nhóm."],
    greeting: ["Chào cả nhà, cảm ơn đã thêm mình 👋"],
  },
};

export const FILE: FileAttachment = {
  name: "notes.md",
  type: "text/markdown",
  content:
    "# Notes\n\n- Files can be previewed, saved and forwarded\n- This one came from somebody who answers by themselves\n",
};

/** What people say about files that come straight from another client. */
export const FILE_ANSWERS: Readonly<
  Record<TalkLanguage, { readonly received: string; readonly impossible: string }>
> = {
  zh: { received: "收到了", impossible: "这台机器上没有 Chromium，我没法直接收发文件。" },
  en: { received: "Received", impossible: "Without Chromium on this machine, I can't do that." },
  ja: { received: "受け取りました", impossible: "このマシンにはChromiumがないため、できません。" },
  vi: {
    received: "Mình nhận được rồi",
    impossible: "Máy này không có Chromium nên mình không làm được.",
  },
};
