import { useEffect, useState } from "react";
import type { Chat } from "@/core/im/chat";
import { fetchGroupsPage, type GroupRow } from "@/core/im/im-server/group-administration";
import { isRoutePathMatch, setRoutePath } from "@/core/ui/router";
import { closeApp } from "@/exts/ui";
import Routes from "@/views/common/routes";
import useCurrentUser from "@/views/common/use-current-user";
import useLang from "@/views/common/use-lang";
import GroupTable from "./group-table";
import MemberTable from "./member-table";
import { PagedList } from "./paged-list";
import "./group-management.css";

function GroupTables() {
  // Kept while the members of a group are shown, so that the user returns to the same page.
  const [groups] = useState(
    () => new PagedList<GroupRow>({ defaultSort: "createdDate_desc", fetch: fetchGroupsPage }),
  );
  const [opened, setOpened] = useState<Chat | null>(null);
  if (opened) return <MemberTable group={opened} close={() => setOpened(null)} />;
  return <GroupTable list={groups} openMembers={setOpened} />;
}

export interface GroupManagementProps {
  /** The opened app. */
  app: { readonly id: string };
}

/** App in which the super administrator manages all groups of the company. */
export function GroupManagement({ app: { id } }: GroupManagementProps) {
  // Texts of the tables are read while rendering.
  useLang();
  const [user] = useCurrentUser();
  const isAllowed = user?.isSuperAdmin ?? false;
  useEffect(() => {
    if (isAllowed) return;
    const isShown = isRoutePathMatch(Routes.exts.app.id(id));
    closeApp(id, false);
    if (isShown) setRoutePath(Routes.chats._);
  }, [id, isAllowed]);
  return isAllowed && <GroupTables key={user?.identify} />;
}

export default GroupManagement;
