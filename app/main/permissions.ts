/**
 * Electron gives every web page what it asks for. Our own pages keep that, and so do plain frames in
 * them, such as the one of a meeting; embedded pages get next to nothing.
 */
import type { Session, WebContents } from "electron";

const forEmbeddedPages = new Set(["fullscreen", "clipboard-sanitized-write"]);

type Page = Pick<WebContents, "getType">;

/**
 * @param page is null for some frames from another origin
 * @param embeddingOrigin then tells which page such a frame stands in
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
