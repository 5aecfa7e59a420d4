/**
 * First script of every page: reads the window type from the address, then loads the stylesheet and
 * script of that type.
 */
import { pkg } from "@/config/manifest";
import { findChildObject } from "./child-object";
import { restrictScripts } from "./content-policy";
import { getDevelopmentServer, readPageEnvironment } from "./environment";
import { watchScript } from "./script-failure";

const environment = readPageEnvironment(location.search, localAPI.processEnv, location.origin);
window.pageEnvironment = Object.assign(window.pageEnvironment ?? {}, environment);

const { ENTRY: type = "main", WIN_NAME: windowName = "" } = environment;
const server = getDevelopmentServer(environment);
const version = `v=${pkg.version}.${pkg.buildVersion}.${pkg.buildTime}`;
const nonce = crypto.randomUUID();

function addStylesheet(name: string, id = ""): void {
  const link = document.createElement("link");
  link.id = id;
  link.rel = "stylesheet";
  link.href = `dist/${name}.css?${version}`;
  document.head.append(link);
}

/**
 * Lazy-loaded chunks import the entry script without its version query. Without this map the
 * browser would load and run the script a second time.
 */
function addImportMap(): void {
  const script = document.createElement("script");
  script.type = "importmap";
  const file = `./dist/${type}.js`;
  script.textContent = JSON.stringify({ imports: { [file]: `${file}?${version}` } });
  document.head.append(script);
}

const scriptAddress = server ? `${server}/dist/${type}.js` : `dist/${type}.js?${version}`;

/** Requests the script before the page is complete, when it may run. */
function preloadScript(): void {
  const link = document.createElement("link");
  link.rel = "modulepreload";
  link.nonce = nonce;
  link.href = scriptAddress;
  document.head.append(link);
}

function addScript(): void {
  const script = document.createElement("script");
  script.type = "module";
  script.nonce = nonce;
  script.src = scriptAddress;
  watchScript(script);
  document.body.dataset.entry = type;
  document.body.append(script);
}

/** A getter, because the opener may replace the object while the child window is open. */
function defineChildObject(): void {
  const object = findChildObject(type, windowName);
  if (!object) return;
  Object.defineProperty(window, object.name, {
    enumerable: true,
    get: (): unknown => window.opener && Reflect.get(window.opener, object.openerName),
  });
}

if (!server) {
  // Separate, because themes can replace it.
  addStylesheet("theme", "theme");
  addStylesheet(type);
  addImportMap();
}
// After the import map, which is an inline script.
restrictScripts(nonce);
preloadScript();
defineChildObject();
document.addEventListener("DOMContentLoaded", addScript, { once: true });
