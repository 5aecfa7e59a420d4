import { ContextMenuItems } from "@/components/context-menu";
import type { LayerCallback } from "@/components/display";
import { showModal } from "@/components/modal";
import { getMenuItemsForContext } from "@/core/context-menu";
import { readMemberID } from "./member-profile-menu";

/**
 * Somebody's card as a dialog, for callers without a name or a picture to show it at.
 *
 * @param member the person or their id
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
