import { type ReactNode, useState } from "react";
import SplitPane from "@/components/split-pane";
import config from "@/config";
import { getLocalConfig, rememberLocalConfig } from "@/core/local-config";
import useCurrentUser from "@/views/common/use-current-user";

export interface MenuPaneProps {
  /** The menu, and what it opens. */
  children: [menu: ReactNode, content: ReactNode];
}

const NARROWEST = 190;
const WIDEST = 400;

const keyOf = (userID: number | undefined): string => `local.chats.menu.width.${userID}`;

const readWidth = (userID: number | undefined): number =>
  Number(getLocalConfig(keyOf(userID))) || Number(config.ui["chats.menu.width"]) || NARROWEST;

/** A column beside the chats, as wide as this user likes it. It is drawn before anybody logs in. */
export default function MenuPane({ children }: MenuPaneProps) {
  const [user] = useCurrentUser();
  const userID = user?.id;
  const [held, setHeld] = useState(() => ({ userID, width: readWidth(userID) }));
  const shown = held.userID === userID ? held : { userID, width: readWidth(userID) };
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
