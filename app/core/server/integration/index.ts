/** Opens office documents in the company's online editor, in a separate window. */
import { executeCommand } from "@/core/commander";
import { lang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import type { User } from "@/core/profile/user";
import { VersionSupport } from "@/core/server/feature-versions";
import { generateRequestURL } from "@/utils/url-helper";
import { createOfficeScript } from "./office-script";

/** The fields of a chat's file that the editor needs. */
export interface OfficeFile {
  readonly id: number | string;
  readonly name: string;
  /** Id of the message that contains the file. */
  readonly messageID?: number | string;
  /** The document can be edited by several people at the same time. */
  readonly editable?: boolean;
  readonly previewType?: string;
}

interface Look {
  readonly favicon: string;
  readonly background: string;
}

const LOOKS: Readonly<Record<string, Look>> = {
  doc: { favicon: "mdi-file-word-box-outline text-blue", background: "#1651aa" },
  xls: { favicon: "mdi-file-excel-box-outline text-green", background: "#0f703b" },
  ppt: { favicon: "mdi-file-powerpoint-box-outline text-red", background: "#b13719" },
};

/** The address contains the session id, so it must not be logged. */
export function generateCollaboraURL(file: OfficeFile, user: User, edit = false): string {
  const { backendURL = "", requestType = "GET", requestFix = "-", serverName, sessionID } = user;
  const { protocol = "", hostname = "", port = "" } = user.server ?? {};
  const server = { serverName, protocol: protocol.replace(/:$/, ""), hostname, port, sessionID };
  const knowsModes = user.isVersionSupport(VersionSupport.collaboraEditing);
  const mode = edit ? "rw" : "ro";
  const params = {
    fileID: file.id,
    ...server,
    ...(knowsModes && { mode, messageID: file.messageID ?? "" }),
    userID: user.id,
  };
  const form = { requestType, requestFix };
  return generateRequestURL(backendURL, "integration", "wopi", params, form);
}

/** Opens a document for reading or editing. */
export async function openInCollabora(file: OfficeFile, edit = false): Promise<unknown> {
  const user = getCurrentUser();
  if (!user?.isServerSideIntegrated("collaboraOffice")) {
    const text = lang.string("integrations.collaboraOffice.notConfigured");
    return executeCommand("showMessager", text, { type: "warning" });
  }
  const { previewType = "" } = file;
  const look = Object.hasOwn(LOOKS, previewType) ? LOOKS[previewType] : undefined;
  const code = createOfficeScript(
    file.editable && !edit
      ? { address: generateCollaboraURL(file, user, true), label: lang.string("menu.edit") }
      : null,
  );
  return executeCommand("openWebviewWindow", {
    id: `officeFile-${file.id}`,
    title: file.name,
    source: generateCollaboraURL(file, user, edit),
    ...(look && { favicon: look.favicon }),
    theme: "dark",
    titleBarStyle: {
      boxShadow: "none",
      border: "none",
      ...(look && { background: look.background }),
    },
    options: { executeScript: { code, userGesture: previewType === "ppt" } },
    windowOptions: { maximizeAfterShow: true },
  });
}
