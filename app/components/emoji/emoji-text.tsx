import type { ReactNode } from "react";
import { EMOJI_PICTURE_CLASS, emojiToImage } from ".";

const PICTURE = new RegExp(
  `<img class="${EMOJI_PICTURE_CLASS}" alt="([^"]*)" title="([^"]*)" src="([^"]*)"/>`,
);
const SIGNS: Readonly<Record<string, string>> = { "&amp;": "&", "&lt;": "<", "&gt;": ">" };
const escapeMarkup = (text: string): string =>
  text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");
const unescapeMarkup = (text: string): string =>
  text.replace(/&(?:amp|lt|gt);/g, (sign) => SIGNS[sign] ?? sign);

/** Renders a text with emoji pictures as React elements, without inserting HTML. */
export function renderEmoji(text: string): ReactNode[] {
  const pieces = emojiToImage(escapeMarkup(text)).split(PICTURE);
  const nodes: ReactNode[] = [];
  for (let i = 0; i < pieces.length; i += 4) {
    const [plain, characters, shortname, source] = pieces.slice(i, i + 4);
    if (plain) nodes.push(unescapeMarkup(plain));
    if (source === undefined) continue;
    nodes.push(
      <img
        key={i}
        className={EMOJI_PICTURE_CLASS}
        alt={characters}
        title={shortname}
        src={source}
      />,
    );
  }
  return nodes;
}
