import Checkbox from "@/components/checkbox";
import Radio from "@/components/radio";

interface SelectionMarkProps {
  checked: boolean;
  /** Show a radio button instead of a checkbox. */
  isRound?: boolean;
}

/** Shows whether a row is selected. The row itself handles clicks and keys. */
const SelectionMark = ({ checked, isRound = false }: SelectionMarkProps) => (
  <span className="-flex-none" inert>
    {isRound ? <Radio checked={checked} /> : <Checkbox checked={checked} />}
  </span>
);

export default SelectionMark;
