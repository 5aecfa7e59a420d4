import type { AnchorHTMLAttributes, MouseEvent } from "react";
import Button from "@/components/button";
import Icon from "@/components/icon";
import ListItem from "@/components/list-item";
import replaceable from "@/components/replaceable";
import type { Extension } from "@/exts/base-extension";
import { extTypeColors, reloadExtension, showDevFolder } from "@/exts/ui";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import ExtensionErrors, { formatTime } from "@/views/exts/extension-errors";
import ExtensionIcon, { colorStyle } from "@/views/exts/extension-icon";
import OffReason from "@/views/exts/off-reason";
import OriginMark from "@/views/exts/origin-mark";
import "./extension-list-item.css";

type Click = (event: MouseEvent<HTMLElement>) => unknown;

/** Longer times are worth a look by the developer. In milliseconds. */
const SHORT_LOAD = 50;

function DownloadState({ extension }: { extension: Extension }) {
  const [lang] = useLang();
  const { isComplete, loadRemoteFailed, downloadProgress } = extension;
  if (isComplete) return null;
  if (loadRemoteFailed) {
    return (
      <span className="label danger" title={extension.getError("download") ?? undefined}>
        {lang.string("ext.installFail")}
      </span>
    );
  }
  if (downloadProgress === 0) return null;
  const percent = `${Math.floor(downloadProgress * 100)}%`;
  return (
    <span className="app-extension-download">
      <Icon name="loading" className="spin" /> {lang.format("ext.downloading", percent)}
    </span>
  );
}

function Labels({ extension, showType }: { extension: Extension; showType: boolean }) {
  const [lang] = useLang();
  const { isDev, disabled, available, needRestart, isRemote, type, authorName } = extension;
  return (
    <div className="app-extension-labels">
      {isDev && <span className="label primary">{lang.string("ext.extensions.developing")}</span>}
      {disabled && <span className="label">{lang.string("ext.disabled")}</span>}
      {!disabled && !available && <span className="label">{lang.string("ext.unavailable")}</span>}
      {needRestart && (
        <span className="label yellow" title={lang.string("ext.extension.needRestartTip")}>
          {lang.string("ext.extension.needRestart")}
        </span>
      )}
      {showType && (!isRemote || available) && (
        <span className="app-extension-type" style={colorStyle(extTypeColors[type])}>
          #{lang.string(`ext.type.${type}`)}
        </span>
      )}
      {authorName && <span>@{authorName}</span>}
    </div>
  );
}

function DeveloperFacts({ extension }: { extension: Extension }) {
  const [lang] = useLang();
  const { localPath, installTime, updateTime, loadTime } = extension;
  return (
    <dl className="app-extension-facts user-selectable">
      <dt>{lang.string("ext.extension.loadPath")}</dt>
      <dd>{localPath}</dd>
      {installTime !== undefined && (
        <>
          <dt>{lang.string("ext.extension.installTime")}</dt>
          <dd>{formatTime(installTime)}</dd>
        </>
      )}
      {updateTime !== undefined && (
        <>
          <dt>{lang.string("ext.extension.updateTime")}</dt>
          <dd>{formatTime(updateTime)}</dd>
        </>
      )}
      {loadTime !== undefined && (
        <>
          <dt>{lang.string("ext.extension.loadTime")}</dt>
          <dd className={classes({ "text-danger": loadTime > SHORT_LOAD })}>
            {loadTime.toFixed(1)} ms
          </dd>
        </>
      )}
    </dl>
  );
}

/** Keeps a click from opening the extension's details. */
const only =
  (act: () => unknown): Click =>
  (event) => {
    event.stopPropagation();
    act();
  };

function Buttons({ extension, onMore }: { extension: Extension; onMore: Click | undefined }) {
  const [lang] = useLang();
  const buttons = [
    extension.isDev && {
      key: "reload",
      icon: "reload",
      onClick: only(() => reloadExtension(extension)),
    },
    extension.isDev && {
      key: "showFolder",
      icon: "folder-outline",
      onClick: only(() => showDevFolder(extension)),
    },
    { key: "moreActions", icon: "dots-vertical", onClick: onMore },
  ] as const;
  return (
    <div className="app-extension-buttons">
      {buttons.map(
        (button) =>
          button && (
            <Button
              key={button.key}
              className="hint--left"
              icon={button.icon}
              data-hint={lang.string(`ext.extensions.${button.key}`)}
              onClick={button.onClick}
            />
          ),
      )}
    </div>
  );
}

export interface ExtensionListItemProps extends AnchorHTMLAttributes<HTMLAnchorElement> {
  extension: Extension;
  onSettingBtnClick?: Click;
  showType?: boolean;
}

/** An extension with its state. Developers also see how their package was loaded. */
function ExtensionListItem({
  extension,
  onSettingBtnClick,
  showType = true,
  className,
  ...rest
}: ExtensionListItemProps) {
  const { displayName, version, description, isDev } = extension;
  return (
    <ListItem
      {...rest}
      className={classes("app-extension-item", className, { "is-dev": isDev })}
      avatar={<ExtensionIcon extension={extension} size={34} />}
      title={
        <div className="title">
          <strong>{displayName}</strong>
          <OriginMark extension={extension} />
          {version && <span className="muted">v{version}</span>}
        </div>
      }
      subtitle={
        <div className="subtitle" title={description}>
          <DownloadState extension={extension} /> {description}
        </div>
      }
      actions={<Buttons extension={extension} onMore={onSettingBtnClick} />}
    >
      <Labels extension={extension} showType={showType} />
      <OffReason extension={extension} />
      {isDev && <DeveloperFacts extension={extension} />}
      {isDev && <ExtensionErrors extension={extension} />}
    </ListItem>
  );
}

export default replaceable("views/exts/ExtensionListItem", ExtensionListItem);
