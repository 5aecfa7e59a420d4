import { createContext } from "react";

export interface NavbarActiveID {
  /** Id of the item that belongs to the route. */
  readonly originNavbarActiveID: string;
  /** Id of the item that is highlighted. Apps without an item of their own highlight "apps". */
  readonly finalNavbarActiveID: string;
  readonly setFinalNavbarActiveID: ((id: string) => void) | null;
}

export const NavbarActiveIDContext = createContext<NavbarActiveID>({
  originNavbarActiveID: "",
  finalNavbarActiveID: "",
  setFinalNavbarActiveID: null,
});
