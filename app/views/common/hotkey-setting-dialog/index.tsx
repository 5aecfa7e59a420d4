import type { LayerCallback } from "@/components/display";
import HotkeyInputControl from "@/components/hotkey-input-control";
import { confirmOnEnter, showModal } from "@/components/modal";
import { lang } from "@/core/lang";
import useShortcutsOff from "@/views/common/use-shortcuts-off";

interface HotkeySettingProps {
  title: string;
  value: string;
  onChange: (hotkey: string) => void;
}

function HotkeySetting({ title, value, onChange }: HotkeySettingProps) {
  useShortcutsOff();
  return (
    <HotkeyInputControl
      autoFocus
      defaultValue={value}
      inputProps={{ "aria-label": title }}
      onlyMotifyKeysText={lang.string("setting.hotkeys.cantSetOnlyModifyKeys")}
      onChange={onChange}
    />
  );
}

/**
 * Lets the user set a global hotkey by pressing its keys.
 *
 * @param onChange called with the confirmed hotkey; an empty text means none
 */
export function showHotkeySettingDialog(
  title: string,
  value = "",
  onChange?: ((hotkey: string) => unknown) | null,
  callback?: LayerCallback | null,
): ReturnType<typeof showModal> {
  let current = value;
  return showModal(
    {
      title,
      modal: true,
      hotkey: confirmOnEnter,
      content: (
        <HotkeySetting
          title={title}
          value={value}
          onChange={(hotkey) => {
            current = hotkey;
          }}
        />
      ),
      onSubmit() {
        if (current !== value) onChange?.(current);
      },
    },
    callback,
  );
}

export default { show: showHotkeySettingDialog };
