import { type HTMLAttributes, type KeyboardEvent, type ReactNode, useState } from "react";
import InputControl from "@/components/input-control";
import { isComposing } from "@/components/keys";
import { getCurrentUser } from "@/core/profile";
import { changeUserPassword } from "@/core/server";
import { classes } from "@/utils/html-helper";
import { AccountFormButtons, type AccountFormProps, useSaving } from "@/views/common/account-form";
import useLang from "@/views/common/use-lang";
import { checkNewPassword } from "./check-new-password";
import "./user-change-password.css";

export interface UserChangePasswordProps extends HTMLAttributes<HTMLDivElement>, AccountFormProps {
  header?: ReactNode;
}

export default function UserChangePassword({
  onFinish,
  header,
  disableCancel,
  className,
  ...rest
}: UserChangePasswordProps) {
  const [lang] = useLang();
  const [password, setPassword] = useState("");
  const [repeated, setRepeated] = useState("");
  const [problem, setProblem] = useState("");
  const { isSaving, failure, clearFailure, save } = useSaving(
    lang.string("user.changePassword.failed"),
  );
  const message = problem || failure;

  const submit = async (): Promise<void> => {
    if (isSaving) return;
    const found = checkNewPassword(password, repeated, getCurrentUser()?.authKeyInfo);
    setProblem(found);
    if (found === "" && (await save(() => changeUserPassword(password)))) onFinish?.(true);
  };

  const renderField = (
    name: "newPassword" | "newPasswordRepeat",
    value: string,
    change: (value: string) => void,
  ) => {
    const isWrong = message !== "" && (value === "" || password !== repeated);
    return (
      <InputControl
        label={lang.string(`user.changePassword.${name}`)}
        inputType="password"
        autoFocus={name === "newPassword"}
        className={classes({ "has-error": isWrong })}
        value={value}
        disabled={isSaving}
        inputProps={{
          autoComplete: "new-password",
          "aria-invalid": isWrong,
          onKeyDown(event: KeyboardEvent) {
            if (event.key === "Enter" && !isComposing(event)) void submit();
          },
        }}
        onChange={(text) => {
          change(text);
          setProblem("");
          clearFailure();
        }}
      />
    );
  };

  return (
    <div {...rest} className={classes("app-user-change-pwd", className)}>
      {header}
      {message && (
        <div className="alert danger" role="alert">
          {message}
        </div>
      )}
      {renderField("newPassword", password, setPassword)}
      {renderField("newPasswordRepeat", repeated, setRepeated)}
      <AccountFormButtons
        submitText={lang.string("user.changePassword.btn.confirm")}
        isSaving={isSaving}
        submit={submit}
        onFinish={onFinish}
        disableCancel={disableCancel}
      />
    </div>
  );
}
