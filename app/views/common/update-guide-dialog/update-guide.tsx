import { type CSSProperties, type HTMLAttributes, useEffect, useState } from "react";
import Button from "@/components/button";
import EmojiIcon from "@/components/emoji-icon";
import { showToast } from "@/components/messager";
import { events } from "@/core/events";
import { lang as texts } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import {
  downloadNewVersion,
  getUpdaterStatus,
  isUpdaterAvailable,
  notifyMeNextTime,
  onUpdaterStatusChanged,
  quitAndInstall,
  skipNewVersion,
  type UpdaterStatus,
} from "@/core/updater";
import { classes } from "@/utils/html-helper";
import { simplifyVersion } from "@/utils/version";
import useLang from "@/views/common/use-lang";
import ReleaseNotes from "./release-notes";
import { listUpdateChoices, type UpdateChoice } from "./update-choices";
import "./update-guide.css";

type Status = Partial<UpdaterStatus>;
type Close = () => unknown;

export interface UpdateGuideProps extends HTMLAttributes<HTMLDivElement> {
  onRequestClose?: Close | null;
}

/** Returns the updater's state. Starts downloading required updates immediately. */
function useUpdater(): Status {
  const [status, setStatus] = useState(getUpdaterStatus);
  useEffect(() => {
    if (!isUpdaterAvailable()) return;
    const id = onUpdaterStatusChanged(setStatus);
    const { needUpdateForce, status: progress } = getUpdaterStatus();
    if (needUpdateForce && progress === "ready") downloadNewVersion();
    return () => events.off(id);
  }, []);
  return status;
}

const postpone = (decide: typeof skipNewVersion) => (close: Close) => {
  const user = getCurrentUser();
  if (user) decide(user);
  close();
};

const ACTIONS: Readonly<Record<UpdateChoice, (close: Close) => unknown>> = {
  "update.updateNow": () => downloadNewVersion(),
  "update.notifyMeNextTime": postpone(notifyMeNextTime),
  "update.skipThisVersion": postpone(skipNewVersion),
  "update.closeAndDownloadInBackground": (close) => close(),
  "update.restartToCompleteUpdate": () =>
    quitAndInstall().catch((error: unknown) => {
      showToast(texts.error(error), { type: "danger", icon: "alert" });
    }),
  "update.retryUpdate": () => downloadNewVersion(),
  "common.close": (close) => close(),
};

function UpdateProgress({ status, progress = 0, message }: Status) {
  if (status === "downloadFail") {
    return (
      <div className="alert danger" role="alert">
        {message}
      </div>
    );
  }
  if (status !== "downloading" && status !== "downloaded") return null;
  return (
    <div>
      {progress > 0 && (
        <div className="progress" style={{ "--progress": progress * 100 } as CSSProperties} />
      )}
      <small role="status">
        {progress > 0 && `${Math.floor(progress * 100)}% `}
        {message}
      </small>
    </div>
  );
}

/**
 * Shows an available update and guides the user through its installation if this client can update
 * itself.
 */
export default function UpdateGuide({ className, onRequestClose, ...rest }: UpdateGuideProps) {
  const [lang] = useLang();
  const status = useUpdater();
  const { needUpdate, needUpdateForce, serverUrl, newVersion, currentVersion = "" } = status;
  const close = (): void => void onRequestClose?.();
  const props = { ...rest, className: classes("app-update-guide", className) };
  const closeText = lang.string("common.close");

  if (!needUpdate) {
    return (
      <div {...props}>
        <EmojiIcon name=":thumbsup:" />
        <h3>{lang.string("update.message.alreadyNew")}</h3>
        <Button label={closeText} onClick={close} />
      </div>
    );
  }

  const version = simplifyVersion(newVersion || "");
  const isHelpful = isUpdaterAvailable();
  return (
    <div {...props}>
      <h3>
        {needUpdateForce
          ? lang.format("update.clientRequiredUpdateToLoginServer", serverUrl)
          : lang.string("update.message.newVersionAvailable")}
      </h3>
      <p>{lang.format("update.versionsFormat", version, simplifyVersion(currentVersion))}</p>
      {isHelpful && <UpdateProgress {...status} />}
      <ReleaseNotes version={version} updateInfo={status.updateInfo} />
      {isHelpful ? (
        <div className="toolbar">
          {listUpdateChoices(status).map((choice, index) => (
            <Button
              key={choice}
              className={index === 0 ? "primary" : "x-outline"}
              label={lang.string(choice)}
              onClick={() => ACTIONS[choice](close)}
            />
          ))}
        </div>
      ) : (
        <>
          <p>{lang.string("update.contactAdminToUpdate")}</p>
          <Button
            label={closeText}
            onClick={needUpdateForce ? close : () => postpone(skipNewVersion)(close)}
          />
        </>
      )}
    </div>
  );
}
