/*
 * Draws a row of tabs, one of them selected by its name; the caller holds the selection and gets
 * the chosen name through onChange.
 */
import { pressable } from "@/components/pressable";
import { handleTabKey } from "@/components/tabs";
import { classes } from "@/utils/html-helper";

export interface FilterTabsProps {
  tabs: readonly (readonly [name: string, label: string])[];
  selected: string;
  onChange: (name: string) => void;
}

/** Tabs that filter the list below. */
export default function FilterTabs({ tabs, selected, onChange }: FilterTabsProps) {
  // One tab has to be reachable with the Tab key. If the selected name is missing, say "video"
  // among "doc" and "image", the first tab gets tabIndex 0 and the others -1.
  const hasActive = tabs.some(([name]) => name === selected);
  return (
    // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: the tabs filter the list below
    <nav role="tablist" className="nav" onKeyDown={handleTabKey}>
      {tabs.map(([name, label], place) => {
        const isActive = name === selected;
        const tab = {
          className: classes({ active: isActive }),
          "aria-selected": isActive,
          tabIndex: isActive || (!hasActive && place === 0) ? 0 : -1,
          onClick: () => onChange(name),
        };
        return (
          <a key={name} {...tab} {...pressable(tab, "tab")}>
            {label}
          </a>
        );
      })}
    </nav>
  );
}
