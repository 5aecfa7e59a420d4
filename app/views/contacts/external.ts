/** Contact views that are available to extensions. */
import ContactsHome from "./contacts-home";
import ContactsView from "./contacts-view";
import DeptsTree from "./depts-tree";
import GroupsMenu from "./groups-menu";
import GroupsView from "./groups-view";
import ContactsIndex from "./index";

export default {
  ContactsHome,
  ContactsView,
  DeptsTree,
  ContactsIndex,
  GroupsMenu,
  GroupsView,
};
