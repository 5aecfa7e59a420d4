import { useEffect, useEffectEvent, useState } from "react";
import type { LayerCallback } from "@/components/display";
import { type PopoverPosition, showPopover } from "@/components/popover";
import { pressable } from "@/components/pressable";
import { getAllUserConfig } from "@/core/profile";
import type { ChatFontSize } from "@/core/profile/user-config";
import { DelayAction } from "@/utils/delay-action";
import useLang from "@/views/common/use-lang";
import "./change-font.css";

/** Sorted like the steps of the slider. */
const PRESETS: readonly ChatFontSize[] = [
  { size: 12, lineHeight: 1.5, title: 12, titleLineHeight: 1.5 },
  { size: 13, lineHeight: 1.5384615385, title: 13, titleLineHeight: 1.53846153846 },
  { size: 14, lineHeight: 1.5, title: 14, titleLineHeight: 1.4285714286 },
  { size: 15, lineHeight: 1.5, title: 15, titleLineHeight: 1.6 },
  { size: 18, lineHeight: 1.5, title: 15, titleLineHeight: 1.6 },
  { size: 20, lineHeight: 1.5, title: 16, titleLineHeight: 1.75 },
  { size: 24, lineHeight: 1.5, title: 16, titleLineHeight: 1.75 },
  { size: 30, lineHeight: 1.5, title: 18, titleLineHeight: 1.666666667 },
  { size: 36, lineHeight: 1.5, title: 18, titleLineHeight: 1.666666667 },
];
const DEFAULT_STEP = 1;
const SAVE_DELAY = 200;

/**
 * Keeps a reference to the current account's settings, because another account may log in before
 * the last change is saved.
 */
function startSaving() {
  const settings = getAllUserConfig();
  const size = settings?.chatFontSize.size;
  const step = PRESETS.findIndex((preset) => preset.size === size);
  const save = (next: number): void => {
    const preset = PRESETS[next];
    if (settings && preset) settings.chatFontSize = preset;
  };
  return {
    firstStep: step < 0 ? DEFAULT_STEP : step,
    saving: new DelayAction(save, SAVE_DELAY),
  };
}

/** Slider for the font size in all chats. Messages are resized while it moves. */
export function ChangeFontView() {
  const [lang] = useLang();
  const [{ firstStep, saving }] = useState(startSaving);
  const [step, setStep] = useState(firstStep);
  const saveAtEnd = useEffectEvent(() => {
    if (!saving.isDone) saving.doIm(step);
  });
  useEffect(() => () => saveAtEnd(), []);
  const change = (next: number): void => {
    setStep(next);
    saving.do(next);
  };
  const reset = { onClick: () => change(DEFAULT_STEP) };
  const title = lang.string("chat.sendbox.toolbar.setFontSize");
  const size = `${PRESETS[step]?.size}px`;
  return (
    <div className="app-chat-change-font">
      <strong>{title}</strong>
      <div className="small muted">
        {lang.format("chat.fontSize.current.format", size)}
        {step !== DEFAULT_STEP && (
          <a {...reset} {...pressable(reset, "button")}>
            {lang.string("chat.fontSize.resetDefault")}
          </a>
        )}
      </div>
      <input
        type="range"
        max={PRESETS.length - 1}
        value={step}
        aria-label={title}
        aria-valuetext={size}
        onChange={({ target }) => change(Number(target.value))}
      />
    </div>
  );
}

export const showChangeFontPopover = (
  position: PopoverPosition,
  callback?: LayerCallback | null,
): ReturnType<typeof showPopover> =>
  showPopover(
    position,
    <ChangeFontView />,
    { id: "app-chat-change-font-popover", width: 250, height: 80, growing: true },
    callback,
  );

export default { show: showChangeFontPopover };
