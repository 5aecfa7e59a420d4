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

/** Lets the user choose several people, those of a chat first. */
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
    (layer) => {
      // What was selected on the page would be typed over.
      window.getSelection()?.removeAllRanges();
      callback?.(layer);
    },
  );
}

export default { show: showChatMembersSelectDialog };
