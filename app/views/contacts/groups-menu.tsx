import type { HTMLAttributes } from "react";
import replaceable from "@/components/replaceable";
import { classes } from "@/utils/html-helper";
import Routes from "@/views/common/routes";
import useLang from "@/views/common/use-lang";

const GROUP_FILTERS = ["joined", "created", "public"] as const;

export interface GroupsMenuProps extends HTMLAttributes<HTMLDivElement> {
  filterType?: string | null;
}

/** Menu with the filters for groups. */
function GroupsMenu({ filterType = null, className, ...rest }: GroupsMenuProps) {
  const [lang] = useLang();
  return (
    <div {...rest} className={classes("app-contacts-filters list", className)}>
      {GROUP_FILTERS.map((filter) => (
        <a
          key={filter}
          href={`#${Routes.contacts._}/groups/${filter}`}
          className={classes("item", { active: filter === filterType })}
          aria-current={filter === filterType ? "page" : undefined}
          draggable={false}
        >
          <span className="title">{lang.string(`contacts.groups.${filter}`)}</span>
        </a>
      ))}
    </div>
  );
}

export default replaceable("views/contacts/GroupsMenu", GroupsMenu);
