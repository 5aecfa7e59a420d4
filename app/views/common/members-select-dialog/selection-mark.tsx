import Checkbox from "@/components/checkbox";
import Radio from "@/components/radio";

interface SelectionMarkProps {
  checked: boolean;
  /** Where only one row can be chosen. */
  isRound?: boolean;
}

/** Shows whether a row is chosen. The row takes clicks and keys. */
const SelectionMark = ({ checked, isRound = false }: SelectionMarkProps) => (
  <span className="-flex-none" inert>
    {isRound ? <Radio checked={checked} /> : <Checkbox checked={checked} />}
  </span>
);

export default SelectionMark;
