import type { ReactNode } from "react";
import type { LangKey } from "@/utils/lang-helper";
import useLang from "@/views/common/use-lang";
import FilterTabs from "@/views/exts/filter-tabs";
import "./filter-header.css";

interface FilterHeaderProps {
  /** Types with the keys of their names. */
  tabs: readonly (readonly [type: string, label: LangKey])[];
  type: string;
  onChange: (type: string) => void;
  /** The search box and buttons. */
  children: ReactNode;
}

/** The top row of apps that list things by type. */
export default function FilterHeader({ tabs, type, onChange, children }: FilterHeaderProps) {
  const [lang] = useLang();
  return (
    <header className="app-filter-header tabs">
      <FilterTabs
        tabs={tabs.map(([name, label]) => [name, lang.string(label)])}
        selected={type}
        onChange={onChange}
      />
      {children}
    </header>
  );
}
