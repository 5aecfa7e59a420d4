import { type HTMLAttributes, type ReactNode, useId, useState } from "react";
import InputControl from "@/components/input-control";
import RadioGroup from "@/components/radio-group";
import { socket } from "@/core/server/app-socket";
import { classes } from "@/utils/html-helper";
import { AccountFormButtons, type AccountFormProps, useSaving } from "@/views/common/account-form";
import useLang from "@/views/common/use-lang";
import useMember from "@/views/common/use-member";
import {
  completeOwnInfo,
  findFaults,
  type OwnInfo,
  type OwnInfoFaults,
  type OwnInfoField,
  readOwnInfo,
} from "./own-info";
import "./user-edit-info.css";

export interface UserEditInfoProps extends HTMLAttributes<HTMLDivElement>, AccountFormProps {
  memberID: number;
}

/**
 * Form for the user's own profile. Updates from the server don't overwrite fields that the user has
 * changed.
 */
export default function UserEditInfo({
  memberID,
  onFinish,
  disableCancel,
  className,
  ...rest
}: UserEditInfoProps) {
  const [lang] = useLang();
  const genderID = useId();
  const [member] = useMember(memberID);
  const [typed, setTyped] = useState<Partial<OwnInfo>>({});
  const [faults, setFaults] = useState<OwnInfoFaults>({});
  const { isSaving, failure, clearFailure, save } = useSaving(lang.string("user.editInfo.failed"));
  const stored = readOwnInfo(member);
  const values = { ...stored, ...typed };

  const submit = async (): Promise<void> => {
    const info = completeOwnInfo(stored, typed);
    const found = findFaults(stored, info);
    setFaults(found);
    if (Object.keys(found).length > 0) return;
    if (await save(() => socket.changeUser({ ...info }))) onFinish?.(true);
  };

  const change = (field: OwnInfoField, value: string): void => {
    setTyped((before) => ({ ...before, [field]: value }));
    setFaults(({ [field]: _, ...others }) => others);
    if (field === "realname") clearFailure();
  };

  const renderField = (field: OwnInfoField, label: ReactNode, message = faults[field]) => (
    <InputControl
      label={label}
      className={classes({ "has-error": message })}
      value={values[field]}
      disabled={isSaving}
      helpText={message}
      inputProps={{ "aria-invalid": Boolean(message), "aria-required": field === "realname" }}
      onChange={(value) => change(field, value)}
    />
  );

  return (
    <div {...rest} className={classes("app-user-edit-info", className)}>
      {renderField(
        "realname",
        <>
          {lang.string("member.profile.realname")} <span className="text-danger">*</span>
        </>,
        faults.realname || failure,
      )}
      <div className="control">
        <span id={genderID}>{lang.string("member.profile.gender")}</span>
        <RadioGroup
          aria-labelledby={genderID}
          items={[
            { value: "m", label: lang.string("member.gender.m") },
            { value: "f", label: lang.string("member.gender.f") },
          ]}
          checked={values.gender}
          radioProps={{ disabled: isSaving }}
          onChange={(value) => change("gender", value)}
        />
      </div>
      {renderField("email", lang.string("member.profile.email"))}
      {renderField("mobile", lang.string("member.profile.mobile"))}
      {renderField("phone", lang.string("member.profile.phone"))}
      {renderField("weixin", lang.string("member.profile.weixin"))}
      {renderField("qq", "QQ")}
      {renderField("address", lang.string("member.profile.address"))}
      <AccountFormButtons
        submitText={lang.string("member.profile.save")}
        isSaving={isSaving}
        submit={submit}
        onFinish={onFinish}
        disableCancel={disableCancel}
      />
    </div>
  );
}
