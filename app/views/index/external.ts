/** The root view and its content for extensions. */
import AppView from "./app-view";
import Index from "./index";

export default { AppView, Index };
