import { type HTMLAttributes, useEffect } from "react";
import replaceable from "@/components/replaceable";
import Spinner from "@/components/spinner";
import type { Extension } from "@/exts/base-extension";
import { getExt } from "@/exts/exts";
import { createExtensionSavePath } from "@/exts/manager";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import ExtensionErrors from "@/views/exts/extension-errors";
import ExtensionIcon, { colorStyle } from "@/views/exts/extension-icon";
import ExtensionRights from "@/views/exts/extension-rights";
import OffReason from "@/views/exts/off-reason";
import OriginMark from "@/views/exts/origin-mark";
import useExtensionChanges from "@/views/exts/use-extension-changes";
import Actions from "./actions";
import Readme, { useReadme } from "./readme";
import "./extension-detail.css";

function Facts({ extension }: { extension: Extension }) {
  const [lang] = useLang();
  const { version, authorName, publisherName, license } = extension;
  const author = authorName && `${lang.string("ext.author")}: ${authorName}`;
  const publisher = publisherName && lang.format("ext.publisher.format", publisherName);
  const facts = [
    version && `v${version}`,
    [author, publisher].filter(Boolean).join(" · "),
    typeof license === "string" && license && `${lang.string("ext.license")}: ${license}`,
  ];
  return (
    <div className="app-extension-attributes">
      {facts.map((fact) => fact && <span key={fact}>{fact}</span>)}
    </div>
  );
}

export interface ExtensionDetailProps extends HTMLAttributes<HTMLDivElement> {
  extension: Extension;
  onRequestClose?: () => unknown;
}

/** What an extension is, what it may do, and what can be done with it. */
function ExtensionDetail({
  extension: given,
  className,
  onRequestClose,
  ...rest
}: ExtensionDetailProps) {
  const [lang] = useLang();
  useExtensionChanges(({ name }) => name === given.name);
  // An update has a record of its own.
  const current = getExt(given.name);
  const extension = current ?? given;
  const isGone = current === undefined;
  useEffect(() => {
    if (isGone) onRequestClose?.();
  }, [isGone, onRequestClose]);
  const readme = useReadme(extension);
  const { name, displayName, type, description, needRestart, isComplete } = extension;
  return (
    <div
      {...rest}
      className={classes("app-extension-detail", className)}
      style={colorStyle(extension.accentColor)}
    >
      <header>
        <ExtensionIcon extension={extension} size={48} />
        <div className="app-extension-title">
          <strong>{displayName}</strong>
          <OriginMark extension={extension} />
          {needRestart && (
            <span className="label yellow" title={lang.string("ext.extension.needRestartTip")}>
              {lang.string("ext.extension.needRestart")}
            </span>
          )}
          <code>
            #{lang.string(`ext.type.${type}`)} ∗ {name}
          </code>
        </div>
        <Facts extension={extension} />
        {description && <p>{description}</p>}
        <ExtensionRights extension={extension} title={lang.string("exts.details.permissions")}>
          {isComplete && <p>{lang.string("exts.details.nopermissions")}</p>}
        </ExtensionRights>
        <OffReason extension={extension} />
        <Actions extension={extension} close={() => onRequestClose?.()} />
        <ExtensionErrors extension={extension} />
        {readme === undefined && <Spinner iconSize={16} />}
      </header>
      {readme && <Readme text={readme} folder={createExtensionSavePath(extension)} />}
    </div>
  );
}

export default replaceable("views/exts/ExtensionDetail", ExtensionDetail);
