/*
 * Shows a checkbox for direct transfers and saves each change at once. Depending on `isSizeLimit`,
 * the choice goes to the user's configuration or to the local setting for the current files. If
 * direct transfers aren't possible, a notice takes the place of the checkbox.
 */
import { useState } from "react";
import Checkbox from "@/components/checkbox";
import Icon from "@/components/icon";
import { showToast } from "@/components/messager";
import { setLocalConfig } from "@/core/local-config";
import { getAllUserConfig } from "@/core/profile";
import useLang from "@/views/common/use-lang";

export interface P2pCheckboxProps {
  /**
   * The setting applies to all future files that are too large for the server, not to the current
   * ones.
   */
  isSizeLimit?: boolean;
  canUseP2p?: boolean;
}

/** Option for transferring files directly between clients. */
export default function P2pCheckbox({ isSizeLimit = false, canUseP2p = true }: P2pCheckboxProps) {
  const [lang] = useLang();
  const [isChecked, setChecked] = useState(false);
  // Has to come after the hooks, because React needs the same hooks on each render even if
  // `canUseP2p` changes.
  if (!canUseP2p) {
    return <div className="muted">{lang.string("chat.sendbox.toolbar.file.online.unusable")}</div>;
  }
  const change = (checked: boolean): void => {
    try {
      if (isSizeLimit) getAllUserConfig()?.set("ui.chat.sendBigFileOnline", checked);
      else setLocalConfig("sendCurrentFilesByP2p", checked);
      // Runs only after saving. If saving throws, the box keeps its previous state and the user
      // sees an error message.
      setChecked(checked);
    } catch (error) {
      console.warn("The choice could not be saved on this computer.", error);
      showToast(lang.error("USER_DATA_PATH_DENY"), { type: "danger" });
    }
  };
  const label = lang.string(isSizeLimit ? "file.upload.p2p.always" : "file.upload.p2p.label");
  // Drawn only beside the option for the current files.
  const hint = lang.string("file.upload.p2p.hint");
  return (
    <div className="app-p2p-checkbox">
      <Checkbox checked={isChecked} label={label} onChange={change} />
      {!isSizeLimit && <Icon name="mdi-information" title={hint} aria-label={hint} role="img" />}
    </div>
  );
}
