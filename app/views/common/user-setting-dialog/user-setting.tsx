import { type HTMLAttributes, type Ref, useImperativeHandle, useState } from "react";
import replaceable from "@/components/replaceable";
import { useLangName } from "@/core/lang/lang-context";
import type { SettingValues } from "@/core/profile/user-config";
import { classes } from "@/utils/html-helper";
import useShortcutsOff from "@/views/common/use-shortcuts-off";
import { findCacheFolder, listSections } from "./sections";
import SettingControl from "./setting-control";
import "./user-setting.css";

export interface UserSettingHandle {
  getSettings(): SettingValues;
  /** Merges the values into the form. */
  setSettings(values: SettingValues): void;
}

export interface UserSettingProps extends HTMLAttributes<HTMLDivElement> {
  settings: SettingValues;
  /** Settings that are saved on this computer. */
  localSettings?: SettingValues | null;
  ref?: Ref<UserSettingHandle>;
}

/** Form with all settings. The caller reads the values and saves them. */
function UserSetting({ settings, localSettings, className, ref, ...rest }: UserSettingProps) {
  useLangName();
  useShortcutsOff();
  const [values, setValues] = useState<SettingValues>(() => ({ ...settings, ...localSettings }));
  /**
   * Part of the key of hotkey fields. They keep their own text and have to be created again when
   * the form sets another value.
   */
  const [round, setRound] = useState(0);
  const [hasCacheFolder] = useState(() => findCacheFolder() !== "");
  const change = (changes: SettingValues) => setValues((before) => ({ ...before, ...changes }));
  const setSettings = (changes: SettingValues) => {
    change(changes);
    setRound((before) => before + 1);
  };
  useImperativeHandle(ref, () => ({ getSettings: () => values, setSettings }));
  return (
    <div {...rest} className={classes("app-user-setting", className)}>
      {listSections(values, hasCacheFolder).map(({ title, items }) => (
        <section key={title} aria-label={title}>
          <h4>{title}</h4>
          {items.map((item) => (
            <SettingControl
              key={item.kind === "hotkey" ? `${item.key}-${round}` : item.key}
              item={item}
              value={values[item.key]}
              set={item.kind === "button" ? setSettings : change}
            />
          ))}
        </section>
      ))}
    </div>
  );
}

export default replaceable("views/common/UserSetting", UserSetting);
