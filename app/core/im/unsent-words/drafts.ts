/** The drafts of an account: the unsent content of each chat's send box, including pictures. */
import type { JSONContent } from "@tiptap/core";
import { collectLeaves } from "@/components/rich-text-editor/document-leaves";
import type { CommonChange } from "@/core/db/common-data";
import { lang } from "@/core/lang";
import { limitStringLength } from "@/utils/string-helper";

/** Types of rows in the table "common". */
export const DRAFT = "Draft";
export const PICTURE = "DraftPicture";

/** Maximum length of a summary. Chat lists show less. */
const SHOWN_LENGTH = 200;

/** Paragraphs and pictures in reading order. */
export type DraftContent = readonly JSONContent[];

/** The editor of a send box. It is only read when its draft has to be saved. */
export interface DraftEditor {
  read(): DraftContent;
  /** Inserts content before everything else. */
  prepend(content: DraftContent): void;
}

/** Content that was taken from the send box for sending, but isn't a message yet. */
export interface DepartingWords {
  readonly gid: string;
  readonly content: DraftContent;
  /** The message that is created from it, or the file of a picture that is being uploaded. */
  source?: unknown;
}

interface Draft {
  editor: DraftEditor | undefined;
  /** The content while the chat has no editor. */
  content: DraftContent;
  summary: string;
  /** Time of the last change by the user. */
  time: number;
  readonly departing: Set<DepartingWords>;
  /** The keys of the pictures in the database, by their addresses. */
  savedPictures: ReadonlyMap<string, string>;
}

/** Changes to write, and a function that must be called afterwards. */
export interface DraftSave {
  readonly changes: readonly CommonChange[];
  onSaved(): void;
}

const readText = ({ editor, content }: Draft): DraftContent => editor?.read() ?? content;

/** Changes the address of each picture. */
const mapPictures = (content: DraftContent, change: (address: string) => string): JSONContent[] =>
  content.map((node) => ({
    ...node,
    ...(node.type === "image" && { attrs: { ...node.attrs, src: change(`${node.attrs?.src}`) } }),
    ...(node.content && { content: mapPictures(node.content, change) }),
  }));

function toText(content: DraftContent): string {
  const texts = collectLeaves({ type: "doc", content: [...content] }).map(
    ({ type, text = "", attrs }) => {
      if (type === "mention") return `@${attrs?.label ?? ""}`;
      return type === "hardBreak" ? "\n" : text;
    },
  );
  return texts.join("");
}

/** Returns one line for the chat lists. */
const summarize = (content: DraftContent): string =>
  content[0]?.type === "image"
    ? lang.string("chat.message.type.image")
    : limitStringLength(toText(content), SHOWN_LENGTH);

export class Drafts {
  private drafts = new Map<string, Draft>();

  /** @param onChange is called when a draft has to be saved */
  constructor(private readonly onChange: (gid: string) => void) {}

  /** Replaces the drafts that differ; returns the keys of saved pictures that no draft uses. */
  load(rows: readonly CommonChange[]): string[] {
    const before = this.drafts;
    this.drafts = new Map();
    const pictures = new Map<string, unknown>();
    for (const { type, key, value } of rows) {
      if (type === PICTURE) pictures.set(key, Reflect.get(Object(value), "src"));
    }
    const unused = new Set(pictures.keys());
    for (const { type, key: gid, value } of rows) {
      if (type !== DRAFT) continue;
      const draft = this.getDraft(gid);
      const saved = new Map<string, string>();
      draft.content = mapPictures(Reflect.get(Object(value), "content") ?? [], (key) => {
        const address = pictures.get(key);
        if (typeof address !== "string") return key;
        unused.delete(key);
        saved.set(address, key);
        return address;
      });
      draft.savedPictures = saved;
      draft.time = Number(Reflect.get(Object(value), "time")) || 0;
      draft.summary = summarize(draft.content);
      // Otherwise pictures that failed to upload would also return to the send box.
      const known = before.get(gid);
      if (known?.time === draft.time) this.drafts.set(gid, known);
    }
    return [...unused];
  }

  private getDraft(gid: string): Draft {
    const draft: Draft =
      this.drafts.get(gid) ??
      ({
        editor: undefined,
        content: [],
        summary: "",
        time: 0,
        departing: new Set(),
        savedPictures: new Map(),
      } satisfies Draft);
    this.drafts.set(gid, draft);
    return draft;
  }

  /** The chats that have a draft. */
  get gids(): string[] {
    return [...this.drafts].flatMap(([gid, draft]) => (readText(draft).length > 0 ? gid : []));
  }

