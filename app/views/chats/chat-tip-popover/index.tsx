import type { LayerCallback } from "@/components/display";
import Icon from "@/components/icon";
import Popover, { type PopoverPosition, showPopover } from "@/components/popover";
import { pressable } from "@/components/pressable";
import { canCaptureScreen } from "@/core/im/im-ui/capture-to-chat";
import { getAllUserConfig } from "@/core/profile";
import useLang from "@/views/common/use-lang";
import "./chat-tips.css";

const ID = "app-chat-tip-popover";

function closeForGood(): void {
  const settings = getAllUserConfig();
  if (settings) settings.showMessageTip = false;
  Popover.hide(ID);
}

function ChatTips() {
  const [lang] = useLang();
  const close = { onClick: closeForGood };
  return (
    <div className="app-chat-tips">
      <header>
        <strong>{lang.string("chat.tips.title")}</strong>
        <a className="small" {...close} {...pressable(close, "button")}>
          <Icon name="close" /> {lang.string("chat.tips.close")}
        </a>
      </header>
      <ul>
        <li>{lang.string("chat.tips.dragging")}</li>
        <li>{lang.string("chat.tips.markdown")}</li>
        <li>{lang.string("chat.tips.pasting")}</li>
        {canCaptureScreen() && <li>{lang.string("chat.tips.screenshots")}</li>}
      </ul>
    </div>
  );
}

/** Tips about the send box. The user can turn them off. */
export const showChatTipPopover = (
  position: PopoverPosition,
  callback?: LayerCallback | null,
): ReturnType<typeof showPopover> =>
  showPopover(position, <ChatTips />, { id: ID, width: 320, height: 140, growing: true }, callback);

export default { show: showChatTipPopover };
