import Button from "@/components/button";
import DialogActionButtons from "@/views/common/dialog-action-buttons";

export interface AccountFormProps {
  /** Called with true if the data was changed. */
  onFinish?: ((isChanged: boolean) => unknown) | null;
  /** The form can't be cancelled, because the data is required. */
  disableCancel?: boolean;
}

interface AccountFormButtonsProps extends AccountFormProps {
  submitText: string;
  isSaving: boolean;
  submit: () => unknown;
}

export default function AccountFormButtons({
  submitText,
  isSaving,
  submit,
  onFinish,
  disableCancel = false,
}: AccountFormButtonsProps) {
  if (disableCancel) {
    return <Button className="primary" label={submitText} disabled={isSaving} onClick={submit} />;
  }
  return (
    <DialogActionButtons
      className="-justify-end"
      primaryBtnText={submitText}
      onClickPrimary={isSaving ? null : submit}
      onClickCancel={() => onFinish?.(false)}
    />
  );
}
