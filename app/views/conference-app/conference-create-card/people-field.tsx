import { useId } from "react";
import Button from "@/components/button";
import { getCurrentUserID } from "@/core/profile";
import MemberNameTag from "@/views/common/member-name-tag";
import { showMembersSelectDialog } from "@/views/common/members-select-dialog";
import useLang from "@/views/common/use-lang";

export interface PeopleFieldProps {
  people: readonly number[];
  onChoose: (people: readonly number[]) => void;
  onRemove: (person: number) => void;
}

/** Field for the invited members. The user isn't listed. */
export default function PeopleField({ people, onChoose, onRemove }: PeopleFieldProps) {
  const [lang] = useLang();
  const id = useId();
  const choose = async (): Promise<void> => {
    const excludes = [getCurrentUserID() ?? 0];
    const options = { selections: people, excludes, rejectWhenCancel: true };
    try {
      onChoose(await showMembersSelectDialog(options));
    } catch (error) {
      if (!(error instanceof Error && error.message === "cancel")) throw error;
    }
  };
  return (
    <div className="control">
      <label htmlFor={id}>{lang.string("conference.participantsList")}</label>
      <div className="app-conference-people-field scrollbar-hover">
        <Button
          id={id}
          className="small"
          icon="mdi-plus"
          label={lang.string("conference.status.open.invite")}
          onClick={() => void choose()}
        />
        {people.map((person) => (
          <MemberNameTag key={person} memberID={person} iconClick={() => onRemove(person)} />
        ))}
      </div>
    </div>
  );
}
