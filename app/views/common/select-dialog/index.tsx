import type { LayerCallback } from "@/components/display";
import { askInDialog } from "@/components/modal";
import type { ChatMessage } from "@/core/im/chat-message";
import { classes } from "@/utils/html-helper";
import MessageView from "@/views/chats/message-view";
import type { SelectEntry } from "./choice";
import SelectPanelWithActions, {
  type SelectPanelWithActionsProps,
} from "./select-panel-with-actions";

export type { SelectEntry, SelectGroup } from "./choice";
export { default as SelectPanel } from "./select-panel";
export { SelectPanelWithActions };

type ListBuilder = SelectPanelWithActionsProps["listBuilder"];
type Choice = readonly SelectEntry[] | undefined;

export type SelectDialogOptions = Pick<
  SelectPanelWithActionsProps,
  "primaryBtnText" | "cancelBtnText" | "searchPlaceholderText" | "selections" | "header"
>;

const ID = "app-select-panel-dialog";

/**
 * Lets the user select chats, people or other entries from a tree. Returns them in the order of
 * selection, or undefined if the dialog is cancelled.
 */
export const showSelectDialog = (
  listBuilder: ListBuilder,
  { header, ...options }: SelectDialogOptions = {},
  callback?: LayerCallback | null,
): Promise<Choice> =>
  askInDialog<Choice>(
    (finish) => (
      <SelectPanelWithActions
        {...options}
        header={header}
        listBuilder={listBuilder}
        onFinish={finish}
      />
    ),
    { id: ID, className: classes(ID, { [`${ID}-with-preview`]: Boolean(header) }) },
    callback,
  );

/** Like `showSelectDialog`, but shows the message that will be sent. */
export const showSelectDialogWithPreview = (
  listBuilder: ListBuilder,
  message: ChatMessage,
  options: SelectDialogOptions = {},
  callback?: LayerCallback | null,
): Promise<Choice> => {
  const header = (
    <div className="app-select-panel-preview app-message-list scrollbar-hover">
      <MessageView message={message} headDateFormat="" hideActions />
    </div>
  );
  return showSelectDialog(listBuilder, { ...options, header }, callback);
};

export default { show: showSelectDialog, showSelectDialogWithPreview };
