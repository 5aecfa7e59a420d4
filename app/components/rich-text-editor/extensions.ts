/** Node types of the editor's document. */
import type { Extensions } from "@tiptap/core";
import { Image } from "@tiptap/extension-image";
import { Mention } from "@tiptap/extension-mention";
import { StarterKit } from "@tiptap/starter-kit";
import { loadSafely } from "@/utils/vector-picture";
import createMentionSuggestion, { type MentionSuggestionOptions } from "./mention-suggestion";

/** Classes of pictures. */
const PICTURE = "-block -cursor-pointer";

export const createExtensions = (mentions: MentionSuggestionOptions): Extensions => [
  StarterKit.configure({ link: false, underline: false, trailingNode: false }),
  Image.extend({
    addAttributes: () => ({
      src: { default: null },
      alt: { default: null },
      title: { default: null },
    }),
    addNodeView:
      () =>
      ({ node: { attrs } }) => {
        const dom = document.createElement("img");
        Object.assign(dom, { className: PICTURE, alt: attrs.alt ?? "", title: attrs.title ?? "" });
        loadSafely(dom, attrs.src).catch((error: unknown) => {
          console.warn("A picture of the draft can't be displayed.", error);
        });
        return { dom };
      },
  }).configure({
    allowBase64: true,
    HTMLAttributes: { class: PICTURE },
  }),
  Mention.extend({
    addAttributes() {
      const { id, label } = this.parent?.() ?? {};
      return { id, label };
    },
  }).configure({
    HTMLAttributes: { class: "text-accent" },
    deleteTriggerWithBackspace: true,
    suggestion: createMentionSuggestion(mentions),
  }),
];
