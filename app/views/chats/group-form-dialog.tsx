import type { ReactNode } from "react";
import type { LayerCallback } from "@/components/display";
import { confirmOnEnter, disableModalAction, showModal } from "@/components/modal";
import { submitChange } from "./submit-change";

export interface GroupFormDialog {
  readonly id: string;
  readonly title: string;
  renderForm(disableConfirmBtn: (isDisabled: boolean) => void): ReactNode;
  submit(): unknown;
}

/** Common dialog for forms with group settings. */
export const showGroupFormDialog = (
  { id, title, renderForm, submit }: GroupFormDialog,
  onShown?: LayerCallback | null,
): ReturnType<typeof showModal> =>
  showModal(
    {
      id,
      title,
      style: { width: "80%" },
      content: renderForm((isDisabled) => disableModalAction(id, "submit", isDisabled)),
      hotkey: confirmOnEnter,
      onSubmit: () => submitChange(submit),
    },
    onShown,
  );
