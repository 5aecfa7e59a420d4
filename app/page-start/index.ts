/**
 * Starts a page: from its address it learns which window it is, then loads that window type's
 * stylesheet and script.
 */
import { pkg } from "@/config/manifest";
import { findChildObject } from "./child-object";
import { getDevelopmentServer, readPageEnvironment } from "./environment";
import { watchScript } from "./script-failure";

const environment = readPageEnvironment(location.search, localAPI.processEnv, location.origin);
window.pageEnvironment = Object.assign(window.pageEnvironment ?? {}, environment);

const { ENTRY: type = "main", WIN_NAME: windowName = "" } = environment;
const server = getDevelopmentServer(environment);
const version = `v=${pkg.version}.${pkg.buildVersion}.${pkg.buildTime}`;

function addStylesheet(): void {
  const link = document.createElement("link");
  link.id = "theme";
  link.rel = "stylesheet";
  link.href = `dist/${type}.css?${version}`;
  document.head.append(link);
}

/** Parts that are loaded later import from the window type's script: it must be the one that runs. */
function addImportMap(): void {
  const script = document.createElement("script");
  script.type = "importmap";
  const file = `./dist/${type}.js`;
  script.textContent = JSON.stringify({ imports: { [file]: `${file}?${version}` } });
  document.head.append(script);
}

function addScript(): void {
  const script = document.createElement("script");
  script.type = "module";
  script.src = server ? `${server}/dist/${type}.js` : `dist/${type}.js?${version}`;
  watchScript(script);
  document.body.dataset.entry = type;
  document.body.append(script);
}

/** Read anew at every access: the opener replaces the object when it has later data. */
function defineChildObject(): void {
  const object = findChildObject(type, windowName);
  if (!object) return;
  Object.defineProperty(window, object.name, {
    enumerable: true,
    get: (): unknown => window.opener && Reflect.get(window.opener, object.openerName),
  });
}

if (!server) {
  addStylesheet();
  addImportMap();
}
defineChildObject();
document.addEventListener("DOMContentLoaded", addScript, { once: true });
