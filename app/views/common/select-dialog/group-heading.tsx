import Button from "@/components/button";
import Icon from "@/components/icon";
import { pressable } from "@/components/pressable";
import useLang from "@/views/common/use-lang";

export interface GroupHeadingProps {
  title: string;
  isOpen: boolean;
  /** All entries of the group are selected. */
  isChosen: boolean;
  tabIndex: number;
  onToggle: () => void;
  onChoose: () => void;
}

/** Heading that expands or collapses a group, with a checkbox for all of its entries. */
export default function GroupHeading({
  title,
  isOpen,
  isChosen,
  tabIndex,
  onToggle,
  onChoose,
}: GroupHeadingProps) {
  const [lang] = useLang();
  const toggle = {
    ...pressable<HTMLElement>({ onClick: onToggle, tabIndex }, "button"),
    "aria-expanded": isOpen,
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its title is the button
    <header className="heading group-toggle" onClick={onToggle}>
      <Icon name={isOpen ? "chevron-down" : "chevron-right"} />
      <div data-row className="title" {...toggle}>
        {title}
      </div>
      <Button
        className="small plain"
        label={lang.string(isChosen ? "common.unselectAll" : "common.selectAll")}
        onClick={(event) => {
          event.stopPropagation();
          onChoose();
        }}
      />
    </header>
  );
}
