import type { Extension } from "@/exts/base-extension";
import useLang from "@/views/common/use-lang";
import "./extension-parts.css";

/** Says why the client keeps an extension off that the user hasn't disabled. */
export default function OffReason({ extension: { offReason } }: { extension: Extension }) {
  const [lang] = useLang();
  return offReason && <p className="app-extension-off">{lang.error(offReason)}</p>;
}
