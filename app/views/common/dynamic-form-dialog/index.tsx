import { createRef } from "react";
import { displayHide, type LayerCallback } from "@/components/display";
import DynamicForm from "@/components/dynamic-form";
import ErrorBoundary from "@/components/error-boundary";
import { showModal } from "@/components/modal";
import { lang } from "@/core/lang";
import { CONTENT_MARK } from "@/core/ui/content-mark";
import type { FormDescription } from "./form-description";

export { type FormDescription, validateFormProps } from "./form-description";

export const DYNAMIC_FORM_DIALOG_ID = "app-dynamic-form-dialog";

export interface DynamicFormDialog extends FormDescription {
  /** Called with the values by field name after the dialog was closed. */
  dataHandler: (answers: Readonly<Record<string, string>>) => unknown;
}

/** Shows a form that is described by a message or an extension. */
export function showDynamicFormDialog(
  { title, inputs, dataHandler, submitLabel }: DynamicFormDialog,
  callback?: LayerCallback | null,
): ReturnType<typeof showModal> {
  const form = createRef<HTMLFormElement>();
  let isAnswered = false;
  const finish = (answers: Readonly<Record<string, string>>): void => {
    if (isAnswered) return;
    isAnswered = true;
    displayHide(DYNAMIC_FORM_DIALOG_ID, () => dataHandler(answers), true);
  };
  const submit = (): false => {
    // Call the method of the prototype, because a field can be named "requestSubmit".
    if (form.current) HTMLFormElement.prototype.requestSubmit.call(form.current);
    return false;
  };
  return showModal(
    {
      id: DYNAMIC_FORM_DIALOG_ID,
      className: DYNAMIC_FORM_DIALOG_ID,
      modal: true,
      title,
      content: (
        <ErrorBoundary>
          <DynamicForm {...CONTENT_MARK} ref={form} inputProps={inputs} dataHandler={finish} />
        </ErrorBoundary>
      ),
      actions: [
        { type: "submit", label: submitLabel ?? lang.string("common.confirm"), click: submit },
        { type: "cancel" },
      ],
    },
    callback,
  );
}

export default { show: showDynamicFormDialog };
