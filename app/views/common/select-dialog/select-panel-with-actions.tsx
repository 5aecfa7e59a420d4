import { type ReactNode, useState } from "react";
import replaceable from "@/components/replaceable";
import DialogActionButtons from "@/views/common/dialog-action-buttons";
import type { SelectEntry } from "./choice";
import SelectPanel, { type SelectPanelProps } from "./select-panel";

export interface SelectPanelWithActionsProps extends SelectPanelProps {
  /** Called with the selected entries, or without them if the user cancels. */
  onFinish?: (entries?: readonly SelectEntry[]) => unknown;
  primaryBtnText?: string | undefined;
  cancelBtnText?: string | undefined;
  /** Rendered above the panel. */
  header?: ReactNode;
}

function SelectPanelWithActions({
  onFinish,
  primaryBtnText,
  cancelBtnText,
  header,
  onSelectionsChange,
  ...rest
}: SelectPanelWithActionsProps) {
  const [chosen, setChosen] = useState<readonly SelectEntry[]>([]);
  return (
    <>
      {header}
      <SelectPanel
        {...rest}
        onSelectionsChange={(entries) => {
          setChosen(entries);
          onSelectionsChange?.(entries);
        }}
      />
      <DialogActionButtons
        className="-justify-end"
        primaryBtnText={primaryBtnText ?? null}
        cancelBtnText={cancelBtnText ?? null}
        onClickPrimary={chosen.length > 0 ? () => onFinish?.(chosen) : null}
        onClickCancel={() => onFinish?.()}
      />
    </>
  );
}

export default replaceable("views/common/SelectPanelWithActions", SelectPanelWithActions);
