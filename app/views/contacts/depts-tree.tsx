import { type HTMLAttributes, type KeyboardEvent, useSyncExternalStore } from "react";
import GroupList, { type ItemGroup } from "@/components/group-list";
import Icon from "@/components/icon";
import replaceable from "@/components/replaceable";
import { type Dept, deptsStore } from "@/core/members/depts-store";
import { getCurrentUser } from "@/core/profile";
import { classes } from "@/utils/html-helper";
import Routes from "@/views/common/routes";
import { moveBetween } from "@/views/common/row-keys";
import useLang from "@/views/common/use-lang";
import useReconnect from "@/views/common/use-reconnect";
import { ALL_MEMBERS } from "./contacts-place";

export interface DeptsTreeProps extends HTMLAttributes<HTMLDivElement> {
  /** Id of the selected department. "root" for the company. */
  activeGroupID?: string | null;
  showCompany?: boolean;
}

type Group = ItemGroup<Dept>;

const NO_DEPTS: readonly Dept[] = [];

/** Returns the department tree. The store loads it on first access. */
const readDepts = (): readonly Dept[] => {
  const tree = deptsStore.getDeptsTree();
  return tree?.length ? tree : NO_DEPTS;
};

function subscribe(listener: () => void): () => void {
  const id = deptsStore.subscribeDeptsChange(listener);
  return () => {
    deptsStore.unsubscribe(id);
  };
}

const isDept = (entry: Dept | Group): entry is Dept => !("list" in entry);

const toGroup = (entry: Dept | Group): Group =>
  isDept(entry) ? { id: entry.id, title: entry.name, list: entry.children ?? NO_DEPTS } : entry;

const moveBetweenRows = moveBetween("a");

/** Tree with links to the members of the company and its departments. */
function DeptsTree({
  activeGroupID = null,
  showCompany = true,
  className,
  ...rest
}: DeptsTreeProps) {
  const [lang] = useLang();
  const depts = useSyncExternalStore(subscribe, readDepts);
  useReconnect(depts.length === 0, readDepts);
  const above = deptsStore.getDept(Number(activeGroupID))?.parentsSet;
  const renderHeading = ({ id, title, list, root }: Group, branch: GroupList<Dept>) => {
    const isActive = String(id) === activeGroupID;
    const isParent = !root && Boolean(list?.length);
    const name = String(title ?? "");
    const pressKey = ({ key }: KeyboardEvent): void => {
      if (isParent && key === "ArrowLeft") branch.collapse();
      if (isParent && key === "ArrowRight") branch.expand();
    };
    return (
      <a
        href={`#${Routes.contacts._}/members/${id}`}
        role="treeitem"
        // The tree is a single tab stop and is navigated with the arrow keys.
        tabIndex={isActive || root ? 0 : -1}
        aria-selected={isActive}
        aria-expanded={isParent ? branch.isExpand : undefined}
        className={classes("item", { active: isActive })}
        draggable={false}
        onKeyDown={pressKey}
      >
        {!root && (
          <Icon
            name={branch.isExpand ? "chevron-down" : "chevron-right"}
            className={classes({ "is-leaf": !isParent })}
            onClick={(event) => {
              event.preventDefault();
              event.stopPropagation();
              branch.toggle();
            }}
          />
        )}
        <span className="title" title={name}>
          {name}
        </span>
      </a>
    );
  };
  return (
    <GroupList<Dept>
      {...rest}
      role="tree"
      rootClassName={classes("app-depts-tree", className)}
      onKeyDown={moveBetweenRows}
      group={{
        root: true,
        id: ALL_MEMBERS,
        title: showCompany && (getCurrentUser()?.company || lang.string("contacts.members.all")),
        list: depts,
      }}
      checkIsGroup
      itemConverter={toGroup}
      headingCreator={renderHeading}
      defaultExpand={({ id }) => above?.has(Number(id)) ?? false}
      hideEmptyGroup={false}
      toggleWithHeading={false}
    />
  );
}

export default replaceable("views/contacts/DeptsTree", DeptsTree);
