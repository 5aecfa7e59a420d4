import type { LayerCallback } from "@/components/display";
import { chatsStore } from "@/core/im/chats-store";
import { getCurrentUserID } from "@/core/profile";
import {
  type SelectMembersOptions,
  showMembersSelectDialog,
} from "@/views/common/members-select-dialog";

export type SelectChatMembersOptions = Pick<
  SelectMembersOptions,
  "selections" | "excludes" | "selectTip" | "id" | "rejectWhenCancel" | "settingsRef"
>;

/** Lets the user select several people. The members of the chat are listed first. */
export function showChatMembersSelectDialog(
  cgid: string,
  { excludes = [], ...options }: SelectChatMembersOptions = {},
  callback?: LayerCallback | null,
): Promise<readonly number[]> {
  const me = getCurrentUserID();
  const isEverybody = chatsStore.getChat(cgid)?.isSystem ?? false;
  return showMembersSelectDialog(
    {
      ...options,
      cgid,
      scopes: isEverybody ? ["depts"] : ["groups", "depts"],
      excludes: excludes.length === 0 && me ? [me] : excludes,
    },
    callback,
  );
}

export default { show: showChatMembersSelectDialog };
