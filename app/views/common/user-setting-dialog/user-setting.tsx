import { type HTMLAttributes, type Ref, useImperativeHandle, useState } from "react";
import { useLangName } from "@/core/lang/lang-context";
import type { SettingValues } from "@/core/profile/user-config";
import { classes } from "@/utils/html-helper";
import useShortcutsOff from "@/views/common/use-shortcuts-off";
import { findCacheFolder, listSections } from "./sections";
import SettingControl from "./setting-control";
import "./user-setting.css";

export interface UserSettingHandle {
  getSettings(): SettingValues;
  /** Merges them into what the form holds. */
  setSettings(values: SettingValues): void;
}

export interface UserSettingProps extends HTMLAttributes<HTMLDivElement> {
  settings: SettingValues;
  /** Of this machine. */
  localSettings?: SettingValues | null;
  ref?: Ref<UserSettingHandle>;
}

/** All that people can set. Whoever shows the form takes the values from it and stores them. */
export default function UserSetting({
  settings,
  localSettings,
  className,
  ref,
  ...rest
}: UserSettingProps) {
  useLangName();
  useShortcutsOff();
  const [values, setValues] = useState<SettingValues>(() => ({ ...settings, ...localSettings }));
  /** Hotkey fields keep their own text: they are made anew when another one is given. */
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
