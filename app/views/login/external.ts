/** Login views that are available to extensions. */
import Index from "./index";
import Form from "./login-form";
import SwapUser from "./swap-user";
import * as SwapUserDialog from "./swap-user-dialog";

export default { Form, SwapUserDialog, Index, SwapUser };