  getText(gid: string): string {
    const draft = this.drafts.get(gid);
    return draft ? toText(readText(draft)) : "";
  }

  /** The line that chat lists show. */
  getSummary(gid: string): string {
    return this.drafts.get(gid)?.summary ?? "";
  }

  /** The time by which chat lists sort drafts. */
  getTime(gid: string): number {
    return this.drafts.get(gid)?.time ?? 0;
  }

  /** Returns whether the line has changed. */
  updateSummary(gid: string): boolean {
    const draft = this.getDraft(gid);
    const summary = summarize(readText(draft));
    const isChanged = summary !== draft.summary;
    draft.summary = summary;
    return isChanged;
  }

  /** Moves the draft into an editor. */
  attach(gid: string, editor: DraftEditor): void {
    const draft = this.getDraft(gid);
    draft.editor = editor;
    if (draft.content.length > 0) editor.prepend(draft.content);
    draft.content = [];
  }

  /** Returns false for an editor that belongs to a previous account. */
  isAttached(gid: string, editor: DraftEditor): boolean {
    return this.drafts.get(gid)?.editor === editor;
  }

  /** Keeps the content of an editor that is removed. */
  detach(gid: string, editor: DraftEditor): void {
    if (!this.isAttached(gid, editor)) return;
    const draft = this.getDraft(gid);
    draft.content = editor.read();
    draft.editor = undefined;
  }

  change(gid: string, editor: DraftEditor): void {
    if (!this.isAttached(gid, editor)) return;
    this.getDraft(gid).time = Date.now();
    this.onChange(gid);
  }

  /** Moves the draft of a chat to another one and inserts it before the existing text. */
  move(from: string, to: string): void {
    const source = this.drafts.get(from);
    const content = source ? readText(source) : [];
    if (!source || content.length === 0) return;
    // The old editor still contains the text, which must not be saved twice.
    source.editor = undefined;
    source.content = [];
    const draft = this.getDraft(to);
    draft.time = Math.max(draft.time, source.time);
    if (draft.editor) draft.editor.prepend(content);
    else draft.content = [...content, ...draft.content];
    for (const gid of [from, to]) this.onChange(gid);
  }

  /** Keeps content that is being sent until `arrive` or `giveBack`. */
  depart(gid: string, content: DraftContent): DepartingWords {
    const words: DepartingWords = { gid, content };
    this.getDraft(gid).departing.add(words);
    this.onChange(gid);
    return words;
  }

  /** Called when the content has become a message or was deleted. */
  arrive(words: DepartingWords): void {
    if (this.drafts.get(words.gid)?.departing.delete(words)) this.onChange(words.gid);
  }

  /** Like `arrive`, but finds the content by its message or file. */
  arriveAs(source: unknown): void {
    if (!source) return;
    for (const { departing } of this.drafts.values()) {
      for (const words of departing) if (words.source === source) this.arrive(words);
    }
  }

  /** Puts refused content back into the draft, in one piece. */
  giveBack(refused: readonly DepartingWords[], content: DraftContent): void {
    const [first] = refused;
    const draft = this.drafts.get(first?.gid ?? "");
    // Another account may have logged in since.
    if (!first || !draft?.departing.has(first)) return;
    for (const words of refused) draft.departing.delete(words);
    if (draft.editor) draft.editor.prepend(content);
    else draft.content = [...content, ...draft.content];
    this.onChange(first.gid);
  }

  /** Saves all drafts, including their pictures, after the database has lost its content. */
  saveAll(): void {
    for (const [gid, draft] of this.drafts) {
      draft.savedPictures = new Map();
      this.onChange(gid);
    }
  }

  /** Pictures have separate rows, so that they aren't written again when the text changes. */
  save(gid: string): DraftSave {
    const draft = this.getDraft(gid);
    const { savedPictures, time } = draft;
    const pictures = new Map<string, string>();
    const departing = [...draft.departing].flatMap(({ content }) => content);
    const content = mapPictures([...departing, ...readText(draft)], (address) => {
      const key = pictures.get(address) ?? savedPictures.get(address) ?? crypto.randomUUID();
      pictures.set(address, key);
      return key;
    });
    const added = [...pictures].filter(([address]) => !savedPictures.has(address));
    const removed = [...savedPictures].filter(([address]) => !pictures.has(address));
    return {
      changes: [
        { type: DRAFT, key: gid, value: content.length > 0 ? { content, time } : undefined },
        ...added.map(([src, key]) => ({ type: PICTURE, key, value: { src } })),
        ...removed.map(([, key]) => ({ type: PICTURE, key })),
      ],
      onSaved: () => {
        draft.savedPictures = pictures;
      },
    };
  }
}
