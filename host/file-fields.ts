/** Answers file fields of pages, and of the frames inside them, with the desktop's file dialog. */
import { dirname } from "node:path";
import { app } from "./app";
import type { BrowserWindow } from "./browser-window";
import { askForFiles } from "./dialog";
import { describeOpening } from "./dialog/file-question";
import type { EngineSession } from "./engine/connection";
import { getPath } from "./paths";

interface Field {
  accept: string;
  isFolder: boolean;
}

const mediaExtensions: Record<string, string[]> = {
  "image/*": ["png", "jpg", "jpeg", "gif", "webp", "bmp", "svg", "avif", "ico", "tif", "tiff"],
  "image/jpeg": ["jpg", "jpeg"],
  "image/png": ["png"],
};

/** Converts the field's attribute "accept". Unknown media types allow all files. */
function readFilters(accept: string): Electron.FileFilter[] {
  const types = accept.split(",").map((type) => type.trim().toLowerCase());
  const extensions = types.map((type) =>
    type.startsWith(".") ? [type.slice(1)] : (mediaExtensions[type] ?? ["*"]),
  );
  const names = extensions.flat();
  if (names.includes("*")) return [];
  return [
    { name: names.map((name) => `*.${name}`).join(" "), extensions: names },
    { name: "*", extensions: ["*"] },
  ];
}

/** The folder of the last chosen file. */
let lastFolder = "";
const asking = new WeakSet<BrowserWindow>();

async function answer(
  window: BrowserWindow,
  session: EngineSession,
  backendNodeId: number,
  isMultiple: boolean,
) {
  const { object } = await session.send("DOM.resolveNode", { backendNodeId });
  const { objectId = "" } = object;
  const call = (functionDeclaration: string) =>
    session.send("Runtime.callFunctionOn", { objectId, functionDeclaration, returnByValue: true });
  const read = "function () { return { accept: this.accept, isFolder: this.webkitdirectory } }";
  const { accept, isFolder } = (await call(read)).result.value as Field;
  const question = describeOpening({
    defaultPath: lastFolder || getPath("documents"),
    filters: readFilters(accept),
    properties: [
      isFolder ? "openDirectory" : "openFile",
      ...(isMultiple && !isFolder ? ["multiSelections" as const] : []),
    ],
  });
  const files = await askForFiles(window, question);
  const [first] = files;
  if (first === undefined) {
    await call('function () { this.dispatchEvent(new Event("cancel", { bubbles: true })) }');
    return;
  }
  lastFolder = dirname(first);
  await session.send("DOM.setFileInputFiles", { backendNodeId, files });
}

function follow(window: BrowserWindow, session: EngineSession): void {
  session.on("Page.fileChooserOpened", async ({ mode, backendNodeId }) => {
    if (backendNodeId === undefined || asking.has(window)) return;
    asking.add(window);
    await answer(window, session, backendNodeId, mode === "selectMultiple").catch((error) =>
      console.error("A file field can't be answered:", error),
    );
    asking.delete(window);
  });
  session.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
    if (targetInfo.type === "iframe") follow(window, session.child(sessionId));
  });
  // The page may have closed in the meantime.
  session.send("Page.setInterceptFileChooserDialog", { enabled: true }).catch(() => {});
}

app.on("browser-window-created", async (_, window: BrowserWindow) => {
  follow(window, await window.webContents.page);
});
