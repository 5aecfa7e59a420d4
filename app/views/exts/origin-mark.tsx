import Icon from "@/components/icon";
import type { Extension } from "@/exts/base-extension";
import useLang from "@/views/common/use-lang";
import "./extension-parts.css";

/** Marks extensions that the client or the company's server provides. */
export default function OriginMark({ extension }: { extension: Extension }) {
  const [lang] = useLang();
  const { buildIn, isRemote } = extension;
  const marks = [
    buildIn && { name: "star", hint: lang.string("ext.buildIn.hint") },
    isRemote && { name: "shield", hint: lang.string("ext.remote.hint") },
  ];
  return marks.map(
    (mark) =>
      mark && (
        <Icon
          key={mark.name}
          className="app-extension-origin"
          name={mark.name}
          role="img"
          aria-label={mark.hint}
          title={mark.hint}
        />
      ),
  );
}
