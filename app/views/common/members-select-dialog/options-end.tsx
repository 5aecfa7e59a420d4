import ListItem from "@/components/list-item";
import Spinner from "@/components/spinner";
import EmptyNote from "@/views/common/empty-note";
import useLang from "@/views/common/use-lang";

export interface OptionsEndProps {
  isLoading: boolean;
  isEmpty: boolean;
  /** Undefined if all options are loaded. */
  loadMore: (() => void) | undefined;
}

/** Last row of a list of options: a spinner, a note that there are none, or a button for more. */
export default function OptionsEnd({ isLoading, isEmpty, loadMore }: OptionsEndProps) {
  const [lang] = useLang();
  if (isLoading) return <Spinner />;
  return (
    <>
      {isEmpty && <EmptyNote />}
      {loadMore && (
        <ListItem
          icon="chevron-double-down"
          className="-items-center muted"
          title={lang.string("common.loadMore")}
          onClick={loadMore}
        />
      )}
    </>
  );
}
