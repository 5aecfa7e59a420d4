import { createContext } from "react";

export interface NavbarActiveID {
  /** What the route says. */
  readonly originNavbarActiveID: string;
  /** What is shown as active: an app without an item of its own stands under "apps". */
  readonly finalNavbarActiveID: string;
  readonly setFinalNavbarActiveID: ((id: string) => void) | null;
}

export const NavbarActiveIDContext = createContext<NavbarActiveID>({
  originNavbarActiveID: "",
  finalNavbarActiveID: "",
  setFinalNavbarActiveID: null,
});
