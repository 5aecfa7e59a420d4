/** The shared views that extensions may use. */
import Routes from "./routes";
import StatusDot from "./status-dot";
import UserListItem from "./user-list-item";

export default { Routes, StatusDot, UserListItem };
