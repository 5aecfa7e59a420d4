import { Activity, type HTMLAttributes, useState } from "react";
import replaceable from "@/components/replaceable";
import ScrollList from "@/components/scroll-list";
import { classes } from "@/utils/html-helper";
import MenuPane from "@/views/chats/menu/menu-pane";
import Routes from "@/views/common/routes";
import useLang from "@/views/common/use-lang";
import { ALL_MEMBERS } from "./contacts-place";
import ContactsView from "./contacts-view";
import DeptsTree from "./depts-tree";
import GroupsMenu from "./groups-menu";
import GroupsView from "./groups-view";
import "./contacts.css";

export interface ContactsHomeProps extends HTMLAttributes<HTMLDivElement> {
  hidden?: boolean;
  /** "members" for people. Any other value shows groups. */
  objectType: string;
  filterType: string;
}

const TABS = ["members", "groups"] as const;

/**
 * Menu with departments and group filters, and the selected list next to it. Hidden parts keep
 * their state without subscriptions.
 */
function ContactsHome({
  hidden = false,
  className,
  objectType,
  filterType,
  ...rest
}: ContactsHomeProps) {
  const [lang] = useLang();
  const isMembers = objectType === "members";
  const [deptID, setDeptID] = useState(isMembers ? filterType : ALL_MEMBERS);
  if (isMembers && deptID !== filterType) setDeptID(filterType);
  const membersMode = isMembers ? "visible" : "hidden";
  return (
    <div {...rest} className={classes("dock app-contacts", className, { hidden })}>
      <Activity mode={hidden ? "hidden" : "visible"}>
        <MenuPane>
          <section className="app-contacts-menu dock column">
            <header className="user-app-dragable">{lang.string("contacts")}</header>
            <div className="tabs">
              <nav className="nav">
                {TABS.map((type) => (
                  <a
                    key={type}
                    href={`#${Routes.contacts._}/${type}`}
                    className={classes({ active: type === objectType })}
                    aria-current={type === objectType ? "page" : undefined}
                    draggable={false}
                  >
                    {lang.string(`contacts.nav.${type}`)}
                  </a>
                ))}
              </nav>
            </div>
            <Activity mode={membersMode}>
              <ScrollList className="-flex-auto" useHotkey={false}>
                <DeptsTree activeGroupID={deptID} />
              </ScrollList>
            </Activity>
            {!isMembers && <GroupsMenu filterType={filterType} />}
          </section>
          <section className="app-contacts-page dock">
            <Activity mode={membersMode}>
              <ContactsView className="dock" deptID={deptID} />
            </Activity>
            {!isMembers && <GroupsView className="dock" filterType={filterType} />}
          </section>
        </MenuPane>
      </Activity>
    </div>
  );
}

export default replaceable("views/contacts/ContactsHome", ContactsHome);
