/** The root view and its content, as extensions may use them. */
import AppView from "./app-view";
import Index from "./index";

export default { AppView, Index };
