/**
 * By default, Electron grants every permission that a page requests. This remains so for the
 * application's own pages and for plain frames inside them, such as a meeting. Embedded pages only get
 * a few harmless permissions.
 */
import type { Session, WebContents } from "electron";

const forEmbeddedPages = new Set(["fullscreen", "clipboard-sanitized-write"]);

type Page = Pick<WebContents, "getType">;

/**
 * @param page is null for some frames from another origin
 * @param embeddingOrigin origin of the page that contains such a frame
 */
export function mayUse(permission: string, page: Page | null, embeddingOrigin = ""): boolean {
  const isOwnPage = page ? page.getType() !== "webview" : embeddingOrigin.startsWith("file:");
  return isOwnPage || forEmbeddedPages.has(permission);
}

export function limitPermissions(session: Session): void {
  session.setPermissionRequestHandler((page, permission, answer) =>
    answer(mayUse(permission, page)),
  );
  session.setPermissionCheckHandler((page, permission, _origin, { embeddingOrigin }) =>
    mayUse(permission, page, embeddingOrigin),
  );
}
