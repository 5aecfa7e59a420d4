import Button from "@/components/button";
import { reloadWindow } from "@/components/desktop";
import LateEmojiIcon from "@/components/late-emoji-icon";
import useLang from "@/views/common/use-lang";

/** Shown if the content of a window couldn't be loaded. */
export default function LoadFailure() {
  const [lang] = useLang();
  return (
    <div className="note dock" role="alert">
      <LateEmojiIcon name=":cry:" className="app-load-failure-emoji" />
      <strong>{lang.string("common.load.failed")}</strong>
      <Button icon="mdi-reload" label={lang.string("common.rerequest")} onClick={reloadWindow} />
    </div>
  );
}
