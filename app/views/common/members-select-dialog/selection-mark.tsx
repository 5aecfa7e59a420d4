import Checkbox from "@/components/checkbox";

/** Shows whether a row is chosen. The row takes clicks and keys. */
const SelectionMark = ({ checked }: { checked: boolean }) => (
  <span className="-flex-none" inert>
    <Checkbox checked={checked} />
  </span>
);

export default SelectionMark;
