import type { Extension } from "@/exts/base-extension";
import { formatDate } from "@/utils/date-helper";
import useLang from "@/views/common/use-lang";
import "./extension-parts.css";

export const formatTime = (time: number): string => formatDate(time, "yyyy-MM-dd hh:mm:ss");

/** Only developers know what to do with the lines of the code. */
function describe(error: unknown, isDev: boolean): string {
  if (!(error instanceof Error)) return String(error);
  return isDev && error.stack ? error.stack : error.message;
}

/** What went wrong with an extension: in its manifest, while its code ran, or at the download. */
export default function ExtensionErrors({ extension }: { extension: Extension }) {
  const [lang] = useLang();
  if (!extension.hasError) return null;
  return (
    <div className="app-extension-errors user-selectable">
      {lang.string("ext.extension.pkgHasError")}
      {extension.errors.map(({ name, error, time }, index) => (
        <pre key={index}>{`${formatTime(time)} ${name} : ${describe(error, extension.isDev)}`}</pre>
      ))}
    </div>
  );
}
