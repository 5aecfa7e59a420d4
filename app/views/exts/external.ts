/** Views of extensions that are available to them. */
import AppExtensionApi from "./api";
import ExtensionDetail from "./extension-detail";
import ExtensionListItem from "./extension-list-item";
import AppExtensions from "./extensions";
import AppFiles from "./files";
import AppHome from "./home";
import Index from "./index";
import WebApp from "./web-app";

/**
 * The shorthand makes each import's name the key under which extensions find the view, so renaming
 * an import here breaks the extensions that use it.
 */
const extsExternalViews = {
  AppExtensions,
  ExtensionListItem,
  AppFiles,
  AppExtensionApi,
  AppHome,
  Index,
  WebApp,
  ExtensionDetail,
};

export default extsExternalViews;
