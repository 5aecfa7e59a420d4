import Button from "@/components/button";
import Icon from "@/components/icon";
import { isUserOnline } from "@/core/profile";
import useLang from "@/views/common/use-lang";

export interface EmptyNoteProps {
  /** Error that occurred while loading the list. */
  error?: unknown;
  reload?: () => void;
}

/** Placeholder for an empty list, with the reason. */
export default function EmptyNote({ error, reload }: EmptyNoteProps) {
  const [lang] = useLang();
  const [icon, text] =
    error === undefined
      ? ["information-outline", lang.string("common.notFoundOptions")]
      : isUserOnline()
        ? ["cloud-alert-outline", lang.error(error)]
        : ["cloud-off-outline", lang.string("contacts.offline")];
  return (
    <div className="note -flex-auto">
      <Icon name={icon} />
      {text}
      {error !== undefined && isUserOnline() && (
        <Button label={lang.string("common.rerequest")} onClick={reload} />
      )}
    </div>
  );
}
