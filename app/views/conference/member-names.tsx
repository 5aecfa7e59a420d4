import { Fragment } from "react";
import MemberNameSpan from "@/views/common/member-name-span";
import useLang from "@/views/common/use-lang";

/** The current names of several people in one line of text. */
export default function MemberNames({ ids }: { ids: readonly number[] }) {
  const [lang] = useLang();
  return ids.map((id, place) => (
    <Fragment key={id}>
      {place > 0 && lang.string("common.separator")}
      <MemberNameSpan memberID={id} />
    </Fragment>
  ));
}
