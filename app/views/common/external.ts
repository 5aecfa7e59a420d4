/** Common views that are available to extensions. */
import Routes from "./routes";
import StatusDot from "./status-dot";
import UserListItem from "./user-list-item";

export default { Routes, StatusDot, UserListItem };
