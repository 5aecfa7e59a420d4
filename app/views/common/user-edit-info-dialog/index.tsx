import type { LayerCallback } from "@/components/display";
import { lang } from "@/core/lang";
import { showAccountForm } from "@/views/common/account-form";
import UserEditInfo from "./user-edit-info";

export const showUserEditInfoDialog = (
  memberID: number,
  callback?: LayerCallback | null,
): ReturnType<typeof showAccountForm> =>
  showAccountForm(
    {
      id: "user-edit-info",
      className: "app-user-edit-info-dialog",
      title: lang.string("user.editInfo.heading"),
      successText: lang.string("user.editInfo.saveSuccess"),
      renderForm: (onFinish) => <UserEditInfo memberID={memberID} onFinish={onFinish} />,
    },
    callback,
  );

export default { show: showUserEditInfoDialog };
