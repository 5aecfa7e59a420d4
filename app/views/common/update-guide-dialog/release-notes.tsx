import type { ClientUpdate } from "@/core/profile/user";
import MarkdownText from "@/views/common/markdown-text";
import useLang from "@/views/common/use-lang";

export interface ReleaseNotesProps {
  version: string;
  updateInfo: ClientUpdate | undefined;
}

/** Release notes from the server. They are untrusted, like messages. */
export default function ReleaseNotes({ version, updateInfo }: ReleaseNotesProps) {
  const [lang] = useLang();
  const notes = updateInfo?.readme || updateInfo?.changeLog || "";
  if (notes === "") return null;
  return (
    <details>
      <summary>{lang.format("update.versionDetails", version)}</summary>
      <MarkdownText text={notes} />
    </details>
  );
}
