import Button from "@/components/button";
import Icon from "@/components/icon";
import useLang from "@/views/common/use-lang";

/** Shown if messages can't be loaded. They are loaded again after a reconnect. */
export default function LoadFailureNote({ reload }: { reload: () => void }) {
  const [lang] = useLang();
  return (
    <div className="note dock" role="alert">
      <Icon name="cloud-alert-outline" />
      {lang.string("chat.message.getFail")}
      <Button label={lang.string("common.rerequest")} onClick={reload} />
    </div>
  );
}
