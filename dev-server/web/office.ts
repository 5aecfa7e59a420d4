/*
 * Shows a page with the name of a file instead of the file's content, after checking that the
 * session is the user's own and that the user may have the file.
 */
import type { ServerResponse } from "node:http";
import type { Context } from "@dev-server/context";
import { findFile, mayHaveFile } from "@dev-server/files/access";
import { BadForm } from "@dev-server/files/multipart";
import { LoginRefused } from "@dev-server/login/refused";
import { createBridgePage, escapeHtml, sendPage } from "./pages";

/** Takes the place of the online editor for office documents. */
export function showOfficePage(
  context: Context,
  response: ServerResponse,
  { fileID, sessionID, userID, mode = "ro" }: Readonly<Record<string, string>>,
): void {
  const [file, person] = [Number(fileID), Number(userID)];
  const isOwn = context.sessions.ofId(person, sessionID ?? "") !== undefined;
  // Access is checked before the file is looked up, so a stranger gets 403 and not the 400 for an
  // unknown file.
  if (!isOwn || !mayHaveFile(context, person, file)) throw new LoginRefused(403);
  const name = findFile(context, file)?.name;
  if (name === undefined) throw new BadForm("the file is unknown");
  // Any mode other than "rw" counts as reading.
  const purpose = mode === "rw" ? "edit" : "read";
  const text = `Here you would ${purpose} this document. The development server has no office editor.`;
  sendPage(response, createBridgePage(name, `<h1>${escapeHtml(name)}</h1><p>${text}</p>`));
}
