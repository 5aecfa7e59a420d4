/** Toolbar of a send box. Modules and extensions add tools through a menu. */
import { type HTMLAttributes, type MouseEvent, memo, type ReactNode, useState } from "react";
import Button from "@/components/button";
import type { IconContent } from "@/components/icon";
import { getMenuItemsForContext, isDividerItem } from "@/core/context-menu";
import { sendContentToChat } from "@/core/im/send-box-bridge";
import { lang } from "@/core/lang";
import type { ChatBulletinSetting } from "@/core/profile/user-config";
import { classes } from "@/utils/html-helper";
import { nameTimeUnit } from "@/utils/time-unit";
import useLang from "@/views/common/use-lang";
import { useAllUserConfig } from "@/views/common/use-user-config";
import useExtensionChanges from "@/views/exts/use-extension-changes";
import useChat from "./use-chat";

export interface ChatSendboxToolbarProps extends HTMLAttributes<HTMLDivElement> {
  chatGid: string;
  /** The send box is empty. */
  sendButtonDisabled?: boolean;
  /** Opens a preview of the draft. */
  onPreviewButtonClick?: () => unknown;
}

type MouseHandler = (event: MouseEvent<HTMLElement>) => unknown;

/** Menu item with the fields that the toolbar uses. */
interface ToolbarItem {
  readonly id?: string;
  readonly type?: string;
  readonly icon?: IconContent;
  readonly label?: ReactNode;
  readonly className?: string;
  readonly content?: ReactNode;
  readonly click?: MouseHandler;
  readonly contextMenu?: MouseHandler;
  /** Settings of the announcement, if the next message is one. */
  readonly extra?: ChatBulletinSetting;
}

function describeAnnouncement({ type, duration, unit }: NonNullable<ToolbarItem["extra"]>): string {
  const kind = lang.string(`chat.bulletin.type.${type}`);
  return `${kind} ${duration} ${nameTimeUnit(unit, duration, lang.name)}`;
}

/** Prevents the page's context menu from opening as well. */
const inPlaceOfPageMenu =
  (show: MouseHandler): MouseHandler =>
  (event) => {
    event.preventDefault();
    event.stopPropagation();
    return show(event);
  };

function ToolbarButton({ item }: { item: ToolbarItem }) {
  const { id, type, icon, label, className, content, click, contextMenu, extra } = item;
  const isPill = type === "pill" && id === "bulletin";
  // After a click the hint would cover the last message, also in a screenshot. A new one is shown.
  const [pressedLabel, setPressedLabel] = useState<ReactNode>();
  return (
    <Button
      className={classes(
        "iconbutton -rounded hint--top-right",
        isPill ? { "pill warning-pale text-warning": Boolean(extra) } : "app-chat-sendbox-btn",
        className,
        `app-chat-sendbox-btn-${id}`,
        { "hint-hidden": pressedLabel === label },
      )}
      icon={icon}
      data-hint={typeof label === "string" ? label : undefined}
      onPointerDown={() => setPressedLabel(label)}
      onPointerLeave={() => setPressedLabel(undefined)}
      onClick={click}
      onContextMenu={contextMenu && inPlaceOfPageMenu(contextMenu)}
    >
      {isPill ? extra && describeAnnouncement(extra) : content}
    </Button>
  );
}

function ChatSendboxToolbar({
  chatGid,
  className,
  sendButtonDisabled = true,
  onPreviewButtonClick,
  ...rest
}: ChatSendboxToolbarProps) {
  // Subscribe to everything that the menu items depend on.
  useLang();
  useChat(chatGid);
  useAllUserConfig();
  useExtensionChanges();
  const items = getMenuItemsForContext("chat.sendbox.toolbar", {
    chat: chatGid,
    ...(onPreviewButtonClick && {
      openMessagePreview: sendButtonDisabled ? undefined : onPreviewButtonClick,
    }),
    sendContent: sendContentToChat,
  });
  return (
    <div {...rest} className={classes("app-chat-sendbox-toolbar", className)}>
      {items.map((item, index) =>
        isDividerItem(item) ? (
          <div key={`divider-${index}`} className="divider" />
        ) : (
          <ToolbarButton key={String(item.id ?? index)} item={item as ToolbarItem} />
        ),
      )}
    </div>
  );
}

export default memo(ChatSendboxToolbar);
