/** The views of the contacts. The table that extensions find on the page has them from now on. */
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
