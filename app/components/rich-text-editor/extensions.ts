/** Node types of the editor's document. */
import type { Extensions } from "@tiptap/core";
import { Image } from "@tiptap/extension-image";
import { Mention } from "@tiptap/extension-mention";
import { StarterKit } from "@tiptap/starter-kit";
import createMentionSuggestion, { type MentionSuggestionOptions } from "./mention-suggestion";

export const createExtensions = (mentions: MentionSuggestionOptions): Extensions => [
  StarterKit.configure({ link: false, underline: false, trailingNode: false }),
  Image.extend({
    addAttributes: () => ({
      src: { default: null },
      alt: { default: null },
      title: { default: null },
    }),
  }).configure({
    allowBase64: true,
    HTMLAttributes: { class: "-block -cursor-pointer" },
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
