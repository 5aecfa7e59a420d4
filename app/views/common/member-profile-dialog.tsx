import { ContextMenuItems } from "@/components/context-menu";
import type { LayerCallback } from "@/components/display";
import { showModal } from "@/components/modal";
import { getMenuItemsForContext } from "@/core/context-menu";
import { readMemberID } from "./member-profile-menu";

/**
 * Shows a member's profile as a dialog, for callers without an element to which a popover could be
 * attached.
 *
 * @param member the member or their id
 */
export function showMemberProfileDialog(
  member: unknown,
  callback?: LayerCallback | null,
): ReturnType<typeof showModal> {
  const memberID = readMemberID(member);
  const id = `member-${memberID}`;
  const items = getMenuItemsForContext("member.profile", { params: [memberID] });
  if (items.length === 0) return undefined;
  return showModal(
    {
      id,
      className: "contextmenu-member_profile",
      actions: false,
      content: (
        <div className="list has-icon-left">
          <ContextMenuItems items={items} layerID={id} />
        </div>
      ),
    },
    callback,
  );
}

export default { show: showMemberProfileDialog };
