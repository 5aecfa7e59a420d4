/*
 * Pane for a text avatar, with a preview, a text field with an emoji button, and a row of colors.
 * The local `data` holds the text with emoji as shortnames, while the field shows them as Unicode
 * characters. Each edit replaces `data`, and an effect passes it on to the dialog. The starting
 * values come from the dialog, the saved avatar or the defaults, in this order.
 */
import { type MouseEvent, useEffect, useId, useState } from "react";
import Avatar from "@/components/avatar";
import Button from "@/components/button";
import { displayRemove } from "@/components/display";
import emojiToolkit, { convertEmojiToString, type EmojiItem } from "@/components/emoji";
import InputControl from "@/components/input-control";
import { executeCommand } from "@/core/commander";
import type { Chat } from "@/core/im/chat";
import type { Lang } from "@/core/lang";
import { perform } from "@/core/server/perform";
import { getAppearanceLength } from "@/utils/string-helper";
import { ChatAvatarCommon } from "@/views/chats/chat-avatar";
import useLang from "@/views/common/use-lang";
import {
  AVATAR_SIZE,
  type AvatarPaneProps,
  currentAvatarOf,
  type TextAvatarData,
} from "./avatar-state";

/** Default color for public groups. */
const PUBLIC_COLOR = "#37C3A4";
/**
 * Default color for the other groups.
 */
const USUAL_COLOR = "#66ADFF";

/**
 * Both default colors are in the row, so a group that starts with one of them sees it marked as
 * chosen.
 */
const COLORS = [
  ...[PUBLIC_COLOR, USUAL_COLOR, "#E05151", "#E0B751", "#A2E051"],
  ...["#51E067", "#7C51E0", "#E051DE", "#E05177", "#E09A51"],
];

/**
 * Measured on the visible text. A longer text causes a warning but is neither cut nor refused.
 */
const LONGEST_TEXT = 8;
const EMOJI_POPOVER = "app-emoji-popover";

/**
 * Finds the first values to edit, without changing the chat.
 */
function startData(chat: Chat, held: TextAvatarData, lang: Lang): TextAvatarData {
  // One filled field is enough to show that this pane was used before. If the user emptied the
  // text but a color is held, the text stays empty.
  if (held.customText || held.bgColor) return held;
  const { type, data } = currentAvatarOf(chat) ?? {};
  // Fields that a saved text avatar lacks become empty and don't get the defaults, so with only a
  // text no color is marked.
  if (type === "text") return { customText: data?.customText ?? "", bgColor: data?.bgColor ?? "" };
  const bgColor = chat.public ? PUBLIC_COLOR : USUAL_COLOR;
  return { customText: lang.string("common.group"), bgColor };
}

/** Editor for avatars that consist of a short text on a colored disc. */
export default function ChatTextAvatarSettings({
  chat,
  getAvatarState,
  setAvatarState,
}: AvatarPaneProps) {
  const [lang] = useLang();
  const id = useId();
  // The initializer runs once, so later changes to the chat don't overwrite the user's edits.
  const [data, setData] = useState(() => startData(chat, getAvatarState().textAvatarData, lang));
  const { customText, bgColor } = data;
  // For the held text "周会 :rocket:" the field shows "周会 🚀"; `setText` converts it back after each
  // edit.
  const shownText = emojiToolkit.shortnameToUnicode(customText);

  // Runs on mounting too, so confirming without an edit saves the starting values, and "text"
  // becomes the active type.
  useEffect(() => setAvatarState({ type: "text", textAvatarData: data }), [setAvatarState, data]);
  // The popover isn't rendered by this component, so unmounting doesn't remove it. One that stayed
  // open would keep calling `addEmoji` of an editor that is gone.
  useEffect(() => {
    displayRemove(EMOJI_POPOVER);
    return () => void displayRemove(EMOJI_POPOVER);
  }, []);

  const setText = (text: string): void =>
    setData((before) => ({ ...before, customText: emojiToolkit.toShort(text) }));
  // Appends to the end of the text, wherever the cursor is. The popover keeps the function it was
  // opened with, so the update has to start from `before`; with `customText` from that render, a
  // second emoji would replace the first.
  const addEmoji = (emoji: EmojiItem): void => {
    const added = emojiToolkit.toShort(convertEmojiToString(emoji));
    setData((before) => ({ ...before, customText: before.customText + added }));
  };
  // The coordinates and the button are taken from the event right away, as `currentTarget` is only
  // valid while the event is handled.
  const pickEmoji = ({ clientX: x, clientY: y, currentTarget: target }: MouseEvent): void => {
    const position = { x, y, target, placement: "bottom" };
    void perform(() => executeCommand("showEmojiPopover", position, addEmoji));
  };
  // The preview gets the unsaved data in the shape of a chat. An empty text therefore appears as
  // the general label for groups.
  return (
    <div className="app-chat-avatar-pane">
      <ChatAvatarCommon
        chat={{ isGroup: true, public: chat.public, avatar: { type: "text", data } }}
        avatarSize={AVATAR_SIZE}
      />
      <div className="app-chat-avatar-fields">
        <div id={`${id}text`}>
          {lang.string("chat.group.settings.groupAvatar.customText")}
          {getAppearanceLength(shownText) > LONGEST_TEXT && (
            <span className="text-warning">
              {" "}
              ({lang.string("chat.group.settings.groupAvatar.customTextTooLong")})
            </span>
          )}
        </div>
        <InputControl
          label={false}
          placeholder={lang.string("chat.group.settings.groupAvatar.inputTextPlaceholder")}
          value={shownText}
          inputProps={{ "aria-labelledby": `${id}text` }}
          addon={
            <Button
              className="small"
              icon="sprite-input-emoji"
              aria-label={lang.string("chat.sendbox.toolbar.emoticon")}
              onClick={pickEmoji}
            />
          }
          onChange={setText}
        />
        <div id={`${id}color`}>{lang.string("chat.group.settings.groupAvatar.chooseColor")}</div>
        {/* biome-ignore lint/a11y/useSemanticElements: a row of discs is no fieldset */}
        <div role="group" aria-labelledby={`${id}color`} className="app-chat-avatar-colors">
          {COLORS.map((color) => (
            <button
              key={color}
              type="button"
              className="app-chat-avatar"
              aria-label={color}
              aria-pressed={color === bgColor}
              onClick={() => setData((before) => ({ ...before, bgColor: color }))}
            >
              <Avatar
                className="-rounded-full"
                size={24}
                icon={color === bgColor ? "mdi-check-bold" : null}
                skin={{ color, textColor: "#fff" }}
              />
            </button>
          ))}
        </div>
        <small className="muted">
          {lang.string("chat.group.settings.groupAvatar.chooseColorTips")}
        </small>
      </div>
    </div>
  );
}
