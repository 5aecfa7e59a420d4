import { displayHide } from "@/components/display";
import { showModal } from "@/components/modal";
import { lang } from "@/core/lang";
import type { User } from "@/core/profile/user";
import SwapUser from "./swap-user";

type ShowModal = typeof showModal;

export const SWAP_USER_DIALOG = "app-login-swap-user";

/**
 * Lets the user select an account that is saved on this computer.
 *
 * @param identify identifier of the current account, which is marked
 * @param server only show accounts of this server
 */
export function showSwapUserDialog(
  identify?: string,
  server?: string,
  onSelectUser?: (user: User) => unknown,
  callback?: Parameters<ShowModal>[1],
): ReturnType<ShowModal> {
  const choose = (user: User) => {
    displayHide(SWAP_USER_DIALOG);
    onSelectUser?.(user);
  };
  return showModal(
    {
      id: SWAP_USER_DIALOG,
      title: lang.string("login.swapUser"),
      actions: false,
      content: <SwapUser identify={identify} server={server} onSelectUser={choose} />,
    },
    callback,
  );
}

export default { show: showSwapUserDialog };
