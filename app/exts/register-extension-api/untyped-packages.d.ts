/** Packages that are only passed on to extensions. */
declare module "jquery";
declare module "prop-types";
