import { useMemo } from "react";
import type { ClientUpdate } from "@/core/profile/user";
import { CONTENT_MARK } from "@/core/ui/content-mark";
import { parse } from "@/utils/markdown";
import { sanitizeHTML } from "@/utils/sanitize-html";
import useLang from "@/views/common/use-lang";
import "@/views/chats/message-list/messages.css";

export interface ReleaseNotesProps {
  version: string;
  updateInfo: ClientUpdate | undefined;
}

/** What the server tells of a new version: others wrote it, like a message. */
export default function ReleaseNotes({ version, updateInfo }: ReleaseNotesProps) {
  const [lang] = useLang();
  const notes = updateInfo?.readme || updateInfo?.changeLog || "";
  const html = useMemo(() => parse(notes), [notes]);
  if (notes === "") return null;
  return (
    <details>
      <summary>{lang.format("update.versionDetails", version)}</summary>
      <div
        {...CONTENT_MARK}
        className="markdown-content user-selectable"
        dangerouslySetInnerHTML={{ __html: sanitizeHTML(html) }}
      />
    </details>
  );
}
