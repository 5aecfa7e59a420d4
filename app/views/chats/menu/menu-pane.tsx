import { atom, useAtom } from "jotai";
import type { ReactNode } from "react";
import SplitPane from "@/components/split-pane";
import config from "@/config";
import { getLocalConfig, rememberLocalConfig } from "@/core/local-config";
import useCurrentUser from "@/views/common/use-current-user";

export interface MenuPaneProps {
  /** The menu and the page next to it. */
  children: [menu: ReactNode, content: ReactNode];
}

const NARROWEST = 190;
const WIDEST = 400;

const keyOf = (userID: number | undefined): string => `local.chats.menu.width.${userID}`;

const readWidth = (userID: number | undefined): number =>
  Number(getLocalConfig(keyOf(userID))) || Number(config.ui["chats.menu.width"]) || NARROWEST;

/** Width of the menu and the user to whom it belongs. Shared by all sections. */
const heldAtom = atom<{ userID?: number | undefined; width: number }>({ width: 0 });

/**
 * Menu column next to the page. Its width is saved per user. It is also rendered before the login.
 */
export default function MenuPane({ children }: MenuPaneProps) {
  const [user] = useCurrentUser();
  const userID = user?.id;
  const [held, setHeld] = useAtom(heldAtom);
  const isOwn = held.width > 0 && held.userID === userID;
  const shown = isOwn ? held : { userID, width: readWidth(userID) };
  if (shown !== held) setHeld(shown);
  return (
    <SplitPane
      minSize={NARROWEST}
      maxSize={WIDEST}
      size={shown.width}
      onChange={(width) => {
        setHeld({ userID, width });
        rememberLocalConfig(keyOf(userID), width);
      }}
    >
      {children}
    </SplitPane>
  );
}
