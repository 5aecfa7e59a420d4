/*
 * Lays out the navbar: a drag area, then the section items and the extensions' items in a shared
 * container, then the user's avatar outside it. It holds no state; its children get their data
 * themselves.
 */
import { memo } from "react";
import replaceable from "@/components/replaceable";
import { classes } from "@/utils/html-helper";
import ExtsNavbarView from "@/views/exts/exts-navbar";
import NavbarMain from "./navbar-main";
import NavbarUser from "./navbar-user";

/** Navbar. The window can be moved by its empty areas. */
function Navbar({ className }: { className?: string }) {
  return (
    <nav id="appNavbar" className={classes("app-navbar", className)}>
      <div className="app-navbar-drag-area user-app-dragable" />
      <div className="app-navbar-main">
        <NavbarMain />
        <ExtsNavbarView />
      </div>
      <NavbarUser />
    </nav>
  );
}

export default replaceable("views/main/Navbar", memo(Navbar));
