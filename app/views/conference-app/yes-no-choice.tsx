import { useId } from "react";
import FloatingTooltip from "@/components/floating-tooltip";
import Icon from "@/components/icon";
import RadioGroup from "@/components/radio-group";
import useLang from "@/views/common/use-lang";

export interface YesNoChoiceProps {
  label: string;
  /** Tooltip next to the label. */
  hint?: string;
  isYes: boolean;
  onChange: (isYes: boolean) => void;
}

export default function YesNoChoice({ label, hint, isYes, onChange }: YesNoChoiceProps) {
  const [lang] = useLang();
  const id = useId();
  return (
    <div className="app-conference-choice">
      <span id={id}>{label}</span>
      {hint && (
        <FloatingTooltip
          referenceNode={<Icon name="help-circle-outline" aria-label={hint} role="img" />}
          floatingNode={hint}
          floatingClassName="app-conference-hint"
          useArrow={false}
        />
      )}
      <RadioGroup
        aria-labelledby={id}
        checked={isYes ? "yes" : "no"}
        items={[
          { value: "yes", label: lang.string("common.yes") },
          { value: "no", label: lang.string("common.no") },
        ]}
        onChange={(value) => onChange(value === "yes")}
      />
    </div>
  );
}

type WebLinkChoiceProps = Readonly<Record<"isInner", boolean>> & {
  onChange: (isInner: boolean) => void;
};

/** Option for joining with a web link, without the application. */
export function WebLinkChoice({ isInner, onChange }: WebLinkChoiceProps) {
  const [lang] = useLang();
  return (
    <YesNoChoice
      label={lang.string("conference.settings.inner")}
      hint={lang.string("conference.settings.inner.hint")}
      isYes={!isInner}
      onChange={(isOpen) => onChange(!isOpen)}
    />
  );
}
