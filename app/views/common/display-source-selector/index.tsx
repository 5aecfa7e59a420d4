import { displayHide, type LayerCallback } from "@/components/display";
import { type ModalOptions, showModal } from "@/components/modal";
import type { Lang } from "@/core/lang";
import type { DisplaySource } from "@/platform/desktop/display-media";
import { CodedError } from "@/utils/coded-error";
import DisplaySourceSelector from "./display-source-selector";

export { DisplaySourceSelector };

export interface DisplaySourceOptions extends ModalOptions {
  Lang: Lang;
}

const ID = "display-source-selector-dialog";

/** Asks which screen or window to share. Returns its id. Rejects if the dialog is closed. */
export const showDisplaySourceSelector = (
  sources: readonly DisplaySource[],
  { Lang: texts, ...options }: DisplaySourceOptions,
  callback?: LayerCallback | null,
): Promise<string> =>
  new Promise((resolve, reject) => {
    const { id = ID } = options;
    let chosen = sources[0]?.id ?? "";
    const content = (
      <DisplaySourceSelector
        sources={sources}
        Lang={texts}
        selected={chosen}
        onSelectChange={(source) => {
          chosen = source;
        }}
        onDoubleClick={(source) => {
          resolve(source);
          displayHide(id);
        }}
      />
    );
    showModal(
      {
        className: ID,
        title: texts.string("conference.selectDisplaySourceToShare"),
        actions: [
          { type: "submit", label: texts.string("common.confirmSelect") },
          { type: "cancel", label: texts.string("common.cancel") },
        ],
        content,
        ...options,
        id,
        onSubmit: () => resolve(chosen),
        onHidden(layer) {
          const message = "User canceled on select display source.";
          reject(new CodedError("USER_CANCELED", message));
          options.onHidden?.(layer);
        },
      },
      callback,
    );
  });

export default { show: showDisplaySourceSelector };
