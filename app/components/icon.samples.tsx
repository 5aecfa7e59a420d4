import EmojiIcon from "./emoji-icon";
import Icon from "./icon";
import type { SampleSet } from "./samples";
import Spinner from "./spinner";

const SPRITES = [
  "nav-chat",
  "nav-contact",
  "nav-app",
  "search",
  "settings",
  "switch-account",
  "more",
  "chat-history",
  "sidebar",
  "member-admin",
  "selection-remove",
  "input-emoji",
  "input-image",
  "input-screenshot",
  "input-file",
  "input-file-collab",
  "input-code",
  "input-markdown-sel",
  "input-markdown-unsel",
  "input-help",
  "gender-m",
  "gender-f",
  "file-word-large",
  "file-excel-large",
  "file-powerpoint-large",
  "file-zip-large",
  "file-media-large",
];

export default {
  title: "Icon",
  samples: {
    names: {
      title: "Glyphs, sizes and colours",
      draw: () => (
        <div className="kit-row">
          <Icon name="bell-outline" />
          <Icon name="mdi-bell-outline text-danger" />
          <Icon name="account muted" size={1} />
          <Icon name="account" size={24} color="var(--accent-text)" />
          <Icon name="account" size={3} />
        </div>
      ),
    },
    sprites: {
      title: "The application's own pictures",
      draw: () => (
        <div className="kit-row">
          {SPRITES.map((name) => (
            <Icon key={name} name={`sprite-${name}`} title={name} size={18} />
          ))}
        </div>
      ),
    },
    emoji: {
      title: "Emoji",
      draw: () => (
        <div className="kit-row">
          <EmojiIcon name=":cry:" />
          <EmojiIcon name="👨‍👩‍👧 🇨🇳 👍🏽 :trombone: <b>text</b>" />
        </div>
      ),
    },
    spinner: {
      title: "Waiting",
      draw: () => <Spinner label="正在载入…" />,
    },
  },
} satisfies SampleSet;
