import { memo, useContext, useEffect } from "react";
import { chatsStore } from "@/core/im/chats-store";
import { useLang } from "@/core/lang/lang-context";
import { delay } from "@/utils/delay";
import useUnreadMessagesCount from "@/views/chats/use-chat/use-unread-messages-count";
import useCurrentUser from "@/views/common/use-current-user";
import { NavbarActiveIDContext } from "./navbar-context";
import NavbarItem from "./navbar-item";
import { type Section, sections } from "./sections";

/** Time in milliseconds until the chat list is rendered, so that one of its rows can be clicked. */
const LIST_DELAY = 10;

/** Opens the unread chat with the newest message. */
async function openUnreadChat(): Promise<void> {
  await delay(LIST_DELAY);
  const chat = chatsStore.getLastChatWithUnreadMessages();
  if (!chat) return;
  const row = `.app-menu-list [data-gid="${CSS.escape(chat.gid)}"]`;
  document.querySelector<HTMLElement>(row)?.click();
}

interface SectionItemProps {
  section: Section;
  active: boolean;
}

function SectionItem({ section: { id, path, labelKey, icon }, active }: SectionItemProps) {
  const [lang] = useLang();
  return (
    <NavbarItem
      id={id}
      label={lang.string(labelKey)}
      icon={icon}
      url={`#${path}`}
      active={active}
    />
  );
}

function ChatsItem({ section: { id, path, labelKey, icon }, active }: SectionItemProps) {
  const [lang] = useLang();
  const unread = useUnreadMessagesCount();
  return (
    <NavbarItem
      id={id}
      className="app-nav-chats"
      label={lang.string(labelKey)}
      icon={icon}
      url={`#${path}`}
      active={active}
      noticeCount={unread}
      click={() => unread > 0 && void openUnreadChat()}
    />
  );
}

/** Navbar items for all sections that are available to the user. */
function NavbarMain() {
  const [user] = useCurrentUser();
  const { finalNavbarActiveID: activeID } = useContext(NavbarActiveIDContext);
  useEffect(() => {
    // Used by stylesheets, for example for the color of the window's buttons.
    document.body.dataset.navId = activeID;
  }, [activeID]);
  const offered = sections.filter(({ isOffered }) => !isOffered || (user && isOffered(user)));
  return (
    <div className="app-nav-main">
      {offered.map((section) => {
        const Item = section.id === "chats" ? ChatsItem : SectionItem;
        return <Item key={section.id} section={section} active={section.id === activeID} />;
      })}
    </div>
  );
}

export default memo(NavbarMain);
