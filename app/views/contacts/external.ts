/** Registers the contact views for extensions. */
import ContactsHome from "./contacts-home";
import ContactsView from "./contacts-view";
import DeptsTree from "./depts-tree";
import GroupsMenu from "./groups-menu";
import GroupsView from "./groups-view";
import ContactsIndex from "./index";

const contacts = {
  ContactsHome,
  ContactsView,
  DeptsTree,
  ContactsIndex,
  GroupsMenu,
  GroupsView,
};
Object.assign(globalThis.externalViews, { contacts });

export default contacts;
