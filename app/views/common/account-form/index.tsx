/** Dialogs for changing the user's own account. */
import type { ReactNode } from "react";
import { displayHide, type LayerCallback } from "@/components/display";
import { showToast } from "@/components/messager";
import { showModal } from "@/components/modal";
import type { AccountFormProps } from "./account-form-buttons";

export { type AccountFormProps, default as AccountFormButtons } from "./account-form-buttons";
export { default as useSaving } from "./use-saving";

interface AccountFormDialog {
  id: string;
  className: string;
  title: string;
  successText: string;
  renderForm: (onFinish: NonNullable<AccountFormProps["onFinish"]>) => ReactNode;
}

/** Shows the form in a dialog until it is finished. Confirms changes with a toast. */
export function showAccountForm(
  { id, className, title, successText, renderForm }: AccountFormDialog,
  callback?: LayerCallback | null,
): ReturnType<typeof showModal> {
  const finish = (isChanged: boolean): void => {
    displayHide(id);
    if (!isChanged) return;
    showToast(successText, { type: "success", icon: "check-circle", autoHide: true });
  };
  return showModal(
    { id, className, title, actions: false, modal: true, content: renderForm(finish) },
    callback,
  );
}
