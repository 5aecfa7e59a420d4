import { useEffect, useState } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import { type Conference, ConferenceType } from "@/core/conference/conference";
import { addSpaceForConferenceNumber } from "@/utils/conference-number";
import MemberNameSpan from "@/views/common/member-name-span";
import useLang from "@/views/common/use-lang";
import useToday from "@/views/common/use-today";
import FactList, { type Fact } from "@/views/conference/fact-list";
import MemberNames from "@/views/conference/member-names";
import { describeConferenceTime } from "./conference-time";
import FoldedLine from "./folded-line";

export interface ConferenceBriefOptions {
  readonly topic?: boolean;
  readonly number?: boolean;
  readonly startTime?: boolean;
  readonly openedBy?: boolean;
  readonly participants?: boolean;
  readonly departments?: boolean;
  /** By default, only shown for planned meetings. */
  readonly note?: boolean;
}

export interface ConferenceBriefProps {
  conference: Conference;
  displayOptions?: ConferenceBriefOptions;
}

/** Returns the names of the members' departments without duplicates. */
async function findDepartments(ids: readonly number[]): Promise<string[]> {
  const { deptsStore, membersStore } = chathistoryAPI;
  const [members] = await Promise.all([
    membersStore.asyncGetMembers(ids),
    // Loads the names of the departments.
    ids.length > 0 && deptsStore.fetchDeptsTree(),
  ]);
  const depts = new Set(members?.flatMap((member) => member?.dept ?? []));
  return [...depts].map((dept) => deptsStore.getDeptName(dept)).filter((name) => name !== "");
}

function useDepartments(ids: readonly number[], isShown: boolean): readonly string[] {
  const [names, setNames] = useState<readonly string[]>([]);
  const key = isShown ? ids.join() : "";
  useEffect(() => {
    let isCurrent = true;
    const asked = key === "" ? [] : key.split(",").map(Number);
    findDepartments(asked).then((found) => isCurrent && setNames(found), console.warn);
    return () => {
      isCurrent = false;
    };
  }, [key]);
  return names;
}

/** Details of a meeting that users need before joining. */
export function ConferenceBrief({ conference, displayOptions }: ConferenceBriefProps) {
  const [lang] = useLang();
  useToday();
  const { invitee, note, number, openedBy, topic, type } = conference;
  const shows = {
    topic: true,
    number: true,
    startTime: true,
    openedBy: true,
    participants: true,
    departments: true,
    note: type === ConferenceType.scheduled,
    ...displayOptions,
  };
  const hasInvitees = invitee.length > 0;
  const departments = useDepartments(invitee, shows.departments && hasInvitees);
  const facts: readonly Fact[] = [
    shows.topic && Boolean(topic) && [lang.string("conference.topic"), topic],
    shows.number && [lang.string("conference.number"), addSpaceForConferenceNumber(number)],
    shows.startTime && [lang.string("conference.time"), describeConferenceTime(conference, lang)],
    shows.openedBy && [
      lang.string("conference.openedBy"),
      <MemberNameSpan key="opener" memberID={openedBy} />,
    ],
    shows.participants &&
      hasInvitees && [
        lang.string("conference.participants"),
        <FoldedLine key="people">
          <MemberNames ids={invitee} />
        </FoldedLine>,
      ],
    departments.length > 0 && [
      lang.string("member.dept"),
      <FoldedLine key="departments">
        {departments.join(lang.string("common.separator"))}
      </FoldedLine>,
    ],
    shows.note &&
      shows.departments &&
      hasInvitees &&
      Boolean(note) && [lang.string("common.notes"), note],
  ];
  return <FactList className="app-conference-brief" facts={facts} />;
}
