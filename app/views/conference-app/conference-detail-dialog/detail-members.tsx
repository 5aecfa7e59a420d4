import { Fragment, useEffect, useState } from "react";
import Spinner from "@/components/spinner";
import { deptsStore } from "@/core/members/depts-store";
import { membersStore } from "@/core/members/members-store";
import type { Member } from "@/core/profile/member";
import useLang from "@/views/common/use-lang";
import MemberButton from "@/views/conference-app/member-button";
import { type DepartmentGroup, groupByDepartment } from "./department-groups";

export interface ConferenceAppDetailMembersProps {
  ids: readonly number[];
}

async function findGroups(ids: readonly number[]): Promise<readonly DepartmentGroup<Member>[]> {
  if (ids.length === 0) return [];
  const [members] = await Promise.all([
    membersStore.asyncGetMembers(ids),
    // Loads the names of departments and roles.
    deptsStore.fetchDeptsTree().catch(console.warn),
  ]);
  return groupByDepartment((members ?? []).flatMap((member) => member ?? []));
}

/** Invited members by department. */
export default function ConferenceAppDetailMembers({ ids }: ConferenceAppDetailMembersProps) {
  const [lang] = useLang();
  const [groups, setGroups] = useState<readonly DepartmentGroup<Member>[]>();
  useEffect(() => {
    let isWanted = true;
    findGroups(ids).then((found) => isWanted && setGroups(found), console.warn);
    return () => {
      isWanted = false;
    };
  }, [ids]);
  if (!groups) return <Spinner />;
  return (
    <dl className="app-conference-departments scrollbar-hover">
      {groups.map(({ dept, members }) => (
        <Fragment key={dept}>
          <dt>{dept === 0 ? lang.string("member.dept.none") : deptsStore.getDeptName(dept)}</dt>
          <dd>
            {members.map(({ id, role }) => {
              const roleName = role && deptsStore.getRoleName(role);
              return (
                <MemberButton key={id} memberID={id}>
                  {roleName && <small className="x-text-ellipsis">({roleName})</small>}
                </MemberButton>
              );
            })}
          </dd>
        </Fragment>
      ))}
    </dl>
  );
}
